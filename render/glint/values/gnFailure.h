#pragma once

#include <cstdio>
#include <cstdlib>
#include <new>

/// For misuse that the library does not survive. Takes what printf takes.
template <typename... Arguments> [[noreturn]] void gnAbort(const char* format, Arguments... arguments)
{
    std::fprintf(stderr, format, arguments...);
    std::abort();
}

/// Runs work whose result tells of failure: when memory runs out, that result is 0, false or null.
template <typename Work> auto gnOrNothing(Work work) -> decltype(work())
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return {};
    }
}
