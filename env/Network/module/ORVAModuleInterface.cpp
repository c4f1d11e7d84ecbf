// What a module's definition says about its fields: which ones it declares itself, and how all of them behave.

#include "ORVABasics.h"
#include "ORVAEnumField.h"
#include "ORVAFieldListener.h"
#include "ORVAFieldSynchronizer.h"
#include "ORVAFileWatch.h"
#include "ORVAMessage.h"
#include "ORVAMinMaxValidator.h"
#include "ORVAModule.h"
#include "ORVANumberField.h"
#include "ORVAPrefs.h"
#include "ORVATriggerField.h"

#include <QScopedValueRollback>

namespace {

/// Whose fields go at the moment because a new definition no longer has them.
const ORVAModule* losingModule = nullptr;

/// A property of interface parameters: the inner field that they stand for.
const char* const innerName = "innerName";

/// Looked up for every field of every module, so by identity.
struct FieldTags
{
    const QString* internalName = ORVATree::constString("internalName");
    const QString* type = ORVATree::constString("type");
    const QString* value = ORVATree::constString("value");
    const QString* items = ORVATree::constString("items");
    const QString* item = ORVATree::constString("item");
    const QString* values = ORVATree::constString("values");
    const QString* title = ORVATree::constString("title");
    const QString* deprecatedName = ORVATree::constString("deprecatedName");
    const QString* persistent = ORVATree::constString("persistent");
    const QString* comment = ORVATree::constString("comment");
    const QString* hidden = ORVATree::constString("hidden");
    const QString* priority = ORVATree::constString("priority");
    const QString* legacyValue = ORVATree::constString("legacyValue");
    const QString* removed = ORVATree::constString("removed");
    const QString* min = ORVATree::constString("min");
    const QString* max = ORVATree::constString("max");
    const QString* clamp = ORVATree::constString("clamp");
};

const FieldTags& fieldTags()
{
    static const FieldTags tags;
    return tags;
}

ORVATreeVector fieldEntriesBelow(const ORVATree* section)
{
    ORVATreeVector entries;
    if (section) {
        section->findAllDown(entries, QStringLiteral("Field"));
    }
    return entries;
}

bool isEnum(const ORVAField* field)
{
    return field->metaObject() == &ORVAEnumField::staticMetaObject;
}

/// What a window of the definition edits as a password is a secret also while that window was never opened.
void markPasswordFields(ORVAModule* module, const ORVATree* tree)
{
    static const QString* const editModeTag = ORVATree::constString("editMode");
    static const QString* const interfaceTag = ORVATree::constString("Interface");

    for (const ORVATree* child : tree->children()) {
        if (child->constName() == editModeTag && child->getValue() == QLatin1String("password")) {
            if (ORVAField* field = module->lookupField(tree->getValue())) {
                field->setSecret(true);
            }
        } else if (child->constName() != interfaceTag) {
            markPasswordFields(module, child);
        }
    }
}

} // namespace

// --- interface fields ------------------------------------------------------------------------------------------------

void ORVAModule::installTranslator()
{
    const ORVATree* hasTranslation = _tree->findLocal(QStringLiteral("hasTranslation"));
    if (hasTranslation && hasTranslation->boolValue()) {
        orvaPrefs->installTranslator(_type, localPath());
    }
}

void ORVAModule::setupInterfaceFields()
{
    // The titles of Enum items are translated as the fields get them.
    installTranslator();
    removeFieldSynchronizers();
    ORVAFieldList oldInputs;
    ORVAFieldList oldOutputs;
    ORVAFieldList oldParameters;
    _inputs.takeInterfaceFields(oldInputs);
    _outputs.takeInterfaceFields(oldOutputs);
    _parameters.takeInterfaceFields(oldParameters);
    _deprecatedFieldNames.clear();
    _removedFieldNames.clear();
    for (ORVAField* input : qAsConst(oldInputs)) {
        // They are connected anew with what the definition names now.
        input->disconnectOutputs();
    }

    if (ORVATree* interface = _tree->findLocal(QStringLiteral("Interface"))) {
        setupInterfaceFields(
            _parameters, oldParameters, FieldSection::Parameters, interface->findLocal(QStringLiteral("Parameters")));
        setupInterfaceFields(_inputs, oldInputs, FieldSection::Inputs, interface->findLocal(QStringLiteral("Inputs")));
        setupInterfaceFields(
            _outputs, oldOutputs, FieldSection::Outputs, interface->findLocal(QStringLiteral("Outputs")));
    }
    for (ORVAField* old : qAsConst(oldParameters)) {
        const QString value = old->stringValue();
        bool caseDiffers = false;
        const ORVAField* const successor = lookupOwnField(old->objectName(), caseDiffers);
        // Another inner field has a value of its own; the same one has only changed its type.
        const bool hasOther =
            successor && successor->isProxy() && successor->property(innerName) != old->property(innerName);
        // Without a definition nobody knows what it would give to the field.
        const bool isSet = _firstValues.take(old) != value || !_valid;
        if (isSet && old->needsToBeStored() && !hasOther) {
            _lost.addValue(QStringLiteral("fields"), new ORVATree(old->objectName(), value));
        }
    }
    {
        const QScopedValueRollback<const ORVAModule*> losing(losingModule, this);
        for (ORVAFieldList* old : {&oldInputs, &oldOutputs, &oldParameters}) {
            old->disconnectAll();
            qDeleteAll(*old);
        }
    }
    if (_reloading) {
        cleanupFieldTags(_parameters);
        cleanupFieldTags(_inputs);
        cleanupFieldTags(_outputs);
    }
    setupFieldTags(true);
    if (_reloading) {
        restoreFieldsFromTree(_lost.record());
    }
}

