/*
 * Paints an image centred and scaled to the widget with its proportions kept, from a scaled pixmap
 * that a new image or size clears and the next paintEvent makes again.
 */
#include "ORVAImageView.h"

#include <QPainter>

ORVAImageView::ORVAImageView(QWidget* parent) : QFrame(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void ORVAImageView::setSizeHint(const QSize& size)
{
    _sizeHint = size;
    updateGeometry();
}

void ORVAImageView::setImage(const QImage& image)
{
    _image = image;
    _pixmap = QPixmap();
    // Qt then no longer erases the background, so paintEvent fills the margins beside the image
    // itself.
    setAttribute(Qt::WA_OpaquePaintEvent, !image.isNull() && !image.hasAlphaChannel());
    update();
}

void ORVAImageView::resizeEvent(QResizeEvent* event)
{
    _pixmap = QPixmap();
    QFrame::resizeEvent(event);
}

void ORVAImageView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    if (testAttribute(Qt::WA_OpaquePaintEvent)) {
        painter.fillRect(rect(), palette().color(QPalette::Window));
    }
    if (_image.isNull()) {
        drawFrame(&painter);
        return;
    }
    if (_pixmap.isNull()) {
        // Scaled in device pixels: in a 100 x 100 widget at ratio 2, a 400 x 200 image becomes 200
        // x 100 pixels, drawn as 100 x 50 at y 25.
        const qreal ratio = devicePixelRatioF();
        _pixmap = QPixmap::fromImage(_image.scaled(size() * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        _pixmap.setDevicePixelRatio(ratio);
    }
    const QSize shown = _pixmap.size() / _pixmap.devicePixelRatio();
    painter.drawPixmap((width() - shown.width()) / 2, (height() - shown.height()) / 2, _pixmap);
    drawFrame(&painter);
}

#include "moc_ORVAImageView.cpp"
