#pragma once

#include "ORVANetworkExport.h"

#include <QList>
#include <QObject>

class ORVAModule;
class ORVANetwork;

/// A named set of modules of one network; a module is in one group at most.
///
/// The group is a QObject child of its network and bears its name as object name.
class ORVANETWORK_EXPORT ORVAModuleGroup : public QObject
{
    Q_OBJECT

public:
    ORVAModuleGroup(ORVANetwork* network, const QString& name);
    ~ORVAModuleGroup() override;

    const QList<ORVAModule*>& modules() const { return _modules; }
    bool containsModule(ORVAModule* module) const { return _modules.contains(module); }
    /// The module leaves the group it was in.
    void addModule(ORVAModule* module);
    void removeModule(ORVAModule* module);

signals:
    void gotEmpty(ORVAModuleGroup* group);

protected:
    virtual void moduleAdded(ORVAModule* module);
    virtual void moduleRemoved(ORVAModule* module);

private:
    QList<ORVAModule*> _modules;
};
