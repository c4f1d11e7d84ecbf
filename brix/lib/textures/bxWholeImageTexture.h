#pragma once

#include "bxBaseTexture.h"
#include "bxImageLoader.h"
#include "SMLMatrix4f.h"

class bxVolumeData;

/// An image that is not cut into bricks, such as a mask: one texture, placed among the intensity volume's voxels.
class BRIXLIB_EXPORT bxWholeImageTexture
{
public:
    /// The first time point; colours become RGBA. Without attributes nothing changes, and after any other failure
    /// there is no image. The message goes to the error stream when the image can't be set up.
    void load(bxImageLoader& loader, const char* failureMessage);
    void clear() { _texture = {}; }

    bxImagePointer image() const { return _texture ? _texture->getImage() : bxImagePointer(); }
    const bxTexturePointer& texture() const { return _texture; }

    // These need an image. Without its world-to-voxel matrix (row by row) the image is stretched over the volume.

    /// From the volume's voxels to the image's.
    SMLMatrix4f getVoxelTransform(const bxVolumeData& volume, const float* worldToVoxel) const;
    /// From the volume's voxels to texture coordinates.
    SMLMatrix4f getTextureTransform(const bxVolumeData& volume, const float* worldToVoxel) const;
    /// An image with a place of its own is 0 outside.
    void bind(int unit, bool linear, bool hasOwnPlace) const;
    bool fitsIntoTexture() const;

private:
    bxTexturePointer _texture;
};
