#pragma once

#include "ORVATree.h"

#include <QHash>
#include <QList>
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
///
/// In the file they are marked: that they have no place is an error only where nobody has seen it yet.
class ORVALostState
{
public:
    /// Whether an entry of a stored value, or of a connection from that source, bears the mark.
    static bool isKept(const ORVATree* entry, const QString& source = {});

    /// A field that its module may lack.
    struct Field
    {
        QPointer<ORVAModule> module;
        QString name;

        /// "module.field" with the module's present name; empty when its record isn't stored with this one.
        QString storedName(bool onlySelected) const;
        /// Null while the module still lacks it.
        ORVAField* find() const;
    };

    explicit ORVALostState(ORVAModule& module) : _module(module) {}

    /// A "module" entry with the values that have no place; null for a module that lacks nothing.
    ORVATree* record() const { return _record; }
    /// Reduces the record to what has no place of an entry whose values were restored.
    void keepValues(const ORVATree* entry);
    /// The section is one of a "module" entry, such as "fields".
    void addValue(const QString& section, ORVATree* value);
    void storeValues(ORVATree* entry) const;

    /// The place is that of ORVAModule::connectionTarget.
    void addConnection(const QString& field, int place, const Field& source, bool isTold);
    void storeConnections(ORVATree* connections, bool onlySelected) const;
    /// Makes those whose fields exist by now.
    void restoreConnections();

private:
    struct Connection
    {
        QString field;
        /// Among all children of a scene-graph group, the lost ones too.
        int index;
        Field source;
        /// A reload loses fields without a word.
        bool isTold;
    };

    void markAsKept(ORVATree* entry, const ORVAModule* owner, const QString& source) const;

    ORVAModule& _module;
    ORVATreePtr _record;
    QList<Connection> _connections;
};
