#pragma once

#include "kxOpenGL.h"
#include "SoRenderKitExport.h"

#include <deque>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/SbVec2s.h>

/// Draws its children into textures of the window's size, surface by surface from the front; back faces count.
///
/// Colours are not multiplied by their alpha. Where a layer is empty, its depth is 1 and its alpha 0. The children keep
/// their lighting and material, but not their textures.
class SORENDERKIT_EXPORT SoDepthPeelBase : public SoSeparator
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoDepthPeelBase);

public:
    static void initClass();
    SoDepthPeelBase();

    SoSFInt32 maxLayers;

    void GLRenderBelowPath(SoGLRenderAction* action) override;

protected:
    ~SoDepthPeelBase() override;

    // Of the last frame, as names of its context

    int getNumLayers() const { return _numLayers; }
    GLuint getColorTexture(int layer) const { return _layers[size_t(layer)].color.getHandle(); }
    GLuint getDepthTexture(int layer) const { return _layers[size_t(layer)].depth.getHandle(); }
    const SbVec2s& getLayerSize() const { return _size; }

    /// The children are drawn into the layers only, not into the window as well.
    bool _isOffscreenOnly = false;

private:
    struct Layer
    {
        kx::GLTexture color;
        kx::GLTexture depth;
    };

    void peel(SoGLRenderAction* action);
    void makeProgram();
    void beginLayer(unsigned cacheContext);
    void drawChildren(SoGLRenderAction* action);

    std::deque<Layer> _layers;
    int _numLayers = 0;
    SbVec2s _size{0, 0};
    kx::GLSLProgram _program;
    unsigned _cacheContext = 0;
};