void ORVAModule::fieldDisconnecting(ORVAField* field)
{
    keepLostConnection(field, field->objectName(), 0);
}

void ORVAModule::keepLostConnection(ORVAField* field, const QString& name, int place)
{
    ORVAField* const source = field->connectedField();
    if ((losingModule == this || losingModule == source->owner()) && isSourceStored(source, false)) {
        _lost.addConnection(name, place, {static_cast<ORVAModule*>(source->owner()), source->objectName()}, false);
    }
}

void ORVAModule::setupInterfaceFields(
    ORVAFieldList& target, ORVAFieldList& oldFields, FieldSection section, ORVATree* tree)
{
    if (!tree) {
        return;
    }
    for (ORVATree* entry : tree->children()) {
        const ORVATree* removed = entry->constFindLocal(fieldTags().removed);
        if (entry->getName() == QLatin1String("Field") && !(removed && removed->boolValue())) {
            setupInterfaceField(target, oldFields, section, entry);
        }
    }
}

void ORVAModule::refuseInterfaceEntry(ORVATree* entry, const QString& reason)
{
    orvaSemanticError(entry).escaped(fullName()) << " : " << reason;
}

bool ORVAModule::checkInterfaceEntry(
    const ORVAFieldList& declared, FieldSection section, ORVATree* entry, ORVAField*& internalField)
{
    const auto refuse = [this, entry](const QString& reason) {
        refuseInterfaceEntry(entry, reason);
        return false;
    };

    if (ORVATree* internalName = entry->constFindLocal(fieldTags().internalName)) {
        internalField = lookupField(internalName);
        if (!internalField) {
            return refuse(QStringLiteral("internal field not found: ") + orvaValString(internalName->getValue()));
        }
    } else if (!entry->constFindLocal(fieldTags().type)) {
        return refuse(QStringLiteral("missing type or internalName tag"));
    }

    bool caseDiffers = false;
    const bool feedsSibling =
        section == FieldSection::Inputs && internalField && declared.findFieldByName(entry->getValue(), caseDiffers);
    if (!feedsSibling && lookupOwnField(entry->getValue(), caseDiffers)) {
        return refuse(QStringLiteral("field declared a second time, it is ignored!"));
    }
    if (!internalField) {
        return true;
    }
    const QString internalText = QStringLiteral("internal Field ") + orvaValString(internalField->fullName());
    if (section == FieldSection::Inputs && !(internalField->isInput() && !internalField->isOutput())) {
        return refuse(internalText + QStringLiteral(" is not an input, MacroModule input is ignored!"));
    }
    if (section == FieldSection::Outputs && !(internalField->isOutput() && !internalField->isInput())) {
        return refuse(internalText + QStringLiteral(" is not an output, MacroModule output is ignored!"));
    }
    if (section == FieldSection::Parameters && !internalField->isParameterField()) {
        return refuse(
            internalText +
            QStringLiteral(" is not a parameter field, please move it to the Inputs/Outputs section. Declare it "
                           "\"hidden = yes\" there when it shall not be visible."));
    }
    return true;
}

