#pragma once

#include "ORVACommand.h"
#include "ORVANetworkExport.h"

#include <optional>
#include <QPointer>
#include <QString>

class ORVAField;
class ORVAInventorModule;
class ORVAModule;
class ORVAModuleGroup;
class ORVANetwork;

// The undo steps of networks. Each executes through the recording operations, so the undo manager gets its inverse. All
// pointers are guarded: a command whose module or field has died does nothing.

class ORVANETWORK_EXPORT ORVAFieldConnectCmd : public ORVACommand
{
public:
    ORVAFieldConnectCmd(ORVAField* field, ORVAField* source);
    void execute() override;

private:
    QPointer<ORVAField> _field;
    QPointer<ORVAField> _source;
};

/// Gives the field the value back that it had when the command was made, which is before the connection.
class ORVANETWORK_EXPORT ORVAFieldDisconnectCmd : public ORVACommand
{
public:
    explicit ORVAFieldDisconnectCmd(ORVAField* field);
    void execute() override;

private:
    QPointer<ORVAField> _field;
    std::optional<QString> _value;
};

class ORVANETWORK_EXPORT ORVAFieldSetStringValue : public ORVACommand
{
public:
    ORVAFieldSetStringValue(ORVAField* field, const QString& value);
    void execute() override;

private:
    QPointer<ORVAField> _field;
    QString _value;
};

/// Connects one entry of a group node's inputs.
class ORVANETWORK_EXPORT ORVAFieldConnectAtIndexCmd : public ORVACommand
{
public:
    ORVAFieldConnectAtIndexCmd(ORVAField* source, ORVAInventorModule* module, int index);
    void execute() override;

private:
    QPointer<ORVAField> _source;
    QPointer<ORVAInventorModule> _module;
    int _index;
};

/// Takes a child from a group node. It goes by the child's place, since the entries of the row come and go.
class ORVANETWORK_EXPORT ORVARemoveChildCmd : public ORVACommand
{
public:
    ORVARemoveChildCmd(ORVAField* source, ORVAInventorModule* module, int child);
    void execute() override;

private:
    QPointer<ORVAField> _source;
    QPointer<ORVAInventorModule> _module;
    int _child;
};

/// Brings a removed module back, also into its group; owns the module until then.
class ORVANETWORK_EXPORT ORVAAddModuleCmd : public ORVACommand
{
public:
    ORVAAddModuleCmd(ORVAModule* module, ORVANetwork* network);
    ~ORVAAddModuleCmd() override;
    void execute() override;

private:
    QPointer<ORVAModule> _module;
    QPointer<ORVANetwork> _network;
    QPointer<ORVAModuleGroup> _group;
};

class ORVANETWORK_EXPORT ORVARemoveModuleCmd : public ORVACommand
{
public:
    ORVARemoveModuleCmd(ORVAModule* module, ORVANetwork* network);
    void execute() override;

private:
    QPointer<ORVAModule> _module;
    QPointer<ORVANetwork> _network;
};
