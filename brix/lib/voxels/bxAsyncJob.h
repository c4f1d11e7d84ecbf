#pragma once

#include "bxGradientComputationMethod.h"
#include "bxImage.h"
#include "TBox3D.h"

#include <atomic>

/// A box of voxels that the threads of one job take from it in slabs of whole slices.
class BRIXLIB_EXPORT bxAsyncJobRange
{
public:
    bxAsyncJobRange(const bxInt3& start, const bxInt3& end, int thickness)
        : _box(start, end), _thickness(std::max(thickness, 1)), _nextZ(start.z)
    {
    }
    bxAsyncJobRange(const bxInt3& end, int thickness) : bxAsyncJobRange({}, end, thickness) {}
    bxAsyncJobRange(int endX, int endY, int endZ, int thickness) : bxAsyncJobRange({endX, endY, endZ}, thickness) {}
    bxAsyncJobRange(int startX, int startY, int startZ, int endX, int endY, int endZ, int thickness)
        : bxAsyncJobRange({startX, startY, startZ}, {endX, endY, endZ}, thickness)
    {
    }

    /// False when no slab is left.
    bool next(bxIntBox& slab);
    bool next(int& startX, int& startY, int& startZ, int& endX, int& endY, int& endZ);
    const bxIntBox& getBox() const { return _box; }
    bool isDone() const { return _nextZ >= _box.max.z; }
    /// Hands out nothing more.
    void cancel() { _nextZ = _box.max.z; }

private:
    const bxIntBox _box;
    const int _thickness;
    std::atomic<int64_t> _nextZ;
};

/// What all threads of a job are told. The caller owns everything it points to.
struct bxAsyncJob
{
    enum Kind { Other = 0, Halving = 1, Error = 2, Gradients = 4 };

    Kind kind = Other;
    bxAsyncJobRange* range = nullptr;
    const bxImage* source = nullptr;
    bxImage* destination = nullptr; ///< for Halving and Gradients

    int halvingMethod = 0; ///< a bxImageResizer::Method
    int rank = 0;

    bxGradientComputationMethod gradientMethod = GradientMethodSobel;
    bxFloat3 voxelSize{1};
};

class BRIXLIB_EXPORT bxAsyncJobExecutor
{
public:
    virtual ~bxAsyncJobExecutor() = default;

    /// Takes slabs from the job's range until none is left. Called by several threads at once.
    virtual void execute(const bxAsyncJob& job) = 0;
};
