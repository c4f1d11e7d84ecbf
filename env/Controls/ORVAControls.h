#pragma once

#include "ORVAControlsExport.h"

/// The built-in controls of panels.
class ORVACONTROLS_EXPORT ORVAControls
{
public:
    /// Registers their tags with the control factory, once it is initialised.
    static void init();
};
