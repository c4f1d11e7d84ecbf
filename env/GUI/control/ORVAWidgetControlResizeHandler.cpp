#include "ORVAWidgetControlResizeHandler.h"

#include "ORVASecureTimer.h"
#include "ORVAWidgetControl.h"

#include <QEvent>
#include <QWidget>

ORVAWidgetControlResizeHandler::ORVAWidgetControlResizeHandler(ORVAWidgetControl* control, QWidget* widget)
    : QObject(control), _timer(new ORVASecureTimer(this))
{
    _timer->setSingleShot(true);
    connect(_timer, &QTimer::timeout, this, &ORVAWidgetControlResizeHandler::emitResized);
    widget->installEventFilter(this);
}

bool ORVAWidgetControlResizeHandler::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize && !_pending) {
        _pending = true;
        _timer->start(0);
    }
    return false;
}

void ORVAWidgetControlResizeHandler::emitResized()
{
    _pending = false;
    emit resized();
}

#include "moc_ORVAWidgetControlResizeHandler.cpp"
