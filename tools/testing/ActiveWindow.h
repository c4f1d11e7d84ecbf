#pragma once

#include <QtTest>

/// Waits until a window of the test has the focus. No window manager gives it one, and the display refuses requests
/// that come too early, so this goes on asking.
inline bool becomesActive(QWindow* window)
{
    for (int i = 0; i < 100; ++i) {
        window->requestActivate();
        if (QTest::qWaitForWindowActive(window, 200)) {
            return true;
        }
        // Qt overlooks a focus that comes while a dialog is open, and the display tells only changes.
        QWindow other;
        other.show();
        other.requestActivate();
        (void)QTest::qWaitForWindowActive(&other, 200);
    }
    return false;
}

#ifdef QT_WIDGETS_LIB
inline bool becomesActive(const QWidget* widget)
{
    return becomesActive(widget->window()->windowHandle());
}
#endif
