#pragma once

#include "brixIlluminationFields.h"
#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>

/// Replaces the mode, the lights and the shading of the volumes after it.
class SoBrixIlluminationSettings : public SoBrixExtension, public brixIlluminationFields
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixIlluminationSettings);

public:
    static void initClass();
    SoBrixIlluminationSettings();

    SoSFBool enabled;
    SoSFEnum renderMode;
    SoSFEnum blendMode;

    /// Not the numbers of the renderer.
    enum RenderMode { Illuminated, Direct, MIP };

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixIlluminationSettings() override;
};
