#pragma once

#include "TagwoodExport.h"

namespace Tagwood_Utils {

/// Loads the libraries that bring a dictionary, a reader and a writer, when none is there at their first use.
class TAGWOOD_EXPORT LoadLibraryDelegate
{
public:
    virtual ~LoadLibraryDelegate() = default;
    virtual void loadLibraries() = 0;
};

/// Does nothing without a loader.
TAGWOOD_EXPORT void configLoadLibraries(LoadLibraryDelegate* loader);
} // namespace Tagwood_Utils
