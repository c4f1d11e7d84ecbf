#pragma once

#include <condition_variable>
#include <cstddef>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace kx {

/// Threads that wait for work of the kernel's thread. They start when first needed and end with the process.
class Workers
{
public:
    using Work = std::function<void(size_t item, int thread)>;

    static Workers& get();

    /// Calls work for items 0 to count - 1 on that many threads, this one among them, and returns when all are done.
    /// What a call throws is thrown here, after the others have finished.
    void run(int threads, size_t count, const Work& work);

private:
    void wait(int thread);
    void takeItems(int thread);

    std::mutex _mutex;
    std::condition_variable _start, _end;
    std::vector<std::thread> _threads;
    const Work* _work = nullptr;
    size_t _count = 0, _next = 0;
    int _invited = 0;    ///< threads that take part in the present work
    int _busy = 0;
    unsigned _round = 0;
    std::exception_ptr _error;
};

}
