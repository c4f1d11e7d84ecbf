#pragma once

#include "SoToolboxExport.h"

class SOTOOLBOX_EXPORT SoToolbox
{
public:
    /// Starts the scene graph and registers SoKXLUT and its element. Every user calls it; it may be repeated.
    static void init();
};
