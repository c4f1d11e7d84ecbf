#pragma once

#include "ORVAWidgetsExport.h"

#include <QLabel>

/// A short text beside a widget that says what became of the user's input there.
///
/// Unlike a tool tip it stays while the mouse moves, also when the user has just left the widget. It goes by itself
/// after some seconds, and at once when the mouse comes to it, or the user leaves the widget or returns to it.
class ORVAWIDGETS_EXPORT ORVARemark : public QLabel
{
    Q_OBJECT
public:
    /// In place of an earlier remark on the same widget, which owns it.
    static void show(QWidget* about, const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    ORVARemark(QWidget* about, const QString& text);
    void place();
};
