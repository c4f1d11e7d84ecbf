/*
 * Relates the voxels of one volume to those of another, and resamples the other one's data on the
 * first one's grid. The constructor chains both volumes' matrices into one, which read follows
 * forwards and getRegionIn backwards. A read picks a level of the other volume, turns the matrix
 * into a start and three steps, loads just the box of voxels that these reach, and lets resample
 * fetch a value for each voxel of the image. Places are continuous: the centre of voxel i is at i
 * + 0.5.
 */
#include "bxVolumePlace.h"

#include "bxVoxelLoop.h"

#include <cmath>

namespace {

bxFloat3 toTuple(const SMLVec3f& v)
{
    return {v.x, v.y, v.z};
}

SMLVec3f toVector(const bxFloat3& tuple)
{
    return {tuple.x, tuple.y, tuple.z};
}

/// An affine way through voxels: to start it adds a step for each voxel along an axis.
struct Steps
{
    bxFloat3 at(const bxFloat3& voxel) const
    {
        return start + axes[0] * voxel.x + axes[1] * voxel.y + axes[2] * voxel.z;
    }

    bxFloat3 start;
    bxFloat3 axes[3];
};

/// What is read, and from where on it counts as outside. Both are relative to the first of the source's voxels.
struct Source
{
    const bxImage& image;
    bxFloatBox valid;
};

template <class Voxel> Voxel getNearest(const Source& source, const bxFloat3& place)
{
    const bxInt3 last = source.image.getSize() - 1;
    // Voxel i reaches from i to i + 1, so the whole part of a place names it. The limits keep a
    // place that rounding has put just beyond the loaded box from reading outside the image.
    const bxInt3 at = bxInt3::minimum(bxInt3::maximum(bxInt3(place), {}), last);
    return source.image.getRow<Voxel>(at.y, at.z)[at.x];
}

template <class Voxel> Voxel interpolate(const Source& source, const bxFloat3& place)
{
    const Voxel* rows[4];
    int columns[2];
    float weights[3];
    const bxInt3 last = source.image.getSize() - 1;
    int lower[3], upper[3];
    for (int axis = 0; axis < 3; ++axis) {
        // In steps of 1/256, so that voxels which lie on each other stay as they are whatever the matrices' rounding.
        const int fixed = int(std::floor(place[axis] * 256 - 127.5f));
        // A place of 2.75 gives 576: the whole part 2 is the lower voxel, and the remaining 64 is
        // the weight 0.25 of the upper one. At the image's border both are limited to the same
        // voxel, so its value goes on to the edge.
        weights[axis] = float(fixed & 255) / 256;
        lower[axis] = std::clamp(fixed >> 8, 0, last[axis]);
        upper[axis] = std::clamp((fixed >> 8) + 1, 0, last[axis]);
    }
    columns[0] = lower[0];
    columns[1] = upper[0];
    for (int i = 0; i < 4; ++i) {
        rows[i] = source.image.getRow<Voxel>(i & 1 ? upper[1] : lower[1], i & 2 ? upper[2] : lower[2]);
    }
    const auto mix = [&](auto select) {
        float alongX[4];
        for (int i = 0; i < 4; ++i) {
            const float first = float(select(rows[i][columns[0]]));
            alongX[i] = first + (float(select(rows[i][columns[1]])) - first) * weights[0];
        }
        const float front = alongX[0] + (alongX[1] - alongX[0]) * weights[1];
        const float back = alongX[2] + (alongX[3] - alongX[2]) * weights[1];
        return uint32_t(front + (back - front) * weights[2] + 0.5f);
    };
    if constexpr (bxIsRGBA<Voxel>) {
        // Channels are blended one by one, since a blend of the packed numbers would carry from
        // one channel into the next.
        const auto channel = [&](int index) { return mix([=](Voxel rgba) { return bxGetChannel(rgba, index); }); };
        return bxPackRGBA(channel(0), channel(1), channel(2), channel(3));
    } else {
        return Voxel(mix([](Voxel value) { return value; }));
    }
}

template <class Voxel, class Fetch> void resample(const Source& source, const Steps& steps, bxImage& image, Fetch fetch)
{
    for (int z = 0; z < image.getDepth(); ++z) {
        for (int y = 0; y < image.getHeight(); ++y) {
            Voxel* const row = image.getRow<Voxel>(y, z);
            for (int x = 0; x < image.getWidth(); ++x) {
                const bxFloat3 place = steps.at({float(x), float(y), float(z)});
                const bool isInside =
                    (place - source.valid.min).smallest() >= 0 && (source.valid.max - place).smallest() > 0;
                row[x] = isInside ? fetch(place) : Voxel(0);
            }
        }
    }
}

} // namespace

bxVolumePlace::bxVolumePlace(const bxVolumeData& volume, const bxVolumeData& other)
{
    // The inverse leads from the volume's voxels to the world, the other matrix from there into
    // the other's voxels.
    _toOther.Invert(volume.getMatrix());
    _toOther.Multiply(other.getMatrix(), _toOther);
    _isAligned = volume.hasSameLayout(&other);
    // The distance between two affine ways is greatest at a corner, so eight corners within a
    // tenth of a voxel vouch for the whole region.
    for (int corner = 0; corner < 8; ++corner) {
        const SMLVec3f place = toVector(bxFloatBox(volume.getValidRegion()).getCorner(corner));
        SMLVec3f otherPlace;
        _toOther.TransformPoint(place, otherPlace);
        // Both matrices are rounded, and went through files and tags.
        _isAligned &= (otherPlace - place).Length() < 0.1f;
    }
}

