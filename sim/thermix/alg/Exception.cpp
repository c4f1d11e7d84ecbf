/*
 * Formats the texts into fixed buffers and decides, through three static members shared by all
 * exceptions, which destructor prints. The public constructors that take a text start a new
 * report, while a copy marks it as copied and is counted.
 */
#include "alg/Exception.h"

#include <cstdio>
#include <iostream>

namespace alg {

bool Exception::_copied = false;
bool Exception::_reported = false;
int32_t Exception::_liveCopies = 0;

Exception::Exception(const char* file, int line)
{
    std::snprintf(where, sizeof where, "file %s, line %d", file, line);
}

Exception::Exception(const char* text, const char* operation)
{
    std::snprintf(message, sizeof message, "%s", text);
    std::snprintf(where, sizeof where, "%s", operation);
    beginReport();
}

Exception::Exception(const char* text, const char* file, int line) : Exception(file, line)
{
    std::snprintf(message, sizeof message, "%s", text);
    beginReport();
}

Exception::Exception(const Exception& other)
{
    *this = other;
    _copied = true;
    ++_liveCopies;
}

Exception::~Exception()
{
    // With one copy the count is 1 when the original dies, which stays silent and lowers it to 0;
    // the copy then finds 0 and prints.
    if (!_reported && (!_copied || _liveCopies == 0)) {
        _reported = true;
        std::cerr << message << " : " << where << std::endl;
    }
    --_liveCopies;
}

void Exception::beginReport()
{
    _copied = false;
    _reported = false;
    _liveCopies = 0;
}

OutOfMemoryException::OutOfMemoryException(const char* text, const char* file, int line) : Exception(file, line)
{
    std::snprintf(message, sizeof message, "%s in %s", "OutOfMemoryException", text);
}
} // namespace alg
