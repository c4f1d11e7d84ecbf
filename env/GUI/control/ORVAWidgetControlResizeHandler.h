#pragma once

#include <QObject>

class ORVASecureTimer;
class ORVAWidgetControl;

/// Tells of a widget's resizes at most once in a pass of the event loop. A child of the control.
class ORVAWidgetControlResizeHandler : public QObject
{
    Q_OBJECT
public:
    ORVAWidgetControlResizeHandler(ORVAWidgetControl* control, QWidget* widget);
    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void resized();

public slots:
    void emitResized();

private:
    ORVASecureTimer* _timer;
    bool _pending = false;
};
