#pragma once

#include "BrixlibExport.h"

// Helpers for debugging sessions. The library itself calls none of them.

/// Reports a condition that does not hold and asks on standard input. True means stop; the answer I sets *ignore.
BRIXLIB_EXPORT bool bxAssertAsk(bool condition, const char* text, int line, const char* file, bool* ignore);
BRIXLIB_EXPORT void bxAssertLog(const char* text, int line, const char* file);
/// Ends the process with exit code 3.
[[noreturn]] BRIXLIB_EXPORT void bxAssertExit(int line, const char* file);

/// As glGetError, until GL_INVALID_OPERATION comes twice in a row; from then on always 0.
BRIXLIB_EXPORT unsigned bxCheckGLError();
/// Logs an error other than 0. Always false.
BRIXLIB_EXPORT bool bxLogGLError(unsigned error, int line, const char* file);

/// A place to add up where the time for gradients goes.
struct BRIXLIB_EXPORT bxGradientTiming
{
    static bxGradientTiming& instance();

    void reset() { *this = {}; }
    /// To standard output.
    void print() const;

    double computeSeconds = 0;
    double readSeconds = 0;
    int numComputeCalls = 0;
    int numReadCalls = 0;
};
