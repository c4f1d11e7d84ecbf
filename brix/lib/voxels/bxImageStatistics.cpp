/*
 * Measures how far the voxels of 2 x 2 x 2 blocks stray from their means, and computes packed
 * gradients. Both public calls clip the box, describe it in a job and run that; execute then takes
 * slabs until the range is used up and picks the loop by job kind and voxel type. Gradients go
 * straight to their own places in the destination, while errors are gathered in a local sum that
 * is added to the shared total under the mutex.
 */
#include "bxImageStatistics.h"

#include "bxAsyncJobManager.h"
#include "bxVoxelLoop.h"

#include <cmath>

namespace {

// The error measure

template <class Voxel, class Select>
[[gnu::always_inline]] inline uint64_t getBlockError(const bxBlockRow<Voxel>& blocks, int x, Select select)
{
    const uint32_t mean = blocks.sum(x, select) >> 3;
    return blocks.sum(x, [&](Voxel voxel) {
        // The square fits 32 bits, and is the same for a difference that has wrapped.
        const uint32_t difference = mean - select(voxel);
        // Eight squares of two-byte differences can pass 32 bits, while those of one-byte channels
        // stay below 8 * 255 * 255 = 520200.
        return std::conditional_t < sizeof(Voxel) == 2, uint64_t, uint32_t > (difference * difference);
    });
}

template <class Voxel> KX_FAST_LOOP uint64_t sumBlockErrors(const bxImage& image, const bxIntBox blockBox)
{
    uint64_t sum = 0;
    for (int z = blockBox.min.z; z < blockBox.max.z; ++z) {
        for (int y = blockBox.min.y; y < blockBox.max.y; ++y) {
            const bxBlockRow<Voxel> blocks(image, y, z);
            for (int x = blockBox.min.x; x < blockBox.max.x; ++x) {
                if constexpr (bxIsRGBA<Voxel>) {
                    // Alpha takes no part in the error.
                    sum += getBlockError(blocks, x, [](Voxel rgba) { return bxGetChannel(rgba, 0); }) +
                           getBlockError(blocks, x, [](Voxel rgba) { return bxGetChannel(rgba, 1); }) +
                           getBlockError(blocks, x, [](Voxel rgba) { return bxGetChannel(rgba, 2); });
                } else {
                    sum += getBlockError(blocks, x, [](Voxel value) { return uint32_t(value); });
                }
            }
        }
    }
    return sum;
}

template <class Voxel> float getSlabError(const bxImage& image, const bxIntBox& slab)
{
    // An empty slab would give 0 / 0, which is not a number and would spoil the whole sum.
    if (slab.isEmpty()) {
        return 0;
    }
    const double scale = bxIsRGBA<Voxel> ? 3 * 8 * 256 : sizeof(Voxel) == 2 ? 65536 : 256;
    const bxInt3 extent = slab.getExtent();
    // The box is halved to count in blocks, but the divisor counts voxels. A one-byte block of
    // four 0s and four 2s has the mean 1 and squares of 8 in total, so alone in its slab it gives
    // 8 / (256 * 8), about 0.0039.
    return float(double(sumBlockErrors<Voxel>(image, slab >> 1)) / (scale * extent.x * extent.y * extent.z));
}

// Gradients

/// What is the same for all voxels of a job.
struct GradientScales
{
    float magnitude;
    bxFloat3 slopes;
};

/// The voxel that center points to has neighbours at all of these strides.
template <class Voxel, bxGradientComputationMethod method>
[[gnu::always_inline]] inline float getSlope(const Voxel* center, int64_t along, int64_t across, int64_t up)
{
    const auto at = [center](int64_t offset) __attribute__((always_inline)) {
        const Voxel voxel = center[offset];
        return int(bxIsRGBA<Voxel> ? bxGetChannel(voxel, 0) + bxGetChannel(voxel, 1) + bxGetChannel(voxel, 2) : voxel);
    };
    const auto rise = [&](int64_t offset)
                          __attribute__((always_inline)) { return at(offset + along) - at(offset - along); };
    if (method == GradientMethodForwardDifferences) {
        return float(at(along) - at(0));
    }
    if (method == GradientMethodCentralDifferences) {
        return float(rise(0));
    }
    // The weights add up to 6 + 4 * 3 + 4 * 1 = 22 and each rise spans two voxels, so a steady
    // slope of 1 per voxel gives 44, the divisor in computeGradientSlab.
    const int sum = 6 * rise(0) + 3 * (rise(across) + rise(-across) + rise(up) + rise(-up)) + rise(across + up) +
                    rise(across - up) + rise(-across + up) + rise(-across - up);
    return bxIsRGBA<Voxel> ? float(sum) / 3 : float(sum);
}

template <class Voxel>
[[gnu::always_inline]] inline uint32_t encodeGradient(const bxFloat3& slopesPerVoxel, const GradientScales& scales)
{
    const bxFloat3 slopes = slopesPerVoxel * scales.slopes;
    const float magnitude = (std::abs(slopes.x) + std::abs(slopes.y) + std::abs(slopes.z)) * scales.magnitude;
    // A float of this size has no fraction, so adding it rounds a half to the even neighbour.
    constexpr float noFraction = 1 << 23;
    const float scaled = sizeof(Voxel) == 2 ? 255 * magnitude + noFraction - noFraction : 255 * magnitude;
    // At least 1, so that a weak gradient still differs from none, which has alpha 0.
    const uint32_t alpha = std::max(bxRoundInto(scaled, 255), 1u);

    const float length = std::sqrt(slopes.x * slopes.x + slopes.y * slopes.y + slopes.z * slopes.z);
    // Slopes of 3, 4 and 0 have the length 5 and become 204, 229 and 128, as the fraction is cut
    // off.
    const auto encode = [length](float component) { return uint32_t(int(127 * (component / length) + 128)); };
    const bool hasDirection = (length > 1 / noFraction) & (length < INFINITY);
    // A tiny or infinite length gives no usable quotient, so the direction is then set to positive
    // y while alpha still carries the magnitude.
    const uint32_t word = hasDirection ? bxPackRGBA(encode(slopes.x), encode(slopes.y), encode(slopes.z), alpha)
                                       : bxPackRGBA(128, 255, 128, alpha);
    return magnitude == 0 ? bxImageStatistics::noGradient : word;
}

template <class Voxel, bxGradientComputationMethod method>
KX_FAST_LOOP void computeGradientRow(
    const Voxel* source, int64_t row, int64_t slice, int count, GradientScales scales, uint32_t* __restrict result)
{
    for (int x = 0; x < count; ++x) {
        // Each axis passes its own stride first; the other two could be swapped, as getSlope
        // weighs them alike.
        const bxFloat3 slopes(
            getSlope<Voxel, method>(source + x, 1, row, slice), getSlope<Voxel, method>(source + x, row, 1, slice),
            getSlope<Voxel, method>(source + x, slice, 1, row));
        result[x] = encodeGradient<Voxel>(slopes, scales);
    }
}

template <class Voxel> void computeGradientSlab(const bxAsyncJob& job, const bxIntBox& slab)
{
    const bool isForward = job.gradientMethod == GradientMethodForwardDifferences;
    // A method that is neither of the other two counts as Sobel.
    const bool isSobel = !isForward && job.gradientMethod != GradientMethodCentralDifferences;
    const auto computeRow = isSobel     ? computeGradientRow<Voxel, GradientMethodSobel>
                            : isForward ? computeGradientRow<Voxel, GradientMethodForwardDifferences>
                                        : computeGradientRow<Voxel, GradientMethodCentralDifferences>;
    const GradientScales scales{
        1 / (float(std::max(job.source->getMaxValue(), 1)) * (isSobel ? 44 : 3)),
        bxImageStatistics::getSlopeScale(job.voxelSize)};
    const auto stride = job.source->getDataStride();
    for (int z = slab.min.z; z < slab.max.z; ++z) {
        for (int y = slab.min.y; y < slab.max.y; ++y) {
            // The slab is in source coordinates, which are 1 higher than the destination's on each
            // axis.
            computeRow(
                job.source->getRow<Voxel>(y, z) + slab.min.x, stride.y, stride.z, slab.getExtent().x, scales,
                job.destination->getRow<uint32_t>(y - 1, z - 1) + slab.min.x - 1);
        }
    }
}

} // namespace

