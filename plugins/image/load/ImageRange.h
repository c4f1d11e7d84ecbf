#pragma once

#include <algorithm>
#include <cstddef>

namespace kx {

/// The lowest and the highest of some voxels; the other way round when there are none.
struct ImageRange
{
    /// Of those voxels that are finite numbers.
    static ImageRange of(const void* voxels, size_t count, int voxelType);
    static ImageRange ofNone(int voxelType);

    void widenTo(const ImageRange& other)
    {
        lowest = std::min(lowest, other.lowest);
        highest = std::max(highest, other.highest);
    }

    double lowest;
    double highest;
};

} // namespace kx
