/*
 * Draws a label's text level or turned by a quarter in either direction. Setters that change the
 * extent of the text go through updateSize, so that the layout asks sizeHint again and the label
 * is repainted, while a new alignment needs the repaint alone.
 */
#include "ORVARotatedLabel.h"

#include <QPainter>

ORVARotatedLabel::ORVARotatedLabel(QWidget* parent, const QString& name, Qt::WindowFlags flags) : QLabel(parent, flags)
{
    setObjectName(name);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Minimum);
}

void ORVARotatedLabel::updateSize()
{
    updateGeometry();
    update();
}

void ORVARotatedLabel::setRotation(Rotation rotation)
{
    _rotation = rotation;
    updateSize();
}

void ORVARotatedLabel::setAlignment(int alignment)
{
    _textAlignment = alignment;
    update();
}

void ORVARotatedLabel::setText(const QString& label)
{
    QLabel::setText(label);
    updateSize();
}

void ORVARotatedLabel::setFont(const QFont& font)
{
    QLabel::setFont(font);
    updateSize();
}

QSize ORVARotatedLabel::sizeHint() const
{
    if (text().isEmpty()) {
        return {1, 1};
    }
    const QSize size(fontMetrics().horizontalAdvance(text()) + 2, fontMetrics().height());
    // A level text of 100 by 16 pixels asks for 16 by 100 once it is turned.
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
        // The origin moves to the corner where the turned text begins. The area is then
        // transposed, because drawText works in the turned coordinates.
        painter.translate(_rotation == BottomToTop ? QPoint(0, height()) : QPoint(width(), 0));
        painter.rotate(90 * _rotation);
        area.transpose();
    }
    painter.drawText(QRect(QPoint(0, 0), area), _textAlignment, text());
}

#include "moc_ORVARotatedLabel.cpp"
