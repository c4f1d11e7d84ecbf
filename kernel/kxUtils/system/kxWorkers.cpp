#include "kxWorkers.h"

#include "kxTraceBuffer.h"

#include <algorithm>
#include <chrono>
#include <sched.h>

namespace kx {

namespace {

/// Longer than the kernel needs between two rounds of one request.
constexpr auto timeAwake = std::chrono::microseconds(300);

/// Threads that record at the same time lose some of each other's steps.
void restoreTraceDepth(uint16_t depth)
{
    while (const auto excess = int16_t(KXGlobalTraceBuffer.getTraceStackIndex() - depth)) {
        excess > 0 ? KXGlobalTraceBuffer.pop() : KXGlobalTraceBuffer.push(nullptr);
    }
}

} // namespace

template <class Condition> void Workers::Gate::waitUntil(Condition condition)
{
    const auto bedtime = std::chrono::steady_clock::now() + timeAwake;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > bedtime) {
            std::unique_lock<std::mutex> lock(_mutex);
            ++_numSleepers;
            _woken.wait(lock, condition);
            --_numSleepers;
            return;
        }
        std::this_thread::yield();
    }
}

void Workers::Gate::wakeAll()
{
    if (_numSleepers > 0) {
        const std::lock_guard<std::mutex> lock(_mutex);
        _woken.notify_all();
    }
}

Workers& Workers::get()
{
    static Workers* const workers = new Workers; // its threads wait until the process has ended
    return *workers;
}

int Workers::numCores()
{
    cpu_set_t allowed;
    const bool isKnown = sched_getaffinity(0, sizeof allowed, &allowed) == 0;
    return std::max(1, isKnown ? CPU_COUNT(&allowed) : int(std::thread::hardware_concurrency()));
}

void Workers::run(int threads, size_t count, const Work& work)
{
    threads = int(std::min(size_t(threads), count));
    Round round{work, std::vector<Share>(size_t(threads)), nullptr};
    for (size_t i = 0; i < round.shares.size(); ++i) {
        round.shares[i].next.store(count * i / round.shares.size(), std::memory_order_relaxed);
        round.shares[i].end = count * (i + 1) / round.shares.size();
    }
    // Work that wants helpers itself does without them: they help the outer one.
    if (threads < 2 || _isBusy.exchange(true)) {
        takeItems(round, 0);
    } else {
        startThreads(threads - 1);
        const uint16_t traceDepth = KXGlobalTraceBuffer.getTraceStackIndex();
        _round = &round;
        ++_numRounds;
        _start.wakeAll();
        takeItems(round, 0);
        _round = nullptr;
        _end.waitUntil([this] { return _numHelpers == 0; });
        restoreTraceDepth(traceDepth);
        _isBusy = false;
    }
    if (round.error) {
        std::rethrow_exception(round.error);
    }
}

void Workers::startThreads(int count)
{
    try {
        while (int(_threads.size()) < count) {
            const int thread = int(_threads.size()) + 1;
            _threads.emplace_back([this, thread] { help(thread); });
        }
    } catch (const std::exception&) {
        // The system has no memory or number for another one. Fewer do the same work.
    }
}

void Workers::help(int thread)
{
    for (unsigned lastRound = 0;;) {
        _start.waitUntil([&] { return _numRounds != lastRound; });
        lastRound = _numRounds;
        // Counted before it looks: a round that it finds lasts until it has left.
        ++_numHelpers;
        Round* const round = _round;
        if (round && size_t(thread) < round->shares.size()) {
            takeItems(*round, thread);
        }
        if (--_numHelpers == 0) {
            _end.wakeAll();
        }
    }
}

void Workers::takeItems(Round& round, int thread)
{
    try {
        for (size_t i = 0; i < round.shares.size(); ++i) {
            Share& share = round.shares[(size_t(thread) + i) % round.shares.size()];
            for (size_t item = 0; share.next < share.end && (item = share.next++) < share.end;) {
                round.work(item, thread);
            }
        }
    } catch (...) {
        for (Share& share : round.shares) {
            share.next = share.end;
        }
        const std::lock_guard<std::mutex> lock(_errorMutex);
        round.error = std::current_exception();
    }
}

} // namespace kx
