#pragma once

#include "TagwoodThreads.h"

#include <cstdint>
#include <string>

namespace Tagwood_Utils {

/// Makes DICOM unique identifiers from the computer's network adapter, the process and the time.
class TAGWOOD_EXPORT UIDGenerator
{
public:
    static bool isInitialized() { return _initialized; }
    /// Once in a process, before any thread asks for identifiers. Throws without a network adapter.
    static void initialize(std::string root, std::string firstQualifier, std::string secondQualifier);
    /// From any thread. At most 100 in a millisecond; the next one waits.
    static std::string uid();

private:
    static std::string getMac();
    static unsigned long getProcID();
    static std::string getTimeStr();

    static bool _initialized;
    static std::string _prefix;
    static CriticalSection _lock;
    static int64_t _lastTime; // in milliseconds since 1970
    static int _counter;
};
} // namespace Tagwood_Utils
