#pragma once

#include "kxUtilsExport.h"

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace kx {

/// Threads that help the one that has much to do: the kernel's, or whoever else spreads work over the cores. They start
/// when first needed and end with the process.
class KXUTILS_EXPORT Workers
{
public:
    using Work = std::function<void(size_t item, int thread)>;

    static Workers& get();

    /// The processors that this process may use.
    static int numCores();

    /// Calls work for items 0 to count - 1 on up to that many threads, this one among them, and returns when all are
    /// done. Nobody waits for a thread that wakes up too late to help. What a call throws is thrown here.
    ///
    /// A thread gets the same part of the items in every call, as far as it keeps up: the page that it has made for one
    /// module is still in its processor's cache when the next module reads it.
    void run(int threads, size_t count, const Work& work);

private:
    /// The items that one thread begins with. Others take from them when they have no more.
    struct alignas(64) Share
    {
        std::atomic<size_t> next{0};
        size_t end = 0;
    };

    /// What the threads share while they are at it.
    struct Round
    {
        const Work& work;
        std::vector<Share> shares;
        std::exception_ptr error;
    };

    /// Where threads wait. Sleeping and waking take as long as several pages do, so they stay awake for a moment.
    class Gate
    {
    public:
        template <class Condition> void waitUntil(Condition condition);
        void wakeAll();

    private:
        std::mutex _mutex;
        std::condition_variable _woken;
        std::atomic<int> _numSleepers{0};
    };

    void startThreads(int count);
    void help(int thread);
    void takeItems(Round& round, int thread);

    Gate _start, _end;
    std::vector<std::thread> _threads;
    std::atomic<bool> _isBusy{false};
    std::atomic<Round*> _round{nullptr};
    std::atomic<unsigned> _numRounds{0};
    std::atomic<int> _numHelpers{0};
    std::mutex _errorMutex;
};

} // namespace kx
