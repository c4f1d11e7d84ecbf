#pragma once

#include "kxHost.h"

#include <algorithm>
#include <cstdint>

namespace kx {

inline Cache& defaultCache()
{
    return Host::getDefaultHost().getCache();
}

/// These two take whatever a user has entered.
inline void enterCacheLimit(KXint64 kb)
{
    defaultCache().setMaxCacheSizeKB(std::clamp<KXint64>(kb, 1, INT32_MAX));
}

inline void enterOptimizationLevel(KXint64 level)
{
    defaultCache().setMemoryOptimizationLevel(int(std::clamp<KXint64>(level, 0, 9)));
}

} // namespace kx
