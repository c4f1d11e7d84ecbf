#pragma once

#include "bxAsyncJob.h"

#include <condition_variable>
#include <exception>
#include <mutex>

/// The process's pool for voxel loops: one job at a time on up to four threads, of which the caller is one.
/// BRIX_SINGLE_THREADED, with any value, keeps every job on the caller's thread.
///
/// Waking a worker takes as long as a small job. So the caller starts at once, and waits only for those workers
/// that came in time to find work. The pool and its threads last until the process ends.
class BRIXLIB_EXPORT bxAsyncJobManager
{
public:
    enum ProcessorMode { OneProcessor = 0, VirtualProcessors = 1, PhysicalProcessors = 2 };

    static void init() { instance(); }
    static bxAsyncJobManager* instance();

    /// Returns true when the whole range is done. The first exception of any participant ends the job and is thrown
    /// here. Callers take turns; a job that an executor starts runs on that executor's thread alone.
    bool run(bxAsyncJobExecutor& executor, const bxAsyncJob& job, int processorMode = PhysicalProcessors);
    /// For a job whose range counts voxels. A brick of the usual size is done sooner without waking anybody.
    void runVoxelLoop(bxAsyncJobExecutor& executor, const bxAsyncJob& job);

private:
    friend struct bxAsyncJobManagerFunc;

    bxAsyncJobManager();

    int getNumParticipants(int processorMode) const;
    void startWorkers(int count);
    void participate();
    [[noreturn]] void work();

    int _numPhysicalProcessors = 1;
    int _numVirtualProcessors = 1;

    std::mutex _callerMutex; ///< held for a whole job
    int _numWorkers = 0;

    std::mutex _mutex; ///< for all below
    std::condition_variable _workOffered;
    std::condition_variable _workersDone;
    bxAsyncJobExecutor* _executor = nullptr;
    const bxAsyncJob* _job = nullptr;
    int _numOffers = 0;
    int _numWorking = 0;
    std::exception_ptr _exception;
};
