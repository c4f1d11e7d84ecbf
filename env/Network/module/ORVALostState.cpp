#include "ORVALostState.h"

#include "ORVAField.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"

QString ORVALostState::Source::storedName(bool onlySelected) const
{
    if (!module || !module->_inNetwork || (onlySelected && !module->isSelected())) {
        return {};
    }
    return module->name() + QLatin1Char('.') + field;
}

ORVAField* ORVALostState::Source::find() const
{
    return module && module->_inNetwork ? module->lookupField(field) : nullptr;
}

void ORVALostState::storeValues(ORVATree* entry) const
{
    if (!_record) {
        return;
    }
    for (const QString& section : {QStringLiteral("fields"), QStringLiteral("internalFields")}) {
        const ORVATree* values = _record->findLocal(section);
        for (int i = 0; values && i < values->count(); ++i) {
            const ORVATree* const value = values->getChild(i);
            ORVAField* const field = _module.lookupField(value->getName());
            ORVATree* stored = entry->findLocal(section);
            if (field && (section == QLatin1String("fields") || (stored && stored->findLocal(value->getName())))) {
                continue;
            }
            stored = stored ? stored : entry->addTree(section);
            if (field) {
                stored->addTree(value->getName(), field->stringValue());
            } else {
                stored->insert(value->treeCopy());
            }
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
    bool keep = _record && !_module.lookupField(field);
    for (const QString& name : sources.split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        lost.sources.append(source(name, nameTable));
        const ORVAModule* module = lost.sources.last().module;
        keep = keep || (module && module->_lost.record());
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
        if (field && field->isConnected()) {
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
        if (!field || !found) {
            _connections.append(lost);
        } else if (!field->isConnected()) {
            field->connectFrom(found);
        }
    }
}
