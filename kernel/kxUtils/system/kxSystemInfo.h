#pragma once

#include "kxUtilsExport.h"

#include <cstdint>

namespace kx {

class KXUTILS_EXPORT SystemInfo
{
public:
    /// Processor cores; threads that share one count once.
    static int getNumPhysicalProcessors();
    static int getNumVirtualProcessors();
    /// In bytes: what programs may still take without swapping. The largest number when the system doesn't say.
    static uint64_t getFreeMemory();
    /// Whether that much is free, and some for others. The system grants more than it has, and ends the program that
    /// uses it. Before this says no, the heap gives back what it keeps.
    static bool hasFreeMemory(uint64_t bytes);
    /// For what cannot be done with less: others' memory may go to the swap space.
    static bool hasFreeMemoryOrSwap(uint64_t bytes);
};
} // namespace kx
