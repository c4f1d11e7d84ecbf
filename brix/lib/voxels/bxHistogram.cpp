/*
 * Counts an image's voxels into bins with one loop that is instantiated for the voxel type.
 */
#include "bxHistogram.h"

#include "bxBits.h"
#include "bxVoxelLoop.h"

namespace {

template <class Voxel> void countVoxels(const Voxel* voxels, size_t count, int shift, uint32_t lastBin, uint32_t* bins)
{
#pragma GCC unroll 4
    for (size_t i = 0; i < count; ++i) {
        uint32_t& bin = bins[std::min(uint32_t(bxGetValue(voxels[i])) >> shift, lastBin)];
        // A full count wraps to 0 and is put back, so it sticks.
        if (__builtin_expect(++bin == 0, false)) {
            bin = UINT32_MAX;
        }
    }
}

} // namespace

void bxHistogram::addImage(const bxImage& image)
{
    const bool hasTwoBytes = image.getLayout() == bxImage::Layout::TwoBytes;
    // A maximum of 4095 takes 12 bits; with 8-bit bins the shift is 4, and 4095 lands in bin 255.
    const int shift = hasTwoBytes ? std::max(bxCeilLog2(image.getMaxValue()) - _bits, 0) : 0;
    bxWithVoxelType(image, [&](auto voxel) {
        countVoxels(image.getRow<decltype(voxel)>(0, 0), image.getNumPixels(), shift, getNumBins() - 1, getBins());
    });
}
