#include "ORVALostState.h"

#include "ORVAField.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"

QString ORVALostState::Source::storedName(bool onlySelected) const
{
    if (!module || !module->_inNetwork || !module->mayReturn(field) || (onlySelected && !module->isSelected())) {
        return {};
    }
    return module->name() + QLatin1Char('.') + field;
}

ORVAField* ORVALostState::Source::find() const
{
    return module && module->_inNetwork ? module->lookupField(field) : nullptr;
}

void ORVALostState::keepValues(ORVATree* entry)
{
    const ORVATreePtr whole = entry;
    _record = _module._valid ? nullptr : entry;
    if (_record || !entry) {
        return;
    }
    const ORVATree* const fields = entry->findLocal(QStringLiteral("fields"));
    for (int i = 0; fields && i < fields->count(); ++i) {
        const QString& name = fields->getChild(i)->getName();
        if (!_module.lookupField(name) && _module.mayReturn(name)) {
            addValue(fields->getName(), fields->getChild(i));
        }
    }
    const ORVATree* const innerFields = entry->findLocal(QStringLiteral("internalFields"));
    const QList<ORVAField*> stored = innerFields ? _module.storedInnerFields() : QList<ORVAField*>();
    for (int i = 0; innerFields && i < innerFields->count(); ++i) {
        if (!stored.contains(_module.lookupField(innerFields->getChild(i)->getName()))) {
            addValue(innerFields->getName(), innerFields->getChild(i));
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
}

void ORVALostState::storeValues(ORVATree* entry) const
{
    for (int i = 0; _record && i < _record->count(); ++i) {
        const ORVATree* const section = _record->getChild(i);
        ORVATree* stored = entry->findLocal(section->getName());
        stored = stored ? stored : entry->addTree(section->getName());
        for (ORVATree* value : section->children()) {
            stored->insert(value);
        }
    }
}

ORVALostState::Source ORVALostState::source(const QString& name, const ORVAModuleNameTable* nameTable) const
{
    return {_module._owner->moduleOfField(name, nameTable), name.section(QLatin1Char('.'), 1)};
}

void ORVALostState::keepConnection(const QString& field, const QString& sources, const ORVAModuleNameTable* nameTable)
{
    Connection lost{field, {}};
    bool keep = !_module._valid;
    for (const QString& name : sources.split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        lost.sources.append(source(name, nameTable));
        keep = keep || lost.sources.last().module;
    }
    if (keep) {
        _connections.append(lost);
    }
}

void ORVALostState::storeConnections(ORVATree* connections, bool onlySelected) const
{
    for (const Connection& lost : _connections) {
        bool caseWarning = false;
        const ORVAField* field = _module.lookupOwnField(lost.field, caseWarning);
        if (field ? field->isConnected() : !_module.mayReturn(lost.field)) {
            continue;
        }
        QStringList sources;
        for (const Source& lostSource : lost.sources) {
            const QString stored = lostSource.storedName(onlySelected);
            if (!stored.isEmpty()) {
                sources.append(stored);
            }
        }
        if (!sources.isEmpty() || lost.sources.size() != 1) {
            connections->addTree(_module.name() + QLatin1Char('.') + lost.field, sources.join(QLatin1Char(' ')));
        }
    }
}

void ORVALostState::restoreConnections()
{
    for (const Connection& lost : std::exchange(_connections, {})) {
        ORVAField* field = _module.lookupField(lost.field);
        ORVAField* found = lost.sources.size() == 1 ? lost.sources.first().find() : nullptr;
        if (!field || !found || !field->isConnectionPossible(found)) {
            _connections.append(lost);
        } else if (!field->isConnected()) {
            field->connectFrom(found);
        }
    }
}
