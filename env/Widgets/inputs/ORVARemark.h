#pragma once

#include "ORVAWidgetsExport.h"

#include <QLabel>

/// A short text beside a widget that says what became of the user's input there.
///
/// Unlike a tool tip it stays while the mouse and the focus move on. It goes by itself after some seconds, and at once
/// when the user clicks it, returns to the widget or leaves the window.
class ORVAWIDGETS_EXPORT ORVARemark : public QLabel
{
    Q_OBJECT
public:
    /// In place of an earlier remark on the same widget, which owns it.
    static void show(QWidget* about, const QString& text);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    ORVARemark(QWidget* about, const QString& text);
    void place();
};
