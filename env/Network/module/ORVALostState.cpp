#include "ORVALostState.h"

#include "ORVAField.h"
#include "ORVAModule.h"

#include <algorithm>
#include <utility>

namespace {

const auto keptTag = QStringLiteral("kept");

} // namespace

bool ORVALostState::isKept(const ORVATree* entry, const QString& source)
{
    return entry && entry->findLocal(keptTag, source, ORVATree::MatchNameAndValue);
}

void ORVALostState::markAsKept(ORVATree* entry, const ORVAModule* owner, const QString& source) const
{
    // A module that can't be made tells so itself.
    if (_module._valid && owner->_valid && !isKept(entry, source)) {
        entry->addTree(keptTag, source);
    }
}

QString ORVALostState::Field::storedName(bool onlySelected) const
{
    if (!module || !module->_inNetwork || !module->mayReturn(name) || (onlySelected && !module->isSelected())) {
        return {};
    }
    return module->name() + QLatin1Char('.') + name;
}

ORVAField* ORVALostState::Field::find() const
{
    return module && module->_inNetwork ? module->lookupField(name) : nullptr;
}

void ORVALostState::keepValues(const ORVATree* entry)
{
    const ORVATreePtr before = std::exchange(_record, nullptr);
    const QList<ORVAField*> innerFields = entry ? _module.storedInnerFields() : QList<ORVAField*>();
    for (int i = 0; entry && i < entry->count(); ++i) {
        const QString& section = entry->getChild(i)->getName();
        const bool isFields = section == QLatin1String("fields");
        const bool isInner = section == QLatin1String("internalFields");
        for (ORVATree* value : entry->getChild(i)->children()) {
            const QString& name = value->getName();
            const bool hasPlace = isFields  ? _module.lookupField(name) || !_module.mayReturn(name)
                                  : isInner ? innerFields.contains(_module.lookupField(name))
                                            : _module._valid;
            if (!hasPlace) {
                addValue(section, value);
            }
        }
    }
}

void ORVALostState::addValue(const QString& section, ORVATree* value)
{
    if (!_record) {
        _record = new ORVATree(QStringLiteral("module"));
    }
    ORVATree* const values = _record->findLocal(section);
    (values ? values : _record->addTree(section))->insert(value);
    if (!_module._reloading) {
        markAsKept(value, &_module, {});
    }
}

void ORVALostState::storeValues(ORVATree* entry) const
{
    for (int i = 0; _record && i < _record->count(); ++i) {
        const ORVATree* const section = _record->getChild(i);
        ORVATree* stored = entry->findLocal(section->getName());
        stored = stored ? stored : entry->addTree(section->getName());
        for (ORVATree* value : section->children()) {
            if (!stored->findLocal(value->getName())) {
                stored->insert(value);
            }
        }
    }
}

void ORVALostState::addConnection(const QString& field, int place, const Field& source, bool isTold)
{
    int index = place;
    auto next = _connections.begin();
    for (; next != _connections.end() && (next->field != field || next->index <= index); ++next) {
        index += next->field == field;
    }
    _connections.insert(next, {field, index, source, isTold});
}

void ORVALostState::storeConnections(ORVATree* connections, bool onlySelected) const
{
    for (const Connection& lost : _connections) {
        bool caseWarning = false;
        const ORVAField* field = _module.lookupOwnField(lost.field, caseWarning);
        const QString source = lost.source.storedName(onlySelected);
        if (source.isEmpty() || (field ? field->isConnected() : !_module.mayReturn(lost.field))) {
            continue;
        }
        const QString name = _module.name() + QLatin1Char('.') + lost.field;
        ORVATree* stored = lost.field == ORVAModule::childrenRecord ? connections->findLocal(name) : nullptr;
        stored = stored ? stored : connections->addTree(name);
        QStringList sources = stored->getValue().split(QLatin1Char(' '), Qt::SkipEmptyParts);
        sources.insert(qMin(lost.index, sources.size()), source);
        stored->setValue(sources.join(QLatin1Char(' ')));
        // A copy of some modules is new to the network that it comes to.
        if (lost.isTold && !onlySelected) {
            markAsKept(stored, lost.source.module, source);
        }
    }
}

void ORVALostState::restoreConnections()
{
    for (const Connection& lost : std::exchange(_connections, {})) {
        const auto missing = std::count_if(_connections.begin(), _connections.end(), [&lost](const Connection& other) {
            return other.field == lost.field;
        });
        ORVAField* const field = _module.connectionTarget(lost.field, lost.index - int(missing));
        ORVAField* const found = lost.source.find();
        if (!field || !found || !field->isConnectionPossible(found)) {
            _connections.append(lost);
        } else if (!field->isConnected()) {
            field->connectFrom(found);
        }
    }
}
