/*
 * Spreads numbered items over the calling thread and a pool of helpers. run() publishes a round,
 * wakes the helpers and takes items itself; they all draw the next number from one atomic counter
 * until it reaches the count. The mutex guards the current round, the number of helpers in it and
 * the error.
 */
#include "kxWorkers.h"

namespace kx {

Workers& Workers::get()
{
    static Workers* const workers = new Workers; // its threads wait until the process has ended
    return *workers;
}

void Workers::run(int threads, size_t count, const Work& work)
{
    Round round{work, count, threads, {0}, nullptr};
    {
        std::lock_guard<std::mutex> lock(_mutex);
        if (!_round) {
            _round = &round;
            ++_numRounds;
        }
        while (int(_threads.size()) < threads - 1) {
            const int thread = int(_threads.size()) + 1;
            _threads.emplace_back([this, thread] { help(thread); });
        }
    }
    _start.notify_all();
    takeItems(round, 0);
    {
        std::unique_lock<std::mutex> lock(_mutex);
        // Work that wanted helpers itself did without them: they help the outer one.
        if (_round == &round) {
            // Late helpers find no round any more; those already counted must leave first, since
            // the round lives on this stack.
            _round = nullptr;
            _end.wait(lock, [this] { return _numHelpers == 0; });
        }
    }
    if (round.error) {
        std::rethrow_exception(round.error);
    }
}

void Workers::help(int thread)
{
    unsigned lastRound = 0;
    std::unique_lock<std::mutex> lock(_mutex);
    for (;;) {
        // The round number keeps a helper from entering the same round twice.
        _start.wait(lock, [&] { return _round && _numRounds != lastRound && thread < _round->threads; });
        lastRound = _numRounds;
        Round& round = *_round;
        ++_numHelpers;
        lock.unlock();
        takeItems(round, thread);
        lock.lock();
        if (--_numHelpers == 0) {
            _end.notify_one();
        }
    }
}

void Workers::takeItems(Round& round, int thread)
{
    for (size_t item = round.next++; item < round.count; item = round.next++) {
        try {
            round.work(item, thread);
        } catch (...) {
            // Items not yet handed out are dropped; calls already running finish.
            round.next = round.count;
            std::lock_guard<std::mutex> lock(_mutex);
            round.error = std::current_exception();
        }
    }
}

} // namespace kx
