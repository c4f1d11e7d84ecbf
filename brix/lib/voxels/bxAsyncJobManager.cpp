/*
 * Runs a job on the calling thread and on detached workers that sleep on a condition variable
 * between jobs. run posts the job and a number of offers under _mutex, works on it too, then
 * withdraws the offers nobody took and waits for the workers that accepted one. Both sides go
 * through participate, which drains the range and keeps the first exception for run to rethrow.
 */
#include "bxAsyncJobManager.h"

#include "bxSystemInfo.h"

#include <cstdlib>
#include <thread>

namespace {

constexpr int maxNumParticipants = 4;
constexpr float minNumVoxelsToShare = 50000;

thread_local bool isInsideJob = false;

void executeWholeRange(bxAsyncJobExecutor& executor, const bxAsyncJob& job)
{
    while (!job.range->isDone()) {
        executor.execute(job);
    }
}

} // namespace

/// What a worker thread runs.
struct bxAsyncJobManagerFunc
{
    void operator()() const { manager->work(); }

    bxAsyncJobManager* manager;
};

bxAsyncJobManager* bxAsyncJobManager::instance()
{
    // Not deleted, because the detached workers go on using it until the process ends.
    static bxAsyncJobManager* const manager = new bxAsyncJobManager;
    return manager;
}

bxAsyncJobManager::bxAsyncJobManager()
{
    if (!std::getenv("BRIX_SINGLE_THREADED")) {
        _numPhysicalProcessors = bxSystemInfo::instance().getNumPhysicalProcessors();
        _numVirtualProcessors = bxSystemInfo::instance().getNumVirtualProcessors();
    }
}

bool bxAsyncJobManager::run(bxAsyncJobExecutor& executor, const bxAsyncJob& job, int processorMode)
{
    // A nested job must not reach _callerMutex: the outer job holds it until it ends.
    const int numHelpers = isInsideJob ? 0 : getNumParticipants(processorMode) - 1;
    if (numHelpers == 0) {
        executeWholeRange(executor, job);
        return true;
    }

    const std::lock_guard turn(_callerMutex);
    startWorkers(numHelpers);
    std::unique_lock lock(_mutex);
    _executor = &executor;
    _job = &job;
    _numOffers = numHelpers;
    lock.unlock();
    _workOffered.notify_all();

    participate();

    lock.lock();
    // A worker that wakes after this finds no offer and sleeps on, so none touches the executor or
    // the job once run has returned.
    _numOffers = 0;
    _workersDone.wait(lock, [this] { return _numWorking == 0; });
    if (_exception) {
        std::rethrow_exception(std::exchange(_exception, nullptr));
    }
    return true;
}

void bxAsyncJobManager::runVoxelLoop(bxAsyncJobExecutor& executor, const bxAsyncJob& job)
{
    const bxFloat3 extent(job.range->getBox().getExtent());
    run(executor, job, extent.x * extent.y * extent.z < minNumVoxelsToShare ? OneProcessor : PhysicalProcessors);
}

int bxAsyncJobManager::getNumParticipants(int processorMode) const
{
    const int count = processorMode == PhysicalProcessors  ? _numPhysicalProcessors
                      : processorMode == VirtualProcessors ? _numVirtualProcessors
                                                           : 1;
    return std::clamp(count, 1, maxNumParticipants);
}

void bxAsyncJobManager::startWorkers(int count)
{
    for (; _numWorkers < count; ++_numWorkers) {
        std::thread(bxAsyncJobManagerFunc{this}).detach();
    }
}

void bxAsyncJobManager::participate()
{
    isInsideJob = true;
    try {
        executeWholeRange(*_executor, *_job);
    } catch (...) {
        // With the range emptied, the other participants get no further slab and come to an end.
        _job->range->cancel();
        const std::lock_guard lock(_mutex);
        if (!_exception) {
            _exception = std::current_exception();
        }
    }
    isInsideJob = false;
}

void bxAsyncJobManager::work()
{
    std::unique_lock lock(_mutex);
    for (;;) {
        _workOffered.wait(lock, [this] { return _numOffers > 0; });
        // Both counts change under one lock, so run can't miss a worker that has just accepted.
        --_numOffers;
        ++_numWorking;
        lock.unlock();
        participate();
        lock.lock();
        if (--_numWorking == 0) {
            _workersDone.notify_one();
        }
    }
}
