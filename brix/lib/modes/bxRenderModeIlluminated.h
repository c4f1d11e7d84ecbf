#pragma once

#include "bxDepthPeeling.h"
#include "bxGreatestPlaces.h"
#include "bxNodeTextureFactory.h"
#include "bxRenderMode.h"
#include "bxTextureUnitAllocator.h"

class bxShaderInputList;

/// Classification, light and all effects in a fragment shader. Nodes keep their raw values, so a new table costs only
/// its own upload.
///
/// With per-tag shading each node is drawn by a shader that has only the effects which its tags use.
class bxRenderModeIlluminated : public bxRenderMode
{
public:
    explicit bxRenderModeIlluminated(bxVastcubeRenderer& renderer)
        : bxRenderMode(renderer), _allocator(renderer), _factory(renderer)
    {
    }

    bool beginFrame(bool allowWholeVolume) override;
    void renderPasses(bxQualifyRenderTraverser& traverser) override;
    void bindFrameTextures(int depth) override;
    bool prepareNodeTexture(Node& node, bxPointer<bxTexture>& texture, unsigned kinds) override;
    bool selectShader(const Node* node) override;
    void drawRayCastNode(const Node* node, const bxFloatBox& box, const bxSliceStack& slices) override;

    bool requiresGradientTextures() const override { return _units.gradient >= 0; }
    int getNumPlanesInShader() const override;
    bool drawsWholeVolume() const override { return _drawsWholeVolume; }
    bool castsRays() const override { return _castsRays; }
    bool classifiesFirst() const override;
    bool drawsFrontToBack() const override { return _drawsFrontToBack; }
    bool getFilterIntensityTextures() const override;
    bxInt3 getTextureSize() const override;

    std::string getRenderModeInfo() const override;
    bxShaderDiagnosis getShaderDiagnosis() const override;

    // For the shaders

    const bxVastcubeRenderer& getRenderer() const { return _renderer; }
    const bxShaderInputList& getShaderInputList() const;
    bool requiresGradients() const { return _requiresGradients; }
    bool needsVoxelCoordinates() const { return _castsRays || hasClipEffect(); }
    /// Whether the frame has secondary or transformed volumes.
    bool drawsOtherVolumes() const;
    const bxDepthPeeling& getDepthPeeling() const { return _peeling; }

private:
    static constexpr int numEffects = 4;
    static constexpr int allEffects = (1 << numEffects) - 1;

    bool hasClipEffect() const;
    bool canCastRays() const;
    /// Whether slices would lose much of the volume to the rounding of the frame buffer.
    bool needsExactSums() const;
    /// Whether the greatest colour of a pixel is that of its greatest place in the table, so that only one need be
    /// looked up.
    bool canLookUpLast() const;
    bool canDrawWholeVolume() const;
    bool usesGradientTextures() const;
    void chooseTagShaders();
    void updateTagObjectEffects();
    void setupShaders();
    void setupShader(bxPointer<bxShader>& shader, const bxShaderConfiguration& configuration);
    bxShader& getShaderFor(const Node* node) const;
    void prepareRayCasting();

    bxTextureUnitAllocator _allocator;
    bxNodeTextureFactory _factory;
    bxDepthPeeling _peeling;

    // Settled by beginFrame
    bool _requiresGradients = false;
    bool _drawsWholeVolume = false;
    bool _castsRays = false;
    bool _looksUpLast = false;
    bool _drawsFrontToBack = false;
    bool _allowsEmptyTagImages = true;
    bool _usesGeneralEffectShader = false;
    /// The tags that use each effect.
    bxValueSet _effectTags[numEffects];

    int _depth = 0;
    bool _areShadersGLSL = false;
    bxPointer<bxShader> _mainShader;
    bxPointer<bxShader> _taglessShader;
    /// By the bits of their effects. The main shader is the one with all.
    bxPointer<bxShader> _perTagShaders[allEffects];
    bxPointer<bxShader> _placeShader;
    bxTexturePointer _effectsTexture;
    bxTexturePointer _cubicKernel;
    bxDepthTexture _sceneDepth;
    bxGreatestPlaces _greatestPlaces;
};
