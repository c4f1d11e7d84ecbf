#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace kx {

/// Threads that help the kernel's thread. They start when first needed and end with the process.
class Workers
{
public:
    using Work = std::function<void(size_t item, int thread)>;

    static Workers& get();

    /// Calls work for items 0 to count - 1 on up to that many threads, this one among them, and returns when all are
    /// done. Nobody waits for a thread that wakes up too late to help. What a call throws is thrown here.
    void run(int threads, size_t count, const Work& work);

private:
    /// What the threads share while they are at it.
    struct Round
    {
        const Work& work;
        const size_t count;
        const int threads;
        std::atomic<size_t> next{0};
        std::exception_ptr error;
    };

    void help(int thread);
    void takeItems(Round& round, int thread);

    std::mutex _mutex;
    std::condition_variable _start, _end;
    std::vector<std::thread> _threads;
    Round* _round = nullptr;
    unsigned _numRounds = 0;
    int _numHelpers = 0;
};

} // namespace kx
