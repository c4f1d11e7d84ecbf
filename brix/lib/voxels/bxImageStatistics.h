#pragma once

#include "bxAsyncJob.h"

#include <mutex>

/// Measures images on the job pool. One object serves one call at a time.
class BRIXLIB_EXPORT bxImageStatistics : public bxAsyncJobExecutor
{
public:
    /// RGBA as one word: no direction and no magnitude.
    static constexpr uint32_t noGradient = 0x00808080;

    /// Turns slopes per voxel into slopes along the same length on all axes, which is the voxels' shortest side. So
    /// those of cubes stay as they are.
    static bxFloat3 getSlopeScale(const bxFloat3& voxelSize);

    /// How much detail halving loses: the squared deviations of the 2 x 2 x 2 blocks from their means, scaled for
    /// each slab of 8 slices. At least 1e-9 unless the box is empty. The last bits depend on the threads.
    float computeError(const bxImage& image, const bxInt3& start, const bxInt3& end);

    /// Writes the destination's voxels from start to end, both included, as far as it reaches. The source has one
    /// voxel more on every side; otherwise nothing is written.
    ///
    /// RGB is 127 * direction + 128, the direction pointing uphill in the world's proportions, and alpha the magnitude
    /// from 1 to 255.
    void computeGradients(
        const bxImage& source, bxImage& destination, const bxInt3& start, const bxInt3& end, const bxFloat3& voxelSize,
        bxGradientComputationMethod method);

    void execute(const bxAsyncJob& job) override;

private:
    std::mutex _errorMutex;
    float _error = 0;
};
