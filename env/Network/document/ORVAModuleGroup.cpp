#include "ORVAModuleGroup.h"

#include "ORVAModule.h"
#include "ORVANetwork.h"

ORVAModuleGroup::ORVAModuleGroup(ORVANetwork* network, const QString& name) : QObject(network)
{
    setObjectName(name);
}

ORVAModuleGroup::~ORVAModuleGroup()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->setGroup(nullptr);
    }
}

void ORVAModuleGroup::addModule(ORVAModule* module)
{
    if (containsModule(module)) {
        return;
    }
    if (ORVAModuleGroup* former = module->group()) {
        former->removeModule(module);
    }
    module->setGroup(this);
    _modules.append(module);
    moduleAdded(module);
}

void ORVAModuleGroup::removeModule(ORVAModule* module)
{
    if (!containsModule(module)) {
        return;
    }
    module->setGroup(nullptr);
    _modules.removeAll(module);
    moduleRemoved(module);
    if (_modules.isEmpty()) {
        emit gotEmpty(this);
    }
}

void ORVAModuleGroup::moduleAdded(ORVAModule*) {}

void ORVAModuleGroup::moduleRemoved(ORVAModule*) {}

#include "moc_ORVAModuleGroup.cpp"
