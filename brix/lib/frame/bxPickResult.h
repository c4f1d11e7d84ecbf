#pragma once

#include "BrixlibExport.h"
#include "SMLVec3f.h"

#include <cstdint>
#include <iosfwd>
#include <vector>

/// What the volumes hold at one place on a ray.
struct bxPickVoxel
{
    /// In voxels, not rounded.
    SMLVec3f position;
    /// As stored; of a colour its alpha.
    uint32_t value = 0;
    /// 0 unless the brick has been drawn with gradients.
    uint32_t gradient = 0;
    /// From the table and the mask; red is the lowest byte, alpha the highest.
    uint32_t color = 0;
    /// In the range of the source image; read it as signed where that is.
    uint16_t originalValue = 0;
    uint8_t tag = 0;
    uint8_t maskValue = 0;
    bool insideMask = false;
    /// The mask leaves it no opacity, so it is in no picture.
    bool isHidden = false;
};

BRIXLIB_EXPORT std::ostream& operator<<(std::ostream& stream, const bxPickVoxel& voxel);

/// The voxels along a ray, one voxel apart; of a volume that is shown on planes, those on the planes.
struct BRIXLIB_EXPORT bxPickResult
{
    // The index of the first such voxel that is not hidden, or -1

    int findMaxValue() const;
    int findMinValue() const;
    /// The threshold runs from 0 to 1.
    int findFirstAboveAlpha(float threshold) const;

    std::vector<bxPickVoxel> voxels;
    /// Of the part of the ray that was walked.
    SMLVec3f start;
    SMLVec3f end;
};
