#pragma once

#include "kxUtilsExport.h"

namespace kx {

class KXUTILS_EXPORT SystemInfo
{
public:
    /// Processor cores; threads that share one count once.
    static int getNumPhysicalProcessors();
    static int getNumVirtualProcessors();
};
} // namespace kx
