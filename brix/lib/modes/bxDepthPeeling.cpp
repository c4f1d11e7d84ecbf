/*
 * Draws the volume in one pass more than there are layers, from the back to the front, with the
 * layers' colors in between if the properties ask for them. beginFrame has to come first, since
 * the passes use the layers, properties and sizes it fetched. For each pass, drawPass binds the
 * depth textures of the two layers that bound it and hands the drawing to the traverser.
 */
#include "bxDepthPeeling.h"

#include "bxDrawing.h"
#include "bxGLStateGuard.h"
#include "bxQualifyRenderTraverser.h"

void bxDepthPeeling::beginFrame(bxDepthPeelInterface* layers, bool hasOtherVolumes)
{
    _layers = layers;
    _hasOtherVolumes = hasOtherVolumes;
    _properties = {};
    _isInside = false;
    if (layers) {
        bool unused = false;
        layers->getProperties(_properties);
        layers->getLayerSize(_size[0], _size[1], unused);
        _numLayers = std::max(layers->getNumLayers(), 0);
    }
}

void bxDepthPeeling::renderPasses(bxQualifyRenderTraverser& traverser, const bxTextureUnits& units, bool hasGLSL)
{
    int numSteps = 0;
    // Passes and layers count alike. With two layers, drawLayers on and debugLayers = 3, pass 1,
    // layer 1 and pass 0 are drawn, and nothing after them.
    const auto mayDraw = [&] { return _properties.debugLayers <= 0 || numSteps++ < _properties.debugLayers; };
    for (int layer = _numLayers - 1; layer >= 0; --layer) {
        if (mayDraw() && !drawPass(traverser, units, hasGLSL, layer)) {
            return;
        }
        if (_properties.drawLayers && mayDraw()) {
            drawLayer(layer);
        }
    }
    if (mayDraw()) {
        drawPass(traverser, units, hasGLSL, -1);
    }
}

bool bxDepthPeeling::drawPass(bxQualifyRenderTraverser& traverser, const bxTextureUnits& units, bool hasGLSL, int layer)
{
    // In C++ -1 % 2 is -1, so the pass in front of all layers counts as outside, like the odd
    // ones.
    _isInside = layer % 2 == 0;
    const float share = _isInside ? _properties.insideAlpha : _properties.outsideAlpha;
    if (_properties.modifyRGBA && share == 0 && !_hasOtherVolumes) {
        // Not a failure: false would end the frame's remaining passes.
        return true;
    }
    if (layer + 1 < _numLayers) {
        glActiveTexture(GL_TEXTURE0 + units.nextDepthPeel);
        _layers->bindDepthLayer(layer + 1);
    } else {
        // Nothing lies behind the last layer, so the greatest depth stands in for the next one.
        _farthest.bindConstant(units.nextDepthPeel, 1);
    }
    if (layer < 0) {
        _nearest.bindConstant(units.depthPeel, 0);
        return traverser.drawPass();
    }
    glActiveTexture(GL_TEXTURE0 + units.depthPeel);
    _layers->bindDepthLayer(layer);
    if (hasGLSL) {
        if (!_discardShader) {
            _discardShader = new bxShaderDepthPeelDiscardGLSL;
            _dummyShader = new bxShaderDummyGLSL;
        }
        _discardShader->setLayer(units.depthPeel, getPixelScale(0), getPixelScale(1));
        traverser.runOcclusionQuery(*_discardShader, *_dummyShader);
    }
    return traverser.drawPass();
}

void bxDepthPeeling::drawLayer(int layer) const
{
    const bxGLStateGuard guard;
    GLfloat viewport[4];
    glGetFloatv(GL_VIEWPORT, viewport);
    // A viewport that starts at pixel 100 of layers 400 wide starts at 0.25 in their textures.
    const bxFloat3 scale(getPixelScale(0), getPixelScale(1), 0);
    const bxFloat3 start(viewport[0], viewport[1], 0), size(viewport[2], viewport[3], 0);
    glActiveTexture(GL_TEXTURE0);
    _layers->bindColorLayer(layer);
    bxDrawScreenQuad(GL_TEXTURE_2D, {0, 0, 0, 1, 1, 0}, {start * scale, (start + size) * scale});
}
