/*
 * Finds the smallest and largest value in a box of voxels and marks which of 256 bins occur there.
 * bxComputeValueSet clips the box and picks the voxel type, and findValueSet passes over the
 * voxels up to twice. The first pass finds the extremes; the second needs them, as they limit the
 * bins it has to look for.
 */
#include "bxValueSet.h"

#include "bxBits.h"
#include "bxVoxelLoop.h"
#include "TBox3D.h"

namespace {

/// Calls action(voxels, count) for the box's part of one slice, in as few runs as there can be.
template <class Voxel, class Action>
[[gnu::always_inline]] inline void forEachRun(const bxImage& image, const bxIntBox& box, int z, Action action)
{
    const bxInt3 extent = box.getExtent();
    // Rows of the full width follow one another in memory, so the box's part of the slice is then
    // a single run.
    const int rowsPerRun = extent.x == image.getWidth() ? extent.y : 1;
    for (int y = box.min.y; y < box.max.y; y += rowsPerRun) {
        action(image.getRow<Voxel>(y, z) + box.min.x, size_t(extent.x) * rowsPerRun);
    }
}

template <class Voxel>
KX_FAST_LOOP void widenToValues(const Voxel* voxels, size_t count, uint16_t& minValue, uint16_t& maxValue)
{
    // Local copies, because the references could point into voxels of the same type, which would
    // hinder vectorising.
    uint16_t smallest = minValue;
    uint16_t largest = maxValue;
    for (size_t i = 0; i < count; ++i) {
        const uint16_t value = bxGetValue(voxels[i]);
        smallest = std::min(smallest, value);
        largest = std::max(largest, value);
    }
    minValue = smallest;
    maxValue = largest;
}

template <class Voxel>
void findValueSet(const bxImage& image, const bxIntBox& box, bxValueSet& values, uint16_t& minValue, uint16_t& maxValue)
{
    for (int z = box.min.z; z < box.max.z; ++z) {
        forEachRun<Voxel>(image, box, z, [&](const Voxel* voxels, size_t count) {
            widenToValues(voxels, count, minValue, maxValue);
        });
    }

    const bool hasTwoBytes = sizeof(Voxel) == 2;
    // A declared maximum of 4095 has 12 bits, so the shift is 4 and a value of 1000 falls into bin
    // 62.
    const int shift = hasTwoBytes ? std::max(bxCeilLog2(image.getMaxValue()) - 8, 0) : 0;
    const int lastBin = hasTwoBytes ? std::max(bxGetValueMask(image.getMaxValue()) >> shift, 1) : 255;
    const auto getBin = [=](int value) { return std::min(value >> shift, lastBin); };

    // Marking bins is the one loop here that can't be vectorised. It ends once all bins between the extremes are seen.
    bool isSeen[256] = {};
    bool* const end = isSeen + getBin(maxValue);
    bool* firstUnseen = isSeen + getBin(minValue);
    *firstUnseen = *end = true;
    // The search resumes where it stopped, since the bins before that are seen already. When both
    // extremes share a bin, it ends before the first slice.
    for (int z = box.min.z; z < box.max.z && (firstUnseen = std::find(firstUnseen, end, false)) != end; ++z) {
        forEachRun<Voxel>(image, box, z, [&](const Voxel* voxels, size_t count) {
            for (size_t i = 0; i < count; ++i) {
                isSeen[getBin(bxGetValue(voxels[i]))] = true;
            }
        });
    }
    for (int bin = 0; bin < 256; ++bin) {
        if (isSeen[bin]) {
            values.set(bin);
        }
    }
}

} // namespace

void bxComputeValueSet(
    const bxImage& image, const bxInt3& start, const bxInt3& end, bxValueSet& values, uint16_t* minValue,
    uint16_t* maxValue)
{
    const bxIntBox box = bxIntBox(start, end).intersection({{}, image.getSize()});
    // If no voxel is read, these are returned as they are, with the smallest above the largest.
    uint16_t smallest = image.getNumBytesPerChannel() == 1 ? 255 : 65535;
    uint16_t largest = 0;
    values.clear();
    if (!box.isEmpty()) {
        bxWithVoxelType(
            image, [&](auto voxel) { findValueSet<decltype(voxel)>(image, box, values, smallest, largest); });
    }
    if (minValue) {
        *minValue = smallest;
    }
    if (maxValue) {
        *maxValue = largest;
    }
}
