#pragma once

#include "ThermixExport.h"

#include <cstdint>

namespace alg {

/// What the finite-element library throws, by value. It never allocates; texts that are too long are cut.
///
/// An exception writes itself to the standard error stream once, when the last object that carries it dies.
class THERMIX_EXPORT Exception
{
public:
    Exception(const char* text, const char* operation);
    Exception(const char* text, const char* file, int line);
    Exception(const Exception& other);
    Exception& operator=(const Exception&) = default;
    ~Exception();

    char message[1024] = {};
    char where[256] = {};
    char kind[64] = "error";

protected:
    /// Leaves the reporting state alone.
    Exception(const char* file, int line);

private:
    static void beginReport();

    static bool _copied;
    static bool _reported;
    static int32_t _liveCopies;
};

/// Is written to the error stream only if the exception before it was not.
class THERMIX_EXPORT OutOfMemoryException : public Exception
{
public:
    OutOfMemoryException(const char* text, const char* file, int line);
};
} // namespace alg
