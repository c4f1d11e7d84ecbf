#include "ORVAInvalidModule.h"

#include "ORVAModuleVisual.h"

ORVAInvalidModule::ORVAInvalidModule(ORVANetwork* network) : ORVAModule(network) {}

ORVAInvalidModule::~ORVAInvalidModule()
{
    cleanupModule();
}

void ORVAInvalidModule::reload() {}

bool ORVAInvalidModule::setup(const QString& type, ORVATree* stored)
{
    _valid = false;
    _type = type;
    setupInternalName(stored);
    setTree(new ORVATree(QStringLiteral("InvalidModule"), type));
    createOwnFields();
    _lost.keepValues(stored);
    setupInstanceNameValidatorAndUniqueName();
    restoreInternalsFromTree(stored);
    if (_visual) {
        _visual->createConnectors();
        updateLayout();
    }
    _inSetup = false;
    return true;
}

#include "moc_ORVAInvalidModule.cpp"
