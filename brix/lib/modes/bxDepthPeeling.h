#pragma once

#include "bxDepthTexture.h"
#include "bxEffectSettings.h"
#include "bxShaderOcclusionGLSL.h"
#include "bxTextureUnits.h"

class bxQualifyRenderTraverser;

/// Draws the volume in parts between the layers of translucent geometry, from the back, and the layers between them.
/// Each sample lies behind one layer and not behind the next, and so in exactly one pass.
class bxDepthPeeling
{
public:
    /// Asks the layers, if there are any, for their properties and size. Other volumes are drawn with those of the
    /// intensity volume, and not changed by the layers.
    void beginFrame(bxDepthPeelInterface* layers, bool hasOtherVolumes);
    void renderPasses(bxQualifyRenderTraverser& traverser, const bxTextureUnits& units, bool hasGLSL);

    const bxDepthPeelProperties& getProperties() const { return _properties; }
    /// Whether the running pass lies inside the geometry.
    bool getPeelLayerParity() const { return _isInside; }
    /// Along x or y, from pixels to the layers' texture coordinates.
    float getPixelScale(int axis) const { return 1.f / std::max(_size[axis], 1); }

private:
    /// Behind that layer; -1 is in front of all.
    bool drawPass(bxQualifyRenderTraverser& traverser, const bxTextureUnits& units, bool hasGLSL, int layer);
    void drawLayer(int layer) const;

    bxDepthPeelInterface* _layers = nullptr;
    bxDepthPeelProperties _properties;
    int _numLayers = 0;
    int _size[2] = {};
    bool _isInside = false;
    bool _hasOtherVolumes = false;
    bxDepthTexture _nearest;
    bxDepthTexture _farthest;
    bxPointer<bxShaderDepthPeelDiscardGLSL> _discardShader;
    bxPointer<bxShaderDummyGLSL> _dummyShader;
};
