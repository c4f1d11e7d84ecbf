#include "QtThumbWheel.h"

#include <cmath>
#include <qdrawutil.h>
#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr double pi = 3.14159265358979323846;
constexpr int ribs = 24;
constexpr int stepsPerRange = 100;
constexpr int stepsPerPage = 10;

} // namespace

QtThumbWheel::QtThumbWheel(QWidget* parent) : QAbstractSlider(parent)
{
    setOrientation(Qt::Horizontal); // from Qt's vertical
    setFocusPolicy(Qt::StrongFocus);
}

void QtThumbWheel::setTransmissionRatio(double ratio)
{
    if (ratio > 0) {
        _ratio = ratio;
        update();
    }
}

void QtThumbWheel::sliderChange(SliderChange change)
{
    QAbstractSlider::sliderChange(change);
    if (change == SliderOrientationChange) {
        const bool horizontal = orientation() == Qt::Horizontal;
        setSizePolicy(
            horizontal ? QSizePolicy::Expanding : QSizePolicy::Fixed,
            horizontal ? QSizePolicy::Fixed : QSizePolicy::Expanding);
    }
}

QSize QtThumbWheel::sizeHint() const
{
    return orientation() == Qt::Horizontal ? QSize(120, 20) : QSize(20, 120);
}

// --- turning ---------------------------------------------------------------------------------------------------------

int QtThumbWheel::along(const QPoint& position) const
{
    return orientation() == Qt::Horizontal ? position.x() : -position.y();
}

void QtThumbWheel::turnTo(double position)
{
    if (_wrapsAround && positions() > 0) {
        const double around = positions() + 1;
        position -= std::floor((position - minimum()) / around) * around;
    }
    setSliderPosition(int(std::floor(qBound<double>(minimum(), position, maximum()))));
}

void QtThumbWheel::turnBySteps(double steps)
{
    turnTo(value() + steps * std::ceil(positions() / stepsPerRange));
}

void QtThumbWheel::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) {
        event->ignore();
        return;
    }
    _pressedAt = along(event->pos());
    _valueAtPress = value();
    setSliderDown(true);
}

void QtThumbWheel::mouseMoveEvent(QMouseEvent* event)
{
    if (isSliderDown()) {
        // The ribs in the middle of the wheel stay below the mouse.
        const double angle = 2.0 * (along(event->pos()) - _pressedAt) / qMax(1, wheelLength());
        turnTo(_valueAtPress + angle / (2 * pi) * positions() * _ratio);
    }
}

void QtThumbWheel::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton) {
        setSliderDown(false);
    }
}

void QtThumbWheel::wheelEvent(QWheelEvent* event)
{
    event->accept();
    turnBySteps(event->angleDelta().y() / double(QWheelEvent::DefaultDeltasPerStep));
}

void QtThumbWheel::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Right:
    case Qt::Key_Up:
        return turnBySteps(1);
    case Qt::Key_Left:
    case Qt::Key_Down:
        return turnBySteps(-1);
    case Qt::Key_PageUp:
        return turnBySteps(stepsPerPage);
    case Qt::Key_PageDown:
        return turnBySteps(-stepsPerPage);
    default:
        QAbstractSlider::keyPressEvent(event);
    }
}

// --- looks -----------------------------------------------------------------------------------------------------------

void QtThumbWheel::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    qDrawShadePanel(&painter, rect(), palette(), true, 1);

    const bool horizontal = orientation() == Qt::Horizontal;
    const QRect wheel = rect().adjusted(1, 1, -1, -1);
    const QColor surface = palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Button);
    QLinearGradient light(wheel.topLeft(), horizontal ? wheel.topRight() : wheel.bottomLeft());
    light.setColorAt(0, surface.darker(200));
    light.setColorAt(0.35, surface.lighter(105));
    light.setColorAt(0.6, surface.lighter(105));
    light.setColorAt(1, surface.darker(200));
    painter.fillRect(wheel, light);

    const double turned = positions() > 0 ? (double(sliderPosition()) - minimum()) / positions() * 2 * pi / _ratio : 0;
    const double radius = (horizontal ? wheel.width() : wheel.height()) / 2.0;
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < ribs; ++i) {
        const double angle = std::remainder(turned + i * 2 * pi / ribs, 2 * pi);
        if (std::cos(angle) <= 0.1) {
            continue;
        }
        const double at = radius + (horizontal ? 1 : -1) * radius * std::sin(angle) + 1;
        const auto drawLine = [&](double position, const QColor& color) {
            QColor shaded = color;
            shaded.setAlphaF(std::cos(angle));
            painter.setPen(QPen(shaded, 1));
            painter.drawLine(
                horizontal ? QLineF(position, 2, position, height() - 2) : QLineF(2, position, width() - 2, position));
        };
        drawLine(at, surface.darker(220));
        drawLine(at + 1, surface.lighter(140));
    }
    if (hasFocus()) {
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setPen(QPen(palette().color(QPalette::Highlight), 1));
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

#include "moc_QtThumbWheel.cpp"
