#pragma once

#include "ORVATree.h"

#include <QHash>
#include <QPointer>

class ORVAField;
class ORVAModule;

/// Maps the instance names of a stored tree to the modules made from it.
using ORVAModuleNameTable = QHash<QString, ORVAModule*>;

/// The values and connections of a module that have no place in it, whatever the reason: a slip in its definition, a
/// missing file or library, or a field that was renamed.
///
/// They are written back when the network is saved, and made real when a reload brings the fields. A member of its
/// module.
class ORVALostState
{
public:
    /// The source of a connection that could not be made.
    struct Source
    {
        QPointer<ORVAModule> module;
        QString field;

        /// "module.field" with the module's present name; empty when its record isn't stored with this one.
        QString storedName(bool onlySelected) const;
        /// Null while the module still lacks it.
        ORVAField* find() const;
    };

    explicit ORVALostState(ORVAModule& module) : _module(module) {}

    /// A "module" entry with the values that have no place, or all of the entry for a module that could not be brought
    /// to life. Null for a module that lacks nothing.
    ORVATree* record() const { return _record; }
    void setRecord(ORVATree* record) { _record = record; }
    /// Reduces the record to what has no place of an entry whose values were restored.
    void keepValues(ORVATree* entry);
    /// The section is "fields" or "internalFields".
    void addValue(const QString& section, ORVATree* value);
    void storeValues(ORVATree* entry) const;

    /// name is "module.field" as stored.
    Source source(const QString& name, const ORVAModuleNameTable* nameTable) const;
    /// Keeps a connection that could not be made, unless its source is of no module. Blanks part the sources.
    void keepConnection(const QString& field, const QString& sources, const ORVAModuleNameTable* nameTable);
    void addConnection(const QString& field, const Source& source) { _connections.append({field, {source}}); }
    void storeConnections(ORVATree* connections, bool onlySelected) const;
    /// Makes those whose fields exist by now.
    void restoreConnections();

private:
    struct Connection
    {
        QString field;
        /// None or several for the children of a scene-graph group.
        QList<Source> sources;
    };

    ORVAModule& _module;
    ORVATreePtr _record;
    QList<Connection> _connections;
};
