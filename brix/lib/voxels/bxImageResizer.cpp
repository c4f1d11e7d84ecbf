/*
 * Makes an image of half the extents by turning each block of eight voxels into one, their mean or
 * the one at a given rank. resize allocates the result and describes the work in a job; execute
 * then takes slabs from the job's range until none are left. In each row the whole blocks go
 * through a fast row function, and the blocks at an odd end go one by one through a slower path
 * that reads only voxels inside the image.
 */
#include "bxImageResizer.h"

#include "bxAsyncJobManager.h"
#include "bxVoxelLoop.h"

#include <array>

namespace {

template <class Voxel> using HalveRow = void (*)(bxBlockRow<Voxel> blocks, int count, Voxel* result);

template <class Voxel> KX_FAST_LOOP void averageBlocks(bxBlockRow<Voxel> blocks, int count, Voxel* __restrict result)
{
    for (int x = 0; x < count; ++x) {
        if constexpr (bxIsRGBA<Voxel>) {
            // Every second channel, so that each has 16 bits for its sum.
            const auto average = [&](int shift) {
                const uint32_t sums = blocks.sum(x, [=](uint32_t rgba) { return rgba >> shift & 0x00ff00ff; });
                // Two sums share the word, each at most 8 * 255 = 2040. Adding 4 to each rounds
                // halves up, so 12 becomes 2, and the mask drops the bits that the shift moves
                // from the upper sum into the lower.
                return ((sums + 0x00040004) >> 3 & 0x00ff00ff) << shift;
            };
            result[x] = average(0) | average(8);
        } else {
            // Here the fraction is dropped: a sum of 15 gives 1.
            result[x] = Voxel(blocks.sum(x, [](Voxel value) { return uint32_t(value); }) >> 3);
        }
    }
}

/// A sorting network, which has no branches. With the rank a constant the compiler drops the steps that it doesn't
/// need.
template <class Voxel, int rank>
KX_FAST_LOOP void rankBlocks(bxBlockRow<Voxel> blocks, int count, Voxel* __restrict result)
{
    static constexpr int exchanges[19][2] = {{0, 2}, {1, 3}, {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6},
                                             {3, 7}, {0, 1}, {2, 3}, {4, 5}, {6, 7}, {2, 4}, {3, 5},
                                             {1, 4}, {3, 6}, {1, 2}, {3, 4}, {5, 6}};
    for (int x = 0; x < count; ++x) {
        Voxel values[8];
#pragma GCC unroll 8
        for (int corner = 0; corner < 8; ++corner) {
            values[corner] = blocks.get(x, corner);
        }
#pragma GCC unroll 19
        // Each exchange leaves the smaller value at the lower index, and after all 19 the values
        // ascend.
        for (int step = 0; step < 19; ++step) {
            const Voxel a = values[exchanges[step][0]];
            const Voxel b = values[exchanges[step][1]];
            values[exchanges[step][0]] = a < b ? a : b;
            values[exchanges[step][1]] = a > b ? a : b;
        }
        result[x] = values[rank];
    }
}

template <class Voxel> HalveRow<Voxel> chooseRowFunction(const bxAsyncJob& job)
{
    if constexpr (!bxIsRGBA<Voxel>) {
        static const HalveRow<Voxel> byRank[] = {rankBlocks<Voxel, 0>, rankBlocks<Voxel, 1>, rankBlocks<Voxel, 2>,
                                                 rankBlocks<Voxel, 3>, rankBlocks<Voxel, 4>, rankBlocks<Voxel, 5>,
                                                 rankBlocks<Voxel, 6>, rankBlocks<Voxel, 7>};
        if (job.halvingMethod == bxImageResizer::Rank) {
            return byRank[std::clamp(job.rank, 0, 7)];
        }
    }
    return averageBlocks<Voxel>;
}

template <class Voxel> Voxel halveBorderBlock(const bxAsyncJob& job, const bxBlockRow<Voxel>& blocks, int x)
{
    const bxInt3 size = job.source->getSize();
    // One bit for each odd axis, to match the bits of a corner. For 5 x 4 x 4 this is 1, so
    // corners 0, 2, 4 and 6 are read; the others would lie outside the image.
    const int oddAxes = (size.x & 1) | (size.y & 1) << 1 | (size.z & 1) << 2;
    std::array<Voxel, 8> values;
    // Unused places hold the largest value, so sorting can't put them before a smaller real one.
    values.fill(Voxel(-1));
    int count = 0;
    for (int corner = 0; corner < 8; ++corner) {
        if (!(corner & oddAxes)) {
            values[count++] = blocks.get(x, corner);
        }
    }

    if (!bxIsRGBA<Voxel> && job.halvingMethod == bxImageResizer::Rank) {
        std::sort(values.begin(), values.end());
        // With four voxels, rank 7 gives values[3], the largest of them.
        return values[std::clamp(job.rank, 0, count - 1)];
    }
    const auto average = [&](int shift, uint32_t mask) {
        uint32_t sum = 0;
        for (int i = 0; i < count; ++i) {
            sum += uint32_t(values[i]) >> shift & mask;
        }
        return (sum + count / 2) / count << shift;
    };
    return Voxel(
        bxIsRGBA<Voxel> ? average(0, 0xff) | average(8, 0xff) | average(16, 0xff) | average(24, 0xff)
                        : average(0, 0xffff));
}

template <class Voxel> void halveSlab(const bxAsyncJob& job, const bxIntBox& slab)
{
    const HalveRow<Voxel> halveRow = chooseRowFunction<Voxel>(job);
    const bxInt3 numWhole = job.source->getSize() / 2;
    for (int z = slab.min.z; z < slab.max.z; ++z) {
        for (int y = slab.min.y; y < slab.max.y; ++y) {
            const bxBlockRow<Voxel> blocks(*job.source, y, z);
            Voxel* const result = job.destination->getRow<Voxel>(y, z);
            // A width of 5 has two whole blocks, so x = 2 is left to the border path, and rows
            // past the whole blocks in y or z go there entirely. Rows are written from x = 0, so a
            // slab has to span the full width.
            const int numInner = y < numWhole.y && z < numWhole.z ? numWhole.x : 0;
            halveRow(blocks, numInner, result);
            for (int x = numInner; x < slab.max.x; ++x) {
                result[x] = halveBorderBlock(job, blocks, x);
            }
        }
    }
}

} // namespace

bxImagePointer bxImageResizer::resize(const bxImage& source, int method, int rank)
{
    const bxInt3 size = (source.getSize() + 1) / 2;
    const bxImagePointer result = source.clone(size.x, size.y, size.z);
    if (!result) {
        return {};
    }
    bxAsyncJobRange range(size, 4);
    bxAsyncJob job{bxAsyncJob::Halving, &range, &source, result.get(), method, rank};
    // The job only points to the range and the images, so these have to stay alive until the loop
    // is over.
    bxAsyncJobManager::instance()->runVoxelLoop(*this, job);
    return result;
}

void bxImageResizer::execute(const bxAsyncJob& job)
{
    for (bxIntBox slab; job.range->next(slab);) {
        if (job.kind == bxAsyncJob::Halving) {
            bxWithVoxelType(*job.source, [&](auto voxel) { halveSlab<decltype(voxel)>(job, slab); });
        }
    }
}
