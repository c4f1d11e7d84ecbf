#pragma once

#include "SoRenderKitExport.h"

class SORENDERKIT_EXPORT SoRenderKit
{
public:
    /// Registers the nodes and elements; harmless to repeat.
    static void init();
};
