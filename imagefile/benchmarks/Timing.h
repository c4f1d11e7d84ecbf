#pragma once

#include <algorithm>
#include <ctime>
#include <utility>

/// The processor's seconds for two pieces of work: of each the best of some rounds, in which they take turns.
template <class One, class Other> std::pair<double, double> secondsOf(int rounds, const One& one, const Other& other)
{
    const auto once = [](const auto& work) {
        const clock_t start = clock();
        work();
        return double(clock() - start) / CLOCKS_PER_SEC;
    };
    std::pair<double, double> best(once(one), once(other));
    for (int i = 1; i < rounds; ++i) {
        best.first = std::min(best.first, once(one));
        best.second = std::min(best.second, once(other));
    }
    return best;
}
