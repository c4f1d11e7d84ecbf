#pragma once

#include "bxImage.h"
#include "kxFastLoop.h"

/// Calls action with a 0 of the type that holds one voxel: uint8_t, uint16_t, or uint32_t for RGBA.
/// False, without a call, for other layouts.
template <class Action> bool bxWithVoxelType(const bxImage& image, Action action)
{
    switch (image.getLayout()) {
    case bxImage::Layout::OneByte:
        action(uint8_t());
        return true;
    case bxImage::Layout::TwoBytes:
        action(uint16_t());
        return true;
    case bxImage::Layout::RGBA:
        action(uint32_t());
        return true;
    default:
        return false;
    }
}

template <class Voxel> constexpr bool bxIsRGBA = sizeof(Voxel) == 4;

/// Channel 0 is red and 3 alpha.
constexpr uint32_t bxGetChannel(uint32_t rgba, int channel)
{
    return rgba >> 8 * channel & 0xff;
}

constexpr uint32_t bxPackRGBA(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha)
{
    return red | green << 8 | blue << 16 | alpha << 24;
}

/// What a voxel is counted and classified by: itself, or the alpha of RGBA.
template <class Voxel> constexpr uint16_t bxGetValue(Voxel voxel)
{
    return uint16_t(bxIsRGBA<Voxel> ? bxGetChannel(voxel, 3) : voxel);
}

/// To the nearest of 0 to largest, halves upwards. Not a number gives 0.
inline uint32_t bxRoundInto(float value, float largest)
{
    const float clamped = std::min(std::max(0.0f, value), largest);
    const int whole = int(clamped);
    return uint32_t(whole + (clamped - float(whole) >= 0.5f));
}

/// The eight voxels that become one when an image is halved.
template <class Voxel> class bxBlockRow
{
public:
    /// The blocks of this row and slice of the halved image.
    bxBlockRow(const bxImage& image, int y, int z)
        : _first(image.getRow<Voxel>(2 * y, 2 * z)), _rowStride(image.getDataStride().y),
          _sliceStride(image.getDataStride().z)
    {
    }

    /// Bits 0, 1 and 2 of the corner choose the upper voxel in x, y and z.
    Voxel get(int64_t block, int corner) const
    {
        return _first[2 * block + (corner & 1) + (corner >> 1 & 1) * _rowStride + (corner >> 2) * _sliceStride];
    }

    /// Over the block, of what select makes of each voxel. Written out, so that a loop over the blocks vectorises.
    template <class Select> [[gnu::always_inline]] auto sum(int64_t block, Select select) const
    {
        return select(get(block, 0)) + select(get(block, 1)) + select(get(block, 2)) + select(get(block, 3)) +
               select(get(block, 4)) + select(get(block, 5)) + select(get(block, 6)) + select(get(block, 7));
    }

private:
    const Voxel* _first;
    int64_t _rowStride;
    int64_t _sliceStride;
};
