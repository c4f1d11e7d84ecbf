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
    /// Loads the leaf with that voxel unless it is the present one. False when there is none.
    bool enterNode(const bxInt3& voxel);
    void readMask(bxPickVoxel& record) const;
    void readValue(bxPickVoxel& record, const bxInt3& texel) const;
    /// The mask's effect on the table's row and on the colour.
    int getRow(const bxPickVoxel& record, int numRows) const;
    uint32_t modulate(uint32_t color, bool insideMask) const;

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
