#include "ORVASplitterHandle.h"

#include <qdrawutil.h>
#include <QPainter>

ORVASplitterHandle::ORVASplitterHandle(Qt::Orientation orientation, QSplitter* splitter)
    : QSplitterHandle(orientation, splitter)
{
}

void ORVASplitterHandle::setBackgroundBrush(const QBrush& brush)
{
    QBrush light = brush;
    light.setColor(brush.color().lighter(150));
    QBrush dark = brush;
    dark.setColor(brush.color().darker(200));

    QPalette palette = this->palette();
    palette.setBrush(QPalette::Window, brush);
    palette.setBrush(QPalette::Button, brush);
    palette.setBrush(QPalette::Light, light);
    palette.setBrush(QPalette::Dark, dark);
    setPalette(palette);
    setAutoFillBackground(true);
}

void ORVASplitterHandle::paintEvent(QPaintEvent* event)
{
    if (_shadow == QFrame::Plain) {
        QSplitterHandle::paintEvent(event);
        return;
    }
    QPainter painter(this);
    qDrawWinPanel(&painter, rect(), palette(), _shadow == QFrame::Sunken);
}

#include "moc_ORVASplitterHandle.cpp"
