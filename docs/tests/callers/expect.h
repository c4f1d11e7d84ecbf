#pragma once

#include <cstdio>
#include <cstdlib>

/// Ends the program when something isn't as a person would expect.
#define EXPECT(condition)                                                                                              \
    do {                                                                                                               \
        if (!(condition)) {                                                                                            \
            std::fprintf(stderr, "%s:%d: it doesn't hold that %s\n", __FILE__, __LINE__, #condition);                  \
            std::exit(1);                                                                                              \
        }                                                                                                              \
    } while (false)
