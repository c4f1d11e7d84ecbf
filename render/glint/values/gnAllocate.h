#pragma once

#include <cstdio>
#include <cstdlib>
#include <exception>

/// Runs `allocate`. Without the memory for an object's own data the library says so and ends the process.
template <class Allocate> void gnAllocateOrExit(const char* message, Allocate allocate)
{
    try {
        allocate();
    } catch (const std::exception&) {
        std::fprintf(stderr, "%s\n", message);
        std::exit(1);
    }
}
