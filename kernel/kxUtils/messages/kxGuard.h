#pragma once

#include "kxErrorCodes.h"
#include "kxUtilsAPI.h"

namespace kx {

/// Runs the body of an operation; an exception that leaves it is reported as a fatal error and passed on.
template <class Body> auto reportExceptions(const char* fileName, int line, Body&& body) -> decltype(body())
{
    try {
        return body();
    } catch (...) {
        KXPrintAndNotifyFatal(fileName, line, KX_UNKNOWN_EXCEPTION);
        throw;
    }
}
} // namespace kx
