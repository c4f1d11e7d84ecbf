/*
 * Shares numbered items of work among the calling thread and threads that are kept from call to
 * call. run() publishes the work under the mutex and raises the round, which wakes the waiting
 * threads; all then draw items from one counter. The caller returns only when the busy count is
 * back at zero, so that no thread still uses the work.
 */
#include "kxWorkers.h"

#include <utility>

namespace kx {

Workers& Workers::get()
{
    static Workers* const workers = new Workers;    // its threads wait until the process has ended
    return *workers;
}

void Workers::run(int threads, size_t count, const Work& work)
{
    if (_work) {
        // Work that wants workers itself: they are taken.
        for (size_t item = 0; item < count; ++item)
            work(item, 0);
        return;
    }
    {
        std::lock_guard<std::mutex> lock(_mutex);
        while (int(_threads.size()) < threads - 1) {
            // The caller is thread 0, so the first of the started threads gets number 1.
            const int thread = int(_threads.size()) + 1;
            _threads.emplace_back([this, thread] { wait(thread); });
        }
        _work = &work;
        _count = count;
        _next = 0;
        _invited = threads;
        _busy = threads - 1;
        ++_round;
    }
    _start.notify_all();
    takeItems(0);
    std::unique_lock<std::mutex> lock(_mutex);
    _end.wait(lock, [this] { return _busy == 0; });
    _work = nullptr;
    if (const std::exception_ptr error = std::exchange(_error, nullptr))
        std::rethrow_exception(error);
}

void Workers::wait(int thread)
{
    unsigned seen = 0;
    for (;;) {
        {
            std::unique_lock<std::mutex> lock(_mutex);
            _start.wait(lock, [&] { return _round != seen && thread < _invited; });
            seen = _round;
        }
        takeItems(thread);
        std::lock_guard<std::mutex> lock(_mutex);
        if (--_busy == 0)
            _end.notify_one();
    }
}

void Workers::takeItems(int thread)
{
    for (;;) {
        size_t item;
        {
            std::lock_guard<std::mutex> lock(_mutex);
            // After an error no more items are handed out, but those already begun run to their
            // end.
            if (_next >= _count || _error)
                return;
            item = _next++;
        }
        try {
            (*_work)(item, thread);
        } catch (...) {
            std::lock_guard<std::mutex> lock(_mutex);
            _error = std::current_exception();
        }
    }
}

}
