/*
 * Deals out a job's slices through one atomic counter, so that threads share a range without a
 * lock.
 */
#include "bxAsyncJob.h"

#include <tuple>

bool bxAsyncJobRange::next(bxIntBox& slab)
{
    // Slices 0 to 10 with thickness 4 go out as 0-4, 4-8 and 8-10.
    const int64_t z = _nextZ.fetch_add(_thickness);
    if (z >= _box.max.z) {
        return false;
    }
    slab = _box;
    slab.min.z = int(z);
    slab.max.z = int(std::min<int64_t>(z + _thickness, _box.max.z));
    return true;
}

bool bxAsyncJobRange::next(int& startX, int& startY, int& startZ, int& endX, int& endY, int& endZ)
{
    bxIntBox slab;
    if (!next(slab)) {
        return false;
    }
    std::tie(startX, startY, startZ) = std::tuple(slab.min.x, slab.min.y, slab.min.z);
    std::tie(endX, endY, endZ) = std::tuple(slab.max.x, slab.max.y, slab.max.z);
    return true;
}
