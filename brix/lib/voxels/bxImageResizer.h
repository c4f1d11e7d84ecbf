#pragma once

#include "bxAsyncJob.h"

/// Halves an image: each voxel of the result stands for a block of 2 x 2 x 2.
class BRIXLIB_EXPORT bxImageResizer : public bxAsyncJobExecutor
{
public:
    enum Method { Average = 0, Rank = 1 };

    /// Rank 0 takes the smallest value of a block and 7 the largest. RGBA is always averaged, and unknown layouts stay
    /// unwritten. Odd extents round up: the blocks of that last layer are one voxel thick along every odd axis.
    /// Null when there is no memory.
    bxImagePointer resize(const bxImage& source, int method, int rank);

    void execute(const bxAsyncJob& job) override;
};
