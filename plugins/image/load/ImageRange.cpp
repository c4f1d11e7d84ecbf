#include "ImageRange.h"

#include "kxPageDispatch.h"

#include <cmath>
#include <limits>

namespace kx {

namespace {

template <class Voxel> ImageRange rangeOf(const Voxel* voxels, size_t count)
{
    Voxel lowest = std::numeric_limits<Voxel>::max(), highest = std::numeric_limits<Voxel>::lowest();
    for (size_t i = 0; i < count; ++i) {
        const Voxel voxel = voxels[i];
        if (std::isfinite(voxel)) {
            lowest = std::min(lowest, voxel);
            highest = std::max(highest, voxel);
        }
    }
    return {double(lowest), double(highest)};
}

} // namespace

ImageRange ImageRange::ofNone(int voxelType)
{
    return {KXDataTypeMax(voxelType), KXDataTypeMin(voxelType)};
}

ImageRange ImageRange::of(const void* voxels, size_t count, int voxelType)
{
    ImageRange range = ofNone(voxelType);
    dispatchType(voxelType, __FILE__, "ImageRange::of()", [&](auto voxel) {
        using Voxel = decltype(voxel);
        if constexpr (std::is_arithmetic_v<Voxel>) {
            range.widenTo(rangeOf(static_cast<const Voxel*>(voxels), count));
        }
    });
    return range;
}

} // namespace kx
