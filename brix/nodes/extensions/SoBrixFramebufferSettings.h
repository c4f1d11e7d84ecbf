/*
 * Carries a blend equation and two blend factors as node fields and puts them into the render
 * settings when setupRenderSettings is called.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>

/// Chooses OpenGL's blend function and equation for the volume's slices.
class SoBrixFramebufferSettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixFramebufferSettings);

public:
    static void initClass();
    SoBrixFramebufferSettings();

    SoSFBool enabled;
    SoSFBool enableBlendFunc;
    SoSFBool enableBlendEquation;
    SoSFEnum blendEquation;
    SoSFEnum blendFuncSrc;
    SoSFEnum blendFuncDst;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    // Open Inventor nodes are reference counted: release one with unref(), never with delete or as
    // a local variable.
    ~SoBrixFramebufferSettings() override;
};
