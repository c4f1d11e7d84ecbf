/*
 * Turns the node's fields into the renderer's mode, blending and lighting. The node's three modes
 * are mapped by hand, while blendMode holds renderer numbers and is only cast. A disabled node
 * leaves the settings as it found them.
 */
#include "SoBrixIlluminationSettings.h"

#include "brixEnums.h"

SO_NODE_SOURCE(SoBrixIlluminationSettings)

void SoBrixIlluminationSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixIlluminationSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixIlluminationSettings::SoBrixIlluminationSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixIlluminationSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(renderMode, (Illuminated));
    SO_NODE_ADD_FIELD(blendMode, (bxVolumeRenderSettings::Blend));
    addIlluminationFields(*this, *fieldData);
    brixDefineEnum(*fieldData, renderMode, brixEnums::illuminationMode);
    brixDefineEnum(*fieldData, blendMode, brixEnums::blendMode);
}

SoBrixIlluminationSettings::~SoBrixIlluminationSettings() = default;

void SoBrixIlluminationSettings::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    // MIP is no render mode of its own here: it becomes Direct plus the MIP blend mode, and the
    // blendMode field is then ignored.
    settings.renderMode = renderMode.getValue() == Illuminated ? settings.Illuminated : settings.Direct;
    settings.blendMode =
        renderMode.getValue() == MIP ? settings.MIP : RenderSettings::BlendModeConstants(blendMode.getValue());
    settings.illuminationSettings = getIllumination();
}
