#pragma once

#include "kxWorkers.h"

#include <algorithm>

/// Calls work(first, end) for parts of the items 0 to count - 1, on all cores.
template <typename Work> void gnForEachPart(size_t count, Work work)
{
    // Less is done before another thread wakes up.
    constexpr size_t size = 10000;
    kx::Workers::get().run(kx::Workers::numCores(), (count + size - 1) / size, [&](size_t part, int) {
        work(part * size, std::min((part + 1) * size, count));
    });
}