bxIntBox bxVolumePlace::getRegionIn(const bxVolumeData& volume, const bxInt3& otherSize) const
{
    SMLMatrix4f toVolume;
    if (!toVolume.Invert(_toOther)) {
        // Without an inverse the region can't be narrowed down, so all valid voxels count.
        return volume.getValidRegion();
    }
    // Filtering carries the border half a voxel further.
    const bxFloatBox filtered(bxFloat3(-0.5f), bxFloat3(otherSize) + 0.5f);
    bxIntBox region(volume.getSize(), bxInt3());
    for (int corner = 0; corner < 8; ++corner) {
        SMLVec3f place;
        toVolume.TransformPoint(toVector(filtered.getCorner(corner)), place);
        for (int axis = 0; axis < 3; ++axis) {
            const int voxel = int(std::clamp(place[axis], 0.f, float(volume.getSize()[axis])));
            region.min[axis] = std::min(region.min[axis], voxel);
            region.max[axis] = std::max(region.max[axis], voxel + 1);
        }
    }
    return region;
}

bool bxVolumePlace::read(
    bxVolumeData& other, int t, int u, const bxInt3& start, int level, bool interpolates, bxImage& image) const
{
    // The coarsest level of the other volume whose voxels are no longer than the image's on any side.
    const float width = float(1 << level);
    float shortest = INFINITY;
    for (int axis = 0; axis < 3; ++axis) {
        SMLVec3f along;
        along[axis] = width;
        shortest = std::min(shortest, _toOther.TransformDirection(along).Length());
    }
    // A shortest step of 3 voxels gives level 1, whose voxels are 2 long. The factor keeps a step
    // of 1.9995, which is 2 but for rounding, from falling to level 0.
    const int otherLevel = std::clamp(std::ilogb(shortest * 1.001f), 0, other.getMaxDepth());
    const float scale = std::ldexp(1.f, -otherLevel);

    Steps steps;
    SMLVec3f first;
    // The centre of the image's first voxel. With equal volumes, start 4 at level 1 gives 5, which
    // the scale 0.5 turns into 2.5, the centre of voxel 2 at that level.
    _toOther.TransformPoint(toVector(bxFloat3(start) + width / 2), first);
    steps.start = toTuple(first) * scale;
    for (int axis = 0; axis < 3; ++axis) {
        SMLVec3f along;
        along[axis] = width;
        steps.axes[axis] = toTuple(_toOther.TransformDirection(along)) * scale;
    }

    bxFloatBox reached(steps.start, steps.start);
    const bxFloatBox corners({}, bxFloat3(image.getSize() - 1));
    for (int corner = 0; corner < 8; ++corner) {
        const bxFloat3 place = steps.at(corners.getCorner(corner));
        reached = {bxFloat3::minimum(reached.min, place), bxFloat3::maximum(reached.max, place)};
    }
    const bxInt3 otherSize = ((other.getSize() - 1) >> otherLevel) + 1;
    bxIntBox needed;
    for (int axis = 0; axis < 3; ++axis) {
        // Also for a matrix that is not finite.
        const auto limited = [&](float place) { return int(std::fmin(std::fmax(place, -1), float(otherSize[axis]))); };
        // Interpolation takes the voxels whose centres enclose a place: places from 2.3 to 4.4
        // need voxels 1 to 4, so the box runs from 1 to 5. The lower limit of -1 leaves the box
        // empty when all places lie before the first voxel.
        needed.min[axis] = std::max(limited(std::floor(reached.min[axis] - 0.5f)), 0);
        needed.max[axis] = std::min(limited(std::floor(reached.max[axis] + 0.5f)) + 1, otherSize[axis]);
    }
    if (needed.isEmpty()) {
        image.fillImage(0);
        return true;
    }

    const bxImagePointer source = other.createImage(needed.getExtent());
    // The box goes back to voxels of full resolution, while the level is passed as a depth from
    // the root.
    const bxIntBox box(needed.min * (1 << otherLevel), needed.max * (1 << otherLevel));
    if (!source || !other.readSubImage(other.getMaxDepth() - otherLevel, box, *source, t, u)) {
        return false;
    }
    steps.start = steps.start - bxFloat3(needed.min);
    // This size is not rounded up: 9 voxels are 4.5 at level 1, though 5 are stored there, and the
    // last half counts as outside.
    const bxFloatBox valid(bxFloat3() - bxFloat3(needed.min), bxFloat3(other.getSize()) * scale - bxFloat3(needed.min));
    return bxWithVoxelType(image, [&](auto voxel) {
        using Voxel = decltype(voxel);
        const Source from{*source, valid};
        if (interpolates) {
            resample<Voxel>(from, steps, image, [&](const bxFloat3& place) { return interpolate<Voxel>(from, place); });
        } else {
            resample<Voxel>(from, steps, image, [&](const bxFloat3& place) { return getNearest<Voxel>(from, place); });
        }
    });
}
