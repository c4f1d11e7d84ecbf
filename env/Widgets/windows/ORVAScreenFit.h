#pragma once

#include "ORVAWidgetsExport.h"

#include <QSize>

class QScreen;
class QWidget;

/// The largest size of a window that leaves the desktop's own bars free, and keeps its title bar in reach.
ORVAWIDGETS_EXPORT QSize orvaLargestWindow(const QScreen* screen);

/// Makes the window smaller when it is larger than that, and moves it when it hangs over an edge of the screen.
ORVAWIDGETS_EXPORT void orvaFitWindow(QWidget* window, const QScreen* screen);
