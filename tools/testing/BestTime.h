#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>

/// Shortest time in milliseconds of several rounds in which both sides take turns, so that a busy machine hits both.
template <class Ours, class Theirs>
void compareTimes(const char* what, const char* reference, Ours&& ours, Theirs&& theirs, int rounds = 15)
{
    const auto milliseconds = [](auto&& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    };
    double ourTime = 1e9;
    double theirTime = 1e9;
    for (int i = 0; i < rounds; ++i) {
        ourTime = std::min(ourTime, milliseconds(ours));
        theirTime = std::min(theirTime, milliseconds(theirs));
    }
    std::printf(
        "%-44s Orvane %8.2f ms   %-12s %8.2f ms   ratio %.2f\n", what, ourTime, reference, theirTime,
        ourTime / theirTime);
}