ORVAField* ORVAModule::createInterfaceField(
    ORVAFieldList& oldFields, FieldSection section, ORVATree* entry, ORVAField* internalField, bool& isNew)
{
    const QString& name = entry->getValue();
    const ORVATree* typeTag = entry->constFindLocal(fieldTags().type);
    int kind = 0;
    ORVAField* field = createField(internalField ? internalField->getClassName() : typeTag->getValue(), kind);
    bool caseDiffers = false;
    ORVAField* old = oldFields.findFieldByName(name, caseDiffers);
    isNew = !old || old->metaObject() != field->metaObject();
    if (!isNew) {
        delete field;
        field = old;
        oldFields.removeOne(old);
    } else if (old) {
        orvaWarning("ORVAModule")
            .escaped(QStringLiteral("%1 %2 changed type: %3 -> %4")
                         .arg(fullName(), name, old->getClassName(), field->getClassName()));
    }
    field->setOwner(this);
    field->setInterfaceField(true);
    field->setObjectName(name);

    if (field->isParameterField() != (section == FieldSection::Parameters)) {
        refuseInterfaceEntry(
            entry,
            section == FieldSection::Inputs
                ? QStringLiteral("a parameter field can not be used as a Module's Input, move to Parameters section!")
            : section == FieldSection::Outputs
                ? QStringLiteral("a parameter field can not be used as a Module's Output, move to Parameters section!")
                : QStringLiteral("a input/output only field can not be used as a Module's Parameter, move to "
                                 "Inputs/Outputs section!"));
        delete field;
        return nullptr;
    }
    return field;
}

void ORVAModule::fillInterfaceField(
    ORVAField* field, FieldSection section, ORVATree* entry, ORVAField* internalField, bool isNew)
{
    if (internalField) {
        field->updateStateFromField(internalField);
        field->setProxy(true);
        return;
    }
    if (isEnum(field)) {
        setupEnumFieldFromTree(static_cast<ORVAEnumField*>(field), entry, false);
    } else if (section != FieldSection::Parameters) {
        field->setProxy(true);
    }
    const ORVATree* value = isNew ? entry->constFindLocal(fieldTags().value) : nullptr;
    if (value) {
        field->setStringValue(value->getValue());
    }
}

void ORVAModule::connectInterfaceField(ORVAField* field, FieldSection section, ORVAField* internalField, bool isNew)
{
    switch (section) {
    case FieldSection::Inputs:
        field->setInput();
        if (internalField) {
            internalField->connectFrom(field);
        }
        break;
    case FieldSection::Outputs:
        field->setOutput();
        if (internalField) {
            field->connectFrom(internalField);
        }
        break;
    case FieldSection::Parameters:
        field->setInOut();
        if (internalField) {
            field->setProperty(innerName, internalField->fullName());
            if (!qobject_cast<ORVATriggerField*>(field)) {
                // A field that outlived a reload gives its value to the new inner network.
                ORVAField* from = isNew ? internalField : field;
                ORVAField* to = isNew ? field : internalField;
                to->setFromField(from);
            }
            if (internalField->isSecret()) {
                field->setSecret(true);
            }
            field->shareGivenText(*internalField);
            _fieldSynchronizers.append(new ORVAFieldSynchronizer(this, internalField, field));
        }
        break;
    }
}

void ORVAModule::setupInterfaceField(
    ORVAFieldList& target, ORVAFieldList& oldFields, FieldSection section, ORVATree* entry)
{
    ORVAField* internalField = nullptr;
    if (!checkInterfaceEntry(target, section, entry, internalField)) {
        return;
    }
    // Several inputs of one name feed several inner fields from one interface field.
    bool caseDiffers = false;
    ORVAField* sibling = section == FieldSection::Inputs && internalField
                             ? target.findFieldByName(entry->getValue(), caseDiffers)
                             : nullptr;
    if (sibling && sibling->metaObject() == internalField->metaObject()) {
        internalField->connectFrom(sibling);
        return;
    }

    bool isNew = false;
    if (ORVAField* field = createInterfaceField(oldFields, section, entry, internalField, isNew)) {
        fillInterfaceField(field, section, entry, internalField, isNew);
        connectInterfaceField(field, section, internalField, isNew);
        target.append(field);
        if (isNew && section == FieldSection::Parameters) {
            _firstValues.insert(field, field->stringValue());
        }
    }
}

void ORVAModule::removeFieldSynchronizers()
{
    qDeleteAll(_fieldSynchronizers);
    _fieldSynchronizers.clear();
}

// --- field tags ------------------------------------------------------------------------------------------------------

void ORVAModule::cleanupFieldTags(const ORVAFieldList& fields)
{
    for (ORVAField* field : fields) {
        field->setComment(QString());
        if (field->isInterfaceField()) {
            // Its limits and titles come from the inner field, just now.
            continue;
        }
        if (qobject_cast<ORVANumberField*>(field)) {
            field->removeValidator();
        } else if (isEnum(field)) {
            auto* enumField = static_cast<ORVAEnumField*>(field);
            enumField->removeTitles();
            enumField->removeDeprecatedNames();
        }
    }
}

