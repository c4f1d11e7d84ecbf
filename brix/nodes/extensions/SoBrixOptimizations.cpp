/*
 * Copies seven tri-state choices from the node's fields into the renderer's optimization settings.
 * The constructor starts each at BRIX_AUTO and gives each the same set of enum values.
 * setupRenderSettings then casts the field numbers straight to bxTriState, without a table between
 * them.
 */
#include "SoBrixOptimizations.h"

#include "brixEnums.h"

SO_NODE_SOURCE(SoBrixOptimizations)

void SoBrixOptimizations::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixOptimizations, SoBrixExtension, "SoBrixExtension");
}

SoBrixOptimizations::SoBrixOptimizations()
{
    SO_NODE_CONSTRUCTOR(SoBrixOptimizations);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(requiresGradients, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(requiresGradientTextures, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(requiresGradientMagnitude, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(handlesClipPlanesInShader, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(useLUTHistogramForNodeVisibilityCheck, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(allowEmptyTagImages, (BRIX_AUTO));
    SO_NODE_ADD_FIELD(allowSpecializedPerTagEffectShaders, (BRIX_AUTO));
    // The values listed in brixEnums::triState must keep the numbers of bxTriState, since
    // setupRenderSettings casts them unchecked.
    brixDefineEnum(*fieldData, requiresGradients, brixEnums::triState);
    brixDefineEnum(*fieldData, requiresGradientTextures, brixEnums::triState);
    brixDefineEnum(*fieldData, requiresGradientMagnitude, brixEnums::triState);
    brixDefineEnum(*fieldData, handlesClipPlanesInShader, brixEnums::triState);
    brixDefineEnum(*fieldData, useLUTHistogramForNodeVisibilityCheck, brixEnums::triState);
    brixDefineEnum(*fieldData, allowEmptyTagImages, brixEnums::triState);
    brixDefineEnum(*fieldData, allowSpecializedPerTagEffectShaders, brixEnums::triState);
}

SoBrixOptimizations::~SoBrixOptimizations() = default;

void SoBrixOptimizations::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    // Returning here keeps whatever the settings held before, which is not the same as writing
    // BRIX_AUTO.
    if (!enabled.getValue()) {
        return;
    }
    bxOptimizationSettings& target = settings.optimizationSettings;
    // All seven are written, those at BRIX_AUTO too. If one node forces requiresGradients and a
    // second enabled node with default fields then fills the same settings, the choice is back at
    // BRIX_AUTO.
    target.requiresGradients = bxTriState(requiresGradients.getValue());
    target.requiresGradientTextures = bxTriState(requiresGradientTextures.getValue());
    target.requiresGradientMagnitude = bxTriState(requiresGradientMagnitude.getValue());
    target.handlesClipPlanesInShader = bxTriState(handlesClipPlanesInShader.getValue());
    target.useLUTHistogramForNodeVisibilityCheck = bxTriState(useLUTHistogramForNodeVisibilityCheck.getValue());
    target.allowEmptyTagImages = bxTriState(allowEmptyTagImages.getValue());
    target.allowSpecializedPerTagEffectShaders = bxTriState(allowSpecializedPerTagEffectShaders.getValue());
}
