/*
 * Declares one switch and seven tri-state fields, which setupRenderSettings copies together.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>

/// Overrides what the renderer works out itself, as custom shaders may need.
class SoBrixOptimizations : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixOptimizations);

public:
    static void initClass();
    SoBrixOptimizations();

    SoSFBool enabled;
    // This and the six fields below hold bxTriState numbers; a new one needs its default, its enum
    // values and its copy in the source file.
    SoSFEnum requiresGradients;
    SoSFEnum requiresGradientTextures;
    SoSFEnum requiresGradientMagnitude;
    SoSFEnum handlesClipPlanesInShader;
    SoSFEnum useLUTHistogramForNodeVisibilityCheck;
    SoSFEnum allowEmptyTagImages;
    SoSFEnum allowSpecializedPerTagEffectShaders;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixOptimizations() override;
};
