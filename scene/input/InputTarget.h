#pragma once

#include <QApplication>
#include <QWidget>

/// Where input devices send their events: the focused widget, else the active window, else nowhere.
inline QWidget* inputTarget()
{
    QWidget* focused = QApplication::focusWidget();
    return focused ? focused : QApplication::activeWindow();
}
