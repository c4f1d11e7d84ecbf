#pragma once

#include "ORVATree.h"

#include <QHash>
#include <QPointer>

class ORVAField;
class ORVAModule;

/// Maps the instance names of a stored tree to the modules made from it.
using ORVAModuleNameTable = QHash<QString, ORVAModule*>;

/// The values and connections that a network file holds for a module, and that found no field to go to because that
/// module or a source could not be brought to life.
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

    /// The "module" entry that the incomplete module was made from; null for a module that lacks nothing.
    ORVATree* record() const { return _record; }
    void setRecord(ORVATree* record) { _record = record; }
    /// Adds the values of the record that have no field to a "module" entry, and those of inner fields that the entry
    /// lacks because a damaged definition no longer lists them.
    void storeValues(ORVATree* entry) const;

    /// name is "module.field" as stored.
    Source source(const QString& name, const ORVAModuleNameTable* nameTable) const;
    /// Keeps a connection that could not be made, if an incomplete module is the reason. Blanks part the sources.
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
