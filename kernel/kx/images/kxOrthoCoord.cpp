#include "kxOrthoCoord.h"

#include <cstring>

namespace {

/// Copies a block voxel by voxel, the target's order being x fastest.
template <class Voxel>
void reorder(
    const char* source, char* target, const kx::ImageVector& extent, const kx::ImageVector& sourceStrides, Voxel size)
{
    for (KXint64 outer = 0; outer < extent.c * extent.t * extent.u; ++outer) {
        const KXint64 c = outer % extent.c, t = outer / extent.c % extent.t, u = outer / extent.c / extent.t;
        const KXint64 start = c * sourceStrides.c + t * sourceStrides.t + u * sourceStrides.u;
        for (KXint64 z = 0; z < extent.z; ++z) {
            for (KXint64 y = 0; y < extent.y; ++y) {
                const char* from = source + (start + z * sourceStrides.z + y * sourceStrides.y) * size;
                for (KXint64 x = 0; x < extent.x; ++x, from += sourceStrides.x * size, target += size) {
                    std::memcpy(target, from, size_t(size));
                }
            }
        }
    }
}

} // namespace

void OrthoCoordMap::setImageProperties(const kx::ImageVector& extent, const kx::Tmat4& toWorld)
{
    _extent = extent;
    _toWorld = toWorld;
}

int OrthoCoordMap::sourceAxis(int viewAxis) const
{
    static const int axes[][3] = {{0, 1, 2}, {1, 2, 0}, {0, 2, 1}, {0, 1, 2}, {1, 0, 2}, {2, 0, 1}, {2, 1, 0}};
    return viewAxis < 3 ? axes[_viewDir][viewAxis] : viewAxis;
}

kx::ImageVector OrthoCoordMap::getCoordMap() const
{
    return {sourceAxis(0) + 1, sourceAxis(1) + 1, sourceAxis(2) + 1, 4, 5, 6};
}

kx::Tmat4 OrthoCoordMap::getOutToWorldMatrix() const
{
    kx::Tmat4 toSource;
    for (int view = 0; view < 3; ++view) {
        for (int axis = 0; axis < 3; ++axis) {
            toSource[size_t(axis)][size_t(view)] = sourceAxis(view) == axis;
        }
    }
    return _toWorld * toSource;
}

void OrthoCoordTrafo::setBufferProperties(
    const kx::ImageVector& /*sourcePageExt*/, const kx::ImageVector& /*targetPageExt*/, int voxelSize)
{
    _voxelSize = voxelSize;
}

kx::ImageVector OrthoCoordTrafo::swapDims(const kx::ImageVector& vector, int direction) const
{
    kx::ImageVector result;
    for (int view = 0; view < 6; ++view) {
        (direction == 0 ? result[view] : result[sourceAxis(view)]) = vector[direction == 0 ? sourceAxis(view) : view];
    }
    return result;
}

kx::SubImgBox OrthoCoordTrafo::getSourceBox(const kx::SubImgBox& viewBox) const
{
    return {swapDims(viewBox.first, 1), swapDims(viewBox.last, 1)};
}

void OrthoCoordTrafo::transformImage(const void* source, void* target, const kx::ImageVector& extent) const
{
    const kx::ImageVector viewExtent = swapDims(extent, 0);
    const kx::ImageVector strides = swapDims(extent.strides(), 0);
    const char* const from = static_cast<const char*>(source);
    char* const to = static_cast<char*>(target);
    // With the size known to the compiler, a voxel is one load and one store.
    switch (_voxelSize) {
    case 1:
        return reorder(from, to, viewExtent, strides, std::integral_constant<int, 1>());
    case 2:
        return reorder(from, to, viewExtent, strides, std::integral_constant<int, 2>());
    case 4:
        return reorder(from, to, viewExtent, strides, std::integral_constant<int, 4>());
    default:
        return reorder(from, to, viewExtent, strides, _voxelSize);
    }
}
