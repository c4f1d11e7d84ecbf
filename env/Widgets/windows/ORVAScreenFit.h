#pragma once

#include "ORVAWidgetsExport.h"

#include <QSize>

class QRect;
class QScreen;
class QWidget;

/// The screen that most of this area lies on; none when it lies on no screen.
ORVAWIDGETS_EXPORT const QScreen* orvaScreenAt(const QRect& area);

/// The screen that a window lies on. What Qt says is late after a move, and wrong for a new window with a viewer: that
/// was made on the first screen, and Qt learns of a move when the window manager has answered.
ORVAWIDGETS_EXPORT const QScreen* orvaScreenOf(const QWidget* window);

/// The largest size of a window that leaves the desktop's own bars free, and keeps its title bar in reach.
ORVAWIDGETS_EXPORT QSize orvaLargestWindow(const QScreen* screen);

/// Makes the window smaller when it is larger than that, and moves it when it hangs over an edge of the screen.
ORVAWIDGETS_EXPORT void orvaFitWindow(QWidget* window, const QScreen* screen);
