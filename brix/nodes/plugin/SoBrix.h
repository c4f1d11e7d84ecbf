#pragma once

#include "SoBrixExport.h"

/// The scene nodes of the large-volume renderer. Loading the library registers them.
class SOBRIX_EXPORT SoBrix
{
public:
    SoBrix() { Init(); }

    /// Harmless to repeat.
    static void Init();
};
