#pragma once

#include "bxProxyGeometry.h"

/// Slices parallel to the view plane through 3-D textures, which the render mode makes.
class bxDynamicVPPGeometry : public bxProxyGeometry
{
public:
    bxTexture* prepareTextures(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, unsigned kinds) override;
    void
    render(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, bxProxyGeometryGenerator& generator) override;
    uint64_t getNumTextureBytes() const override { return _texture ? _texture->getNumBytes() : 0; }

private:
    bxPointer<bxTexture> _texture;
};
