#pragma once

#include "bxBaseTexture.h"

class bxRGBAColorTable;

/// The slices of a brick as tiles of one 2-D texture, for cards without 3-D textures.
class bxSlicedTexture : public bxBaseTexture
{
public:
    /// It stays without an image when the slices don't fit into a texture.
    void setVolumeImage(const bxImage& image);
    GLenum getTarget() const override { return GL_TEXTURE_2D; }

    /// The texture coordinate along axis 0 or 1 of a place in a tile, which is given in texels.
    float getTileTexCoord(int tile, int axis, float place) const;

private:
    int _numColumns = 1;
    bxInt3 _tileSize;
};

/// Classifies a brick and slices it along z, y or x for the axis modes 0, 1 and 2. Null for unknown formats.
bxPointer<bxSlicedTexture> bxCreateSlicedTexture(const bxImage& image, int axisMode, bxRGBAColorTable& table);
