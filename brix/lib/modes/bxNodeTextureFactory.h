#pragma once

#include "bxBaseTexture.h"

#include <map>
#include <tuple>

class bxRenderDataOctreeNode;
class bxVastcubeRenderer;

/// Makes the textures of a node for the illuminated mode, loading or computing their images as needed. Nodes of one
/// value share a texture of one voxel. Null stands for an image that can't be had.
class bxNodeTextureFactory
{
public:
    explicit bxNodeTextureFactory(const bxVastcubeRenderer& renderer) : _renderer(renderer) {}

    bxTexturePointer createIntensityTexture(bxRenderDataOctreeNode& node);
    bxTexturePointer createGradientTexture(bxRenderDataOctreeNode& node, GLenum format) const;
    bxTexturePointer createTagTexture(bxRenderDataOctreeNode& node);
    bxTexturePointer createSecondaryTexture(bxRenderDataOctreeNode& node, int index);

private:
    /// For the value of the image's first voxel.
    bxTexturePointer uniformNodeTexture(const bxImage& image, GLenum format = 0);

    const bxVastcubeRenderer& _renderer;
    /// By value, bytes of a voxel, declared maximum and format.
    std::map<std::tuple<uint32_t, int, int, GLenum>, bxTexturePointer> _uniformTextures;
};
