#include "ORVATabBar.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QMouseEvent>

namespace {
const QString tabFormat = QStringLiteral("Orvane/NetworkTab");
}

ORVATabBar::ORVATabBar(QWidget* parent) : QTabBar(parent)
{
    setAcceptDrops(true);
    setMouseTracking(true);
}

void ORVATabBar::mousePressEvent(QMouseEvent* event)
{
    const int index = tabAt(event->pos());
    if (event->button() == Qt::MiddleButton && index >= 0) {
        emit closeTab(index);
        return;
    }
    if (event->button() == Qt::LeftButton) {
        _pressPosition = event->pos();
    }
    QTabBar::mousePressEvent(event);
}

void ORVATabBar::mouseMoveEvent(QMouseEvent* event)
{
    // By now a quick mouse may be over another tab.
    const int index = tabAt(_pressPosition);
    const int distance = (event->pos() - _pressPosition).manhattanLength();
    if ((event->buttons() & Qt::LeftButton) && index >= 0 && distance >= QApplication::startDragDistance()) {
        auto* const payload = new QMimeData;
        payload->setData(tabFormat, QByteArray::number(index));
        auto* const drag = new QDrag(this);
        drag->setMimeData(payload);
        drag->exec(Qt::CopyAction);
        return;
    }
    QTabBar::mouseMoveEvent(event);
}

int ORVATabBar::draggedTab(const QDropEvent* event) const
{
    if (event->source() != this || !event->mimeData()->hasFormat(tabFormat)) {
        return -1;
    }
    bool isNumber = false;
    const int index = event->mimeData()->data(tabFormat).toInt(&isNumber);
    return isNumber && index < count() ? index : -1;
}

void ORVATabBar::dragEnterEvent(QDragEnterEvent* event)
{
    if (draggedTab(event) >= 0) {
        event->acceptProposedAction();
    }
}

void ORVATabBar::dropEvent(QDropEvent* event)
{
    const int from = draggedTab(event);
    const int under = tabAt(event->pos());
    const int to = under < 0 ? count() - 1 : under;
    if (from < 0 || from == to) {
        return;
    }
    event->acceptProposedAction();
    moveTab(from, to);
    {
        const QSignalBlocker blocker(this);
        setCurrentIndex(to);
    }
    emit tabMoved(from, to);
}

#include "moc_ORVATabBar.cpp"
