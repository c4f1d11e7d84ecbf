#pragma once

#include "bxVolumeData.h"

/// Where another volume or image lies in a volume, by the world coordinates of both.
class BRIXLIB_EXPORT bxVolumePlace
{
public:
    /// Voxel on voxel.
    bxVolumePlace() = default;
    /// From the volume's voxels to those of the other one.
    explicit bxVolumePlace(const SMLMatrix4f& toOther) : _toOther(toOther), _isAligned(false) {}
    bxVolumePlace(const bxVolumeData& volume, const bxVolumeData& other);

    /// The other volume also has the same layout, and so a node in the place of each node.
    bool isAligned() const { return _isAligned; }
    /// The volume's voxels that the other one, of that size, has any part in.
    bxIntBox getRegionIn(const bxVolumeData& volume, const bxInt3& otherSize) const;

    /// Fills an image, which has the other volume's format, with what that has in the place of the volume's voxels
    /// from start on, 2^level of them at a time. The other one's voxels are interpolated, or else the nearest is taken;
    /// outside all is 0. False when they can't be had.
    bool
    read(bxVolumeData& other, int t, int u, const bxInt3& start, int level, bool interpolates, bxImage& image) const;

private:
    SMLMatrix4f _toOther;
    bool _isAligned = true;
};
