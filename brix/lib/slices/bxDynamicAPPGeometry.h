#pragma once

#include "bxProxyGeometry.h"
#include "bxSlicedTexture.h"

/// For cards without 3-D textures: a rectangle through the middle of each layer of voxels, across the axis that is
/// nearest to the view direction. Each axis has its own copy of the classified brick.
class bxDynamicAPPGeometry : public bxProxyGeometry
{
public:
    bxTexture* prepareTextures(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, unsigned kinds) override;
    void
    render(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, bxProxyGeometryGenerator& generator) override;
    uint64_t getNumTextureBytes() const override;

private:
    /// Along z, y and x.
    bxPointer<bxSlicedTexture> _textures[3];
};