bxFloat3 bxImageStatistics::getSlopeScale(const bxFloat3& voxelSize)
{
    const float shortest = voxelSize.smallest();
    // A voxel of 1 x 1 x 2 gives 1, 1 and 0.5, since a step along z covers twice the distance. A
    // side that is zero, negative or infinite has no usable ratio, so slopes then stay unscaled.
    return shortest > 0 && voxelSize.largest() < INFINITY ? shortest / voxelSize : bxFloat3(1);
}

float bxImageStatistics::computeError(const bxImage& image, const bxInt3& start, const bxInt3& end)
{
    bxAsyncJobRange range(bxInt3::maximum(start, {}), bxInt3::minimum(end, image.getSize()), 8);
    _error = 0;
    bxAsyncJobManager::instance()->runVoxelLoop(*this, {bxAsyncJob::Error, &range, &image});
    return _error;
}

void bxImageStatistics::computeGradients(
    const bxImage& source, bxImage& destination, const bxInt3& start, const bxInt3& end, const bxFloat3& voxelSize,
    bxGradientComputationMethod method)
{
    if (destination.getLayout() != bxImage::Layout::RGBA || source.getSize() != destination.getSize() + 2) {
        return;
    }
    // Adding 1 turns destination into source coordinates, and the end gets 1 more because the
    // range excludes it. For a destination of 4 and an end of 3 this is 1 to 5 in a source of 6,
    // so the outermost neighbours, 0 and 5, exist.
    bxAsyncJobRange range(bxInt3::maximum(start, {}) + 1, bxInt3::minimum(end, destination.getSize() - 1) + 2, 4);
    bxAsyncJob job{bxAsyncJob::Gradients, &range, &source, &destination};
    job.gradientMethod = method;
    job.voxelSize = voxelSize;
    bxAsyncJobManager::instance()->runVoxelLoop(*this, job);
}

void bxImageStatistics::execute(const bxAsyncJob& job)
{
    float error = 0;
    for (bxIntBox slab; job.range->next(slab);) {
        if (job.kind == bxAsyncJob::Error) {
            // Slab errors are added and not averaged, so the result tends to grow with the number
            // of slabs.
            bxWithVoxelType(
                *job.source, [&](auto voxel) { error += getSlabError<decltype(voxel)>(*job.source, slab); });
        } else if (job.kind == bxAsyncJob::Gradients) {
            bxWithVoxelType(*job.source, [&](auto voxel) { computeGradientSlab<decltype(voxel)>(job, slab); });
        }
    }
    if (job.kind == bxAsyncJob::Error) {
        const std::lock_guard lock(_errorMutex);
        _error += std::max(error, 1e-9f);
    }
}
