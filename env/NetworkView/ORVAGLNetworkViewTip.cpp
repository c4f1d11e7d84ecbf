/*
 * Asks the parent view for the tip at a position and shows it; without such a view or a tip there,
 * nothing appears.
 */
#include "ORVAGLNetworkViewTip.h"

#include "ORVAGLNetworkView.h"

#include <QToolTip>

ORVAGLNetworkViewTip::ORVAGLNetworkViewTip(QObject* parent) : QObject(parent) {}

void ORVAGLNetworkViewTip::maybeTip(const QPoint& position)
{
    auto* const view = qobject_cast<ORVAGLNetworkView*>(parent());
    QRect rect;
    QString text;
    if (view && view->getToolTip(position, rect, text)) {
        QToolTip::showText(rect.topLeft(), text);
    }
}

#include "moc_ORVAGLNetworkViewTip.cpp"
