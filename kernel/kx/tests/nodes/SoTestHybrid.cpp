#include "SoTestHybrid.h"

#include "kxCAPI.h"
#include "sceneBridge.h"

SO_NODE_SOURCE(SoTestHybrid)

void SoTestHybrid::initClass()
{
    SO_NODE_INIT_CLASS(SoTestHybrid, SoNode, "Node");
}

SoTestHybrid::SoTestHybrid()
{
    SO_NODE_CONSTRUCTOR(SoTestHybrid);
    SO_NODE_ADD_FIELD(label, (""));
    SO_NODE_ADD_FIELD(outputKXModule, (nullptr));
    KXLoadLibrary("KXTestModules");
    outputKXModule.setValue(KXCreateModuleFromName("TestFields"));
}

SoTestHybrid::~SoTestHybrid()
{
    KXDeleteModule(outputKXModule.getValue());
}

// When the library is loaded, and after the scene graph's own statics of this file.
[[maybe_unused]] static const bool isTestHybridRegistered = [] {
    InvInitInventor();
    SoTestHybrid::initClass();
    return true;
}();
