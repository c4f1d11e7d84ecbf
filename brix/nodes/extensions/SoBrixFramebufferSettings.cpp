/*
 * Lets a scene choose OpenGL blending for the volumes. Function and equation are switched
 * separately and are written to the debug settings only when wanted, so a switch left off keeps
 * what an earlier extension has set.
 */
#include "SoBrixFramebufferSettings.h"

#include "brixEnums.h"

SO_NODE_SOURCE(SoBrixFramebufferSettings)

void SoBrixFramebufferSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixFramebufferSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixFramebufferSettings::SoBrixFramebufferSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixFramebufferSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(enableBlendFunc, (FALSE));
    SO_NODE_ADD_FIELD(enableBlendEquation, (FALSE));
    // With function and equation both enabled, these defaults mean source times alpha plus
    // destination times one minus alpha: at alpha 0.25, a quarter of the source and three quarters
    // of the destination.
    SO_NODE_ADD_FIELD(blendEquation, (GL_FUNC_ADD));
    SO_NODE_ADD_FIELD(blendFuncSrc, (GL_SRC_ALPHA));
    SO_NODE_ADD_FIELD(blendFuncDst, (GL_ONE_MINUS_SRC_ALPHA));
    brixDefineEnum(*fieldData, blendEquation, brixEnums::blendEquation);
    brixDefineEnum(*fieldData, blendFuncSrc, brixEnums::blendFunction);
    brixDefineEnum(*fieldData, blendFuncDst, brixEnums::blendFunction);
}

SoBrixFramebufferSettings::~SoBrixFramebufferSettings() = default;

void SoBrixFramebufferSettings::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    bxDebugSettings& debug = settings.debugSettings;
    if (enableBlendFunc.getValue()) {
        debug.enableBlendFunc = true;
        debug.blendFuncSrc = blendFuncSrc.getValue();
        debug.blendFuncDst = blendFuncDst.getValue();
    }
    if (enableBlendEquation.getValue()) {
        debug.enableBlendEquation = true;
        debug.blendEquation = blendEquation.getValue();
    }
}
