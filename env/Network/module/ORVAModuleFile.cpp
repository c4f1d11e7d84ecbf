// How a module is written to a network file and read back.

#include "ORVABasics.h"
#include "ORVAEnumField.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleWindowController.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"

#include <QScopedValueRollback>

namespace {

/// The names under which the entries of a module are stored.
struct RecordTags
{
    const QString* internal = ORVATree::constString("internal");
    const QString* frame = ORVATree::constString("frame");
    const QString* fields = ORVATree::constString("fields");
    const QString* ignore = ORVATree::constString("ignore");
    const QString* windows = ORVATree::constString("windows");
};

const RecordTags& recordTags()
{
    static const RecordTags tags;
    return tags;
}

} // namespace

const QString ORVAModule::childrenRecord = QStringLiteral("children");

void ORVAModule::storeToTree(ORVATree* root)
{
    ORVATree* entry = root->addTree(QStringLiteral("module"), _type);
    ORVATree* internal = entry->addTree(QStringLiteral("internal"));
    internal->addTree(QStringLiteral("frame"), orvaRectToString(_frame));
    storeInternalsToTreeDelegate(internal);
    if (_windowController) {
        _windowController->storeWindowInfos(internal);
    }
    storeFieldsToTree(entry->addTree(QStringLiteral("fields")));
    storeMacroModulePersistentFields(entry);
    _lost.storeValues(entry);
}

void ORVAModule::storeFieldsToTree(ORVATree* fields)
{
    for (ORVAField* field : _parameters) {
        if (!field->needsToBeStored()) {
            continue;
        }
        ORVATree* entry = fields->addTree(field->objectName(), field->stringValue());
        if (field->isIgnored()) {
            entry->addTree(QStringLiteral("ignore"), QStringLiteral("1"));
        }
    }
}

bool ORVAModule::isSourceStored(ORVAField* source, bool onlySelected) const
{
    ORVAFieldOwner* module = source ? source->owner() : nullptr;
    return module && module->owner() == _owner && module->isPersistent() && (!onlySelected || module->isSelected());
}

void ORVAModule::storeConnection(ORVATree* connections, ORVAField* field) const
{
    connections->addTree(field->fullName(), field->connectedField()->fullName());
}

void ORVAModule::storeConnectionsToTree(ORVATree* connections, bool onlySelected)
{
    for (const ORVAFieldList* list : {&_inputs, &_parameters}) {
        for (ORVAField* field : *list) {
            if (isSourceStored(field->connectedField(), onlySelected)) {
                storeConnection(connections, field);
            }
        }
    }
    _lost.storeConnections(connections, onlySelected);
}

void ORVAModule::storeInternalsToTreeDelegate(ORVATree*) {}

void ORVAModule::storeMacroModulePersistentFields(ORVATree*) {}

void ORVAModule::restoreMacroModulePersistentFields(ORVATree*) {}

QList<ORVAField*> ORVAModule::storedInnerFields()
{
    return {};
}

void ORVAModule::restoreInternalsFromTreeDelegate(ORVATree*) {}

void ORVAModule::restoreFieldsFromTree(ORVATree* stored)
{
    ORVATree* fields = stored ? stored->constFindLocal(recordTags().fields) : nullptr;
    if (fields) {
        // The instance name must not rename the module yet: other modules may bear it.
        const QScopedValueRollback<bool> guard(_updatingName, true);
        setFieldValues(fields);
    }
    _lost.keepValues(stored);
}

ORVATree* ORVAModule::getFieldValues()
{
    auto* fields = new ORVATree(QStringLiteral("fields"));
    storeFieldsToTree(fields);
    return fields;
}

void ORVAModule::setFieldValues(ORVATree* tree)
{
    if (!tree) {
        return;
    }
    for (ORVATree* entry : tree->children()) {
        ORVAField* field = lookupField(entry->getName());
        if (!field) {
            if (_valid && !_reloading && mayReturn(entry->getName()) && !ORVALostState::isKept(entry)) {
                orvaSemanticWarning(entry).escaped(_type) << ": field not found: " << orvaValString(entry->getName())
                                                          << ", stored value could not be restored";
            }
            continue;
        }
        if (field->needsToBeStored()) {
            auto* enumField = orvaPrefs->isReleaseOptimized() ? nullptr : qobject_cast<ORVAEnumField*>(field);
            if (!enumField) {
                field->setStringValue(entry->getValue());
            } else {
                bool deprecated = false;
                bool valid = false;
                enumField->setStringValueWithCheck(entry->getValue(), deprecated, valid);
                if (!valid) {
                    orvaSemanticWarning(entry) << "ENUM value could not be restored, see above error";
                } else if (deprecated) {
                    orvaSemanticWarning(entry) << "usage of deprecated ENUM value, see above error, typically it is "
                                                  "enough to open the network and save it again";
                }
            }
        }
        const ORVATree* ignore = entry->constFindLocal(recordTags().ignore);
        field->setIgnored(ignore && ignore->boolValue());
    }
}

void ORVAModule::restoreInternalsFromTree(ORVATree* stored)
{
    ORVATree* internal = stored ? stored->constFindLocal(recordTags().internal) : nullptr;
    if (!internal) {
        return;
    }
    if (const ORVATree* frame = internal->constFindLocal(recordTags().frame)) {
        _frame = frame->rectValue();
    }
    restoreInternalsFromTreeDelegate(internal);
    if (orvaPrefs->isReleaseOptimized()) {
        return;
    }
    if (_windowController) {
        _windowController->clearWindowInfos();
    }
    ORVATree* windows = internal->constFindLocal(recordTags().windows);
    if (ORVAModuleWindowController* controller = windows ? windowController() : nullptr) {
        controller->restoreWindowInfos(windows);
    }
}

ORVAField* ORVAModule::connectionTarget(const QString& name, int)
{
    return lookupField(name);
}

void ORVAModule::restoreFieldConnection(
    const QString& fieldName, const QString& source, const ORVAModuleNameTable* nameTable, ORVATree* tree)
{
    const bool isGroup = fieldName == childrenRecord;
    for (const QString& name : isGroup ? source.split(QLatin1Char(' '), Qt::SkipEmptyParts) : QStringList(source)) {
        bool caseWarning = false;
        bool deprecated = false;
        ORVAField* const sourceField = _owner->internalLookupField(name, caseWarning, deprecated, nameTable);
        // A file may name the children in several lines.
        const int place = getNumChildren();
        ORVAField* const field = connectionTarget(fieldName, place);
        const bool isKept = ORVALostState::isKept(tree, name);
        if (field && sourceField && (!isKept || field->isConnectionPossible(sourceField)) &&
            field->connectFrom(sourceField)) {
            continue;
        }
        if (ORVAModule* module = _owner->moduleOfField(name, nameTable)) {
            _lost.addConnection(fieldName, place, {module, name.section(QLatin1Char('.'), 1)}, true);
        }
        if (!(field && sourceField) && !name.isEmpty()) {
            // Whoever runs the network may not be the one who saved it with that.
            (isKept ? orvaSemanticWarning(tree) : orvaSemanticError(tree)).escaped(fullName())
                << " cant restore connection, field not found: " << orvaValString(field ? name : fieldName);
        }
    }
}
