#pragma once

#include "bxPickResult.h"
#include "bxVastcubeRenderer.h"
#include "SMLRay.h"

/// One walk along a ray through the finest level of what a renderer shows. It needs no OpenGL.
class bxPicking
{
public:
    /// The renderer has an intensity volume, and has taken it.
    explicit bxPicking(const bxVastcubeRenderer& renderer);

    /// The part within the volume of interest and the clip planes; false when there is none.
    bool truncateRay(const SMLRay& ray, SMLRay& truncated) const;
    void pickRayVoxels(const SMLRay& ray, bxPickResult& result);

private:
    /// From the start of the ray, rising: a voxel apart, or where it meets the draw planes.
    std::vector<float> getDistances(const SMLRay& ray) const;
    /// Loads the leaf with that voxel unless it is the present one. False when there is none.
    bool enterNode(const bxInt3& voxel);
    void readMask(bxPickVoxel& record) const;
    void readValue(bxPickVoxel& record, const bxInt3& texel) const;
    /// From 0 outside to 1 inside.
    float getMaskShare(const bxPickVoxel& record) const;
    /// The mask's effect on the table's row and on the colour.
    int getRow(const bxPickVoxel& record) const;
    void modulate(bxPickVoxel& record) const;

    const bxVastcubeRenderer& _renderer;
    bxVolumeData& _volume;
    const bxMaskVolumeProperties& _maskProperties;
    bxImagePointer _mask;
    SMLMatrix4f _toMask;
    bxRGBAColorTable* _table = nullptr;

    bxIntBox _nodeBox;
    bxImagePointer _image;
    bxImagePointer _gradients;
    bxImagePointer _tags;
};