void ORVAModule::setupFieldTags(bool early)
{
    const ORVATreeVector interface = fieldEntriesBelow(_tree->findLocal(QStringLiteral("Interface")));
    const ORVATreeVector description = fieldEntriesBelow(_tree->findLocal(QStringLiteral("Description")));
    if (early) {
        setupFieldTagsEarly(interface, false);
        setupFieldTagsEarly(description, true);
    } else {
        setupFieldTagsLate(interface);
        setupFieldTagsLate(description);
    }
    for (ORVAField* field : qAsConst(_parameters)) {
        if (isEnum(field)) {
            static_cast<ORVAEnumField*>(field)->removeTitlePrefix();
        }
    }
}

void ORVAModule::setupFieldTagsEarly(const ORVATreeVector& entries, bool description)
{
    const FieldTags& tags = fieldTags();
    for (ORVATree* entry : entries) {
        ORVAField* field = lookupField(entry);
        if (!field) {
            if (entry->constFindLocal(tags.removed)) {
                _removedFieldNames.insert(entry->getValue().toLower(), entry);
            } else {
                orvaSemanticError(entry) << "Field not found";
            }
            continue;
        }
        const ORVATree* value = nullptr;
        const ORVATree* legacyValue = nullptr;
        for (const ORVATree* tag : entry->children()) {
            const QString* name = tag->constName();
            if (name == tags.deprecatedName) {
                addDeprecatedField(tag->getValue(), field);
            } else if (name == tags.persistent) {
                field->setPersistent(tag->boolValue());
            } else if (name == tags.comment) {
                field->setComment(tag->getValue());
            } else if (name == tags.hidden) {
                field->setHidden(tag->boolValue());
            } else if (name == tags.priority) {
                field->setPriority(tag->intValue());
            } else if (name == tags.value) {
                value = tag;
            } else if (name == tags.legacyValue) {
                legacyValue = tag;
            }
        }
        if (description && isEnum(field)) {
            setupEnumFieldFromTree(static_cast<ORVAEnumField*>(field), entry, true);
        }
        if (value && _inSetup && !field->isInterfaceField()) {
            field->setStringValue(value->getValue());
        }
        if (legacyValue && _inSetup && _restoringFromTree) {
            field->setStringValue(legacyValue->getValue());
        }
    }
}

void ORVAModule::setupFieldTagsLate(const ORVATreeVector& entries)
{
    for (ORVATree* entry : entries) {
        ORVATree* min = entry->constFindLocal(fieldTags().min);
        ORVATree* max = entry->constFindLocal(fieldTags().max);
        const ORVATree* clamp = entry->constFindLocal(fieldTags().clamp);
        if (!min && !max && !clamp) {
            continue;
        }
        ORVAField* field = lookupField(entry);
        if (!field) {
            // Reported with the early tags.
            continue;
        }
        if (!qobject_cast<ORVANumberField*>(field)) {
            orvaSemanticError(min ? min : max ? max : clamp) << "min/max values can only be assigned to number fields";
            continue;
        }
        auto* validator = new ORVAMinMaxValidator(field);
        validator->setClamps(!clamp || clamp->boolValue());
        const auto setLimit = [&](ORVATree* tag, const QString& which, auto setValue, auto setField) {
            bool isNumber = false;
            const double number = tag->doubleValue(&isNumber);
            if (isNumber) {
                (validator->*setValue)(number);
                return;
            }
            ORVAField* limit = lookupField(tag);
            auto* limitField = qobject_cast<ORVANumberField*>(limit);
            if (limitField) {
                (validator->*setField)(limitField);
                return;
            }
            orvaSemanticError(tag).escaped(field->fullName())
                << " " << which << (limit ? " field not a number field: " : " field not found: ")
                << orvaValString(tag->getValue());
        };
        if (min) {
            setLimit(min, QStringLiteral("min"), &ORVAMinMaxValidator::setMinValue, &ORVAMinMaxValidator::setMinField);
        }
        if (max) {
            setLimit(max, QStringLiteral("max"), &ORVAMinMaxValidator::setMaxValue, &ORVAMinMaxValidator::setMaxField);
        }
        field->setValidator(validator);
    }
}

