#include "ORVARotatedLabel.h"

#include <QPainter>

ORVARotatedLabel::ORVARotatedLabel(QWidget* parent, const QString& name, Qt::WindowFlags flags) : QLabel(parent, flags)
{
    setObjectName(name);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Minimum);
    setAlignment(Qt::AlignCenter);
}

void ORVARotatedLabel::setRotation(Rotation rotation)
{
    _rotation = rotation;
    updateGeometry();
    update();
}

QSize ORVARotatedLabel::sizeHint() const
{
    if (text().isEmpty()) {
        return {1, 1};
    }
    const QSize size(fontMetrics().horizontalAdvance(text()) + 2, fontMetrics().height());
    return _rotation == Horizontal ? size : size.transposed();
}

QSize ORVARotatedLabel::minimumSizeHint() const
{
    return sizeHint();
}

void ORVARotatedLabel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
    QSize area = size();
    if (_rotation != Horizontal) {
        painter.translate(_rotation == BottomToTop ? QPoint(0, height()) : QPoint(width(), 0));
        painter.rotate(90 * _rotation);
        area.transpose();
    }
    painter.drawText(QRect(QPoint(0, 0), area), int(alignment()), text());
}

#include "moc_ORVARotatedLabel.cpp"
