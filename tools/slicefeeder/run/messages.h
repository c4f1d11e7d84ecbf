#pragma once

#include "TagwoodException.h"

#include <iostream>

/// The place in the source where it is made; as a default argument, that of the call.
struct sourceLocation
{
    sourceLocation(const char* file_ = __builtin_FILE(), int line_ = __builtin_LINE()) : file(file_), line(line_) {}

    const char* file;
    int line;
};

inline std::ostream& operator<<(std::ostream& stream, const sourceLocation& location)
{
    return stream << location.file << ':' << location.line;
}

// These start a line of standard output, which the caller ends.

inline std::ostream& information()
{
    return std::cout << "SFeed: ";
}

inline std::ostream& detail()
{
    return std::cout << "# ";
}

/// The errors and warnings that decide how a run ends. Whoever starts such a line has counted it.
struct problemCount
{
    std::ostream& error()
    {
        ++errorCount;
        return std::cout << "SFeed ERROR: ";
    }
    std::ostream& warning()
    {
        ++warningCount;
        return std::cout << "SFeed WARNING: ";
    }

    int errorCount = 0;
    int warningCount = 0;
};

/// On the error stream.
inline void report(const Tagwood::Exception& exception, const char* joint = " in ", sourceLocation location = {})
{
    const std::string text = exception.toString();
    std::cerr << text.substr(0, text.find_last_not_of('\n') + 1) << joint << location << '\n';
}

inline void report(const std::exception& exception, sourceLocation location = {})
{
    std::cerr << exception.what() << ", in " << location << '\n';
}

template <typename Count> const char* plural(Count count)
{
    return count > 1 ? "s" : "";
}
