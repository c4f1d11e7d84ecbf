#pragma once

#include "ORVAGUICoreExport.h"

/// What the authors of panels look into them with.
namespace ORVAPanelTools {

/// There is one explorer; it comes to the front when it is open already.
ORVAGUICORE_EXPORT void showWidgetExplorer();
/// Offers the tools at the mouse, for applications, which have no menu for them.
ORVAGUICORE_EXPORT void showMenu();

} // namespace ORVAPanelTools