void ORVAModule::setupEnumFieldFromTree(ORVAEnumField* field, ORVATree* tree, bool titlesOnly)
{
    const FieldTags& tags = fieldTags();
    const QString current = field->stringValue();
    if (!titlesOnly) {
        field->clearEnums();
    }
    const bool makesItems = field->isInterfaceField() && !titlesOnly;
    const ORVATree* items = tree->constFindLocal(tags.items);
    if (items) {
        int value = 0;
        for (ORVATree* item : items->children()) {
            if (item->constName() != tags.item) {
                continue;
            }
            const QString& name = item->getValue();
            ORVATree* title = item->constFindLocal(tags.title);
            if (makesItems) {
                field->addEnumItem(name, title ? translate(title) : QString(), value);
            } else if (title && !field->setTitleForItem(name, translate(title))) {
                orvaSemanticError(item) << "item is unknown";
            }
            for (const ORVATree* tag : item->children()) {
                if (tag->constName() == tags.deprecatedName) {
                    field->addDeprecatedName(name, tag->getValue());
                }
            }
            ++value;
        }
    }
    if (ORVATree* values = tree->constFindLocal(tags.values)) {
        if (!field->isInterfaceField()) {
            orvaSemanticError(values) << "values are not allowed for fields with internal kx/inventor fields";
        } else if (items) {
            orvaSemanticError(values) << "values are ignored because of given items";
        } else if (makesItems) {
            const QStringList names =
                values->getValue().trimmed().split(ORVATree::commaListSeparator(), Qt::SkipEmptyParts);
            for (int i = 0; i < names.size(); ++i) {
                field->addEnumItem(names.at(i), QString(), i);
            }
        }
    }
    if (!titlesOnly && !current.isEmpty()) {
        field->setStringValue(current);
    }
}

// --- field settings --------------------------------------------------------------------------------------------------

void ORVAModule::setupFieldSettings(ORVATree*)
{
    _fileWatch.reset();
    setupInstanceNameValidatorAndUniqueName();
    if (ORVATree* commands = _tree->findLocal(QStringLiteral("Commands"))) {
        setupScripts(commands);
    }
    setupFieldTags(false);
    markPasswordFields(this, _tree);
    emit moduleInit();
    createFieldListeners();
}

void ORVAModule::createFieldListeners()
{
    const ORVATree* commands = _tree->findLocal(QStringLiteral("Commands"));
    if (!commands) {
        return;
    }
    for (ORVATree* entry : commands->children()) {
        if (entry->getName() == QLatin1String("FieldListener")) {
            auto* listener = new ORVAFieldListener(this);
            _fieldListeners.append(listener);
            listener->setup(entry, this, 0);
        }
    }
}

ORVAFieldListener* ORVAModule::addFieldListener(ORVAField* f, const QString& script, bool init)
{
    if (!f) {
        return nullptr;
    }
    auto* listener = new ORVAFieldListener(this);
    _fieldListeners.append(listener);
    listener->setup(f, this, 0, init, script);
    return listener;
}

void ORVAModule::removeFieldListener(ORVAFieldListener* listener)
{
    if (!_fieldListeners.removeOne(listener)) {
        return;
    }
    if (listener->isRunning()) {
        // Its own command asks for this.
        listener->removeFields();
        listener->deleteLater();
    } else {
        delete listener;
    }
}

void ORVAModule::removeFieldListeners()
{
    while (!_fieldListeners.isEmpty()) {
        removeFieldListener(_fieldListeners.last());
    }
}

// --- deprecated names ------------------------------------------------------------------------------------------------

QVariantList ORVAModule::deprecatedFieldNames(const QString& fieldName)
{
    bool caseDiffers = false;
    ORVAField* field = lookupOwnField(fieldName, caseDiffers);
    if (!field) {
        orvaError("ORVAModule")
            .escaped(QStringLiteral("Module '%1' has no field named '%2'").arg(fullName(), fieldName));
        return {};
    }
    QVariantList names;
    for (const auto& old : qAsConst(_deprecatedFieldNames)) {
        if (old.second == field) {
            names.append(old.first);
        }
    }
    return names;
}

QVariantList ORVAModule::deprecatedFieldNames(ORVAField* field)
{
    if (!field) {
        orvaError("ORVAModule") << "Passed a NULL pointer";
        return {};
    }
    return deprecatedFieldNames(field->getName());
}

QVariantMap ORVAModule::deprecatedFieldNames()
{
    QVariantMap names;
    for (const ORVAFieldList* list : {&_inputs, &_outputs, &_parameters}) {
        for (ORVAField* field : *list) {
            names.insert(field->getName(), deprecatedFieldNames(field));
        }
    }
    return names;
}
