#pragma once

#include "bxTexture.h"

class bxProxyGeometryGenerator;
class bxRenderDataOctreeNode;
class bxVastcubeRenderer;

/// The images of a node, as bits.
struct bxNodeData
{
    enum : unsigned { Intensity = 1, Tag = 2, Gradient = 8 };
};

/// What a node keeps between frames: its textures, and the way they are put on polygons. The node owns it.
/// The polygons themselves depend on the view, and are made anew each time.
class BRIXLIB_EXPORT bxProxyGeometry
{
public:
    static int getNumInstances() { return _numInstances; }

    bxProxyGeometry() { ++_numInstances; }
    virtual ~bxProxyGeometry() { --_numInstances; }
    bxProxyGeometry(const bxProxyGeometry&) = delete;

    /// Loads and uploads these kinds of bxNodeData as needed. Null when one can't be had.
    virtual bxTexture* prepareTextures(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, unsigned kinds) = 0;
    /// With the texture bound.
    virtual void
    render(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, bxProxyGeometryGenerator& generator) = 0;
    virtual uint64_t getNumTextureBytes() const = 0;

private:
    static inline std::atomic<int> _numInstances{0};
};
