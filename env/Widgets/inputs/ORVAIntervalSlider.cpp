#include "ORVAIntervalSlider.h"

#include <cmath>
#include <qdrawutil.h>
#include <QHelpEvent>
#include <QPainter>
#include <QPointer>
#include <QToolTip>

namespace {

constexpr int thickness = 16;
constexpr int length = 100;
constexpr int knobHalf = 4;
/// The upper knob's track lies that much further along, so the knobs don't cover each other.
constexpr int upperShift = 14;
constexpr int unusedSize = upperShift + 2 * knobHalf;
constexpr int grabDistance = 7;

} // namespace

ORVAIntervalSlider::ORVAIntervalSlider(QWidget* parent) : QWidget(parent)
{
    setOrientation(Qt::Horizontal);
}

void ORVAIntervalSlider::setOrientation(Qt::Orientation orientation)
{
    _orientation = orientation;
    if (orientation == Qt::Horizontal) {
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    } else {
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    }
}

QSize ORVAIntervalSlider::sizeHint() const
{
    return _orientation == Qt::Horizontal ? QSize(length, thickness) : QSize(thickness, length);
}

// --- values ----------------------------------------------------------------------------------------------------------

double ORVAIntervalSlider::snapValue(double value) const
{
    if (_integral) {
        value = std::floor(value + 0.5);
    }
    if (_snap == 0) {
        return value;
    }
    const double snapped = std::floor((value - _range.lower) / _snap + 0.5) * _snap + _range.lower;
    return _enforceMinMax ? qMin(snapped, _range.upper) : snapped;
}

double ORVAIntervalSlider::leastLength() const
{
    const double least = (_range.upper - _range.lower) / 10000;
    return _integral ? std::ceil(least) : least;
}

void ORVAIntervalSlider::setMinMax(double min, double max)
{
    _range = {min, max};
}

void ORVAIntervalSlider::setInterval(double lower, double upper)
{
    _interval = {snapValue(lower), snapValue(upper)};
}

void ORVAIntervalSlider::interval(double& lower, double& upper) const
{
    lower = _interval.lower;
    upper = _interval.upper;
}

void ORVAIntervalSlider::setLower(double v)
{
    const Interval before = _interval;
    _interval.lower = snapValue(v);
    reportChangesSince(before);
}

void ORVAIntervalSlider::setUpper(double v)
{
    const Interval before = _interval;
    _interval.upper = snapValue(v);
    reportChangesSince(before);
}

void ORVAIntervalSlider::reportChangesSince(const Interval& before)
{
    const Interval now = _interval;
    const QPointer<ORVAIntervalSlider> alive(this);
    if (now.lower != before.lower || now.upper != before.upper) {
        emit intervalChanged(now.lower, now.upper);
    }
    if (alive && now.lower != before.lower) {
        emit lowerChanged(now.lower);
    }
    if (alive && now.upper != before.upper) {
        emit upperChanged(now.upper);
    }
}

void ORVAIntervalSlider::reset()
{
    _interval = _range;
    update();
    const double nothing = std::nan("");
    reportChangesSince({nothing, nothing});
}

// --- geometry --------------------------------------------------------------------------------------------------------

int ORVAIntervalSlider::along(const QPoint& position) const
{
    return _orientation == Qt::Horizontal ? position.x() : position.y();
}

double ORVAIntervalSlider::usedSize() const
{
    return qMax(1, (_orientation == Qt::Horizontal ? width() : height()) - unusedSize);
}

int ORVAIntervalSlider::knobPos(double value) const
{
    const double range = _range.upper - _range.lower;
    return int(range == 0 ? 0 : (value - _range.lower) / range * usedSize()) + knobHalf;
}

int ORVAIntervalSlider::rightKnob() const
{
    return knobPos(_interval.upper) + upperShift;
}

double ORVAIntervalSlider::mapPixelToInterval(int pixel) const
{
    return _range.lower + (_range.upper - _range.lower) * (pixel - knobHalf) / usedSize();
}

QRect ORVAIntervalSlider::stretch(int from, int to, int margin) const
{
    return _orientation == Qt::Horizontal ? QRect(from, margin, to - from, height() - 2 * margin)
                                          : QRect(margin, from, width() - 2 * margin, to - from);
}

void ORVAIntervalSlider::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QBrush fill(palette().color(QPalette::Button));
    const bool horizontal = _orientation == Qt::Horizontal;
    const QRect groove =
        horizontal ? QRect(0, (height() - 2) / 2, width(), 3) : QRect((width() - 2) / 2, 0, 3, height());
    qDrawShadePanel(&painter, groove, palette(), true, 1, &fill);

    const int lower = leftKnob();
    const int upper = rightKnob();
    const auto drawButton = [&](int from, int to, Part part) {
        qDrawWinButton(&painter, stretch(from, to, 1), palette(), _dragged == part, &fill);
    };
    drawButton(lower - knobHalf, lower + knobHalf, Part::LowerKnob);
    drawButton(upper - knobHalf, upper + knobHalf, Part::UpperKnob);
    drawButton(lower + knobHalf, upper - knobHalf, Part::Bar);
}

// --- the mouse -------------------------------------------------------------------------------------------------------

void ORVAIntervalSlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) {
        return;
    }
    const int position = along(event->pos());
    const int lower = leftKnob();
    const int upper = rightKnob();
    if (position > lower + knobHalf && position < upper - knobHalf) {
        _dragged = Part::Bar;
    } else if (qAbs(position - lower) <= grabDistance) {
        _dragged = Part::LowerKnob;
    } else if (qAbs(position - upper) <= grabDistance) {
        _dragged = Part::UpperKnob;
    } else {
        _dragged = position < lower ? Part::BeforeLower : Part::AfterUpper;
    }
    _lastPosition = position;
    _running = _interval;
    _atPress = _interval;
    update();
    emit activated();
}

void ORVAIntervalSlider::mouseMoveEvent(QMouseEvent* event)
{
    if (_dragged == Part::None || _range.upper <= _range.lower) {
        return;
    }
    const int position = along(event->pos());
    const Interval before = _interval;
    const bool symmetric = bool(event->modifiers() & Qt::ShiftModifier) != _invertShiftMode;
    if (_dragged == Part::LowerKnob) {
        dragLowerKnob(position, symmetric);
    } else if (_dragged == Part::UpperKnob) {
        dragUpperKnob(position, symmetric);
    } else if (_dragged == Part::Bar) {
        dragBar(position - _lastPosition);
    }
    if (!_enforceMinMax) {
        keepCentreInRange();
    }
    _lastPosition = position;
    update();
    if (_tracking) {
        reportChangesSince(before);
    }
}

void ORVAIntervalSlider::dragLowerKnob(int position, bool symmetric)
{
    const double before = _interval.lower;
    const double least = _enforceMinMax ? _range.lower : _interval.upper - _range.upper;
    _interval.lower = snapValue(qMin(qMax(mapPixelToInterval(position), least), _interval.upper));
    if (symmetric) {
        const double opposite = _interval.upper - (_interval.lower - before);
        const double limited = _enforceMinMax ? qMin(opposite, _range.upper) : opposite;
        _interval.upper = snapValue(qMax(limited, _interval.lower));
    }
    if (_interval.lower == _interval.upper) {
        _interval.lower -= leastLength();
        if (_interval.lower < _range.lower) {
            _interval = {_range.lower, _range.lower + leastLength()};
        }
    }
}

void ORVAIntervalSlider::dragUpperKnob(int position, bool symmetric)
{
    const double before = _interval.upper;
    const double most = _enforceMinMax ? _range.upper : _interval.lower + _range.upper;
    _interval.upper = snapValue(qMax(qMin(mapPixelToInterval(position - upperShift), most), _interval.lower));
    if (symmetric) {
        const double opposite = _interval.lower - (_interval.upper - before);
        const double limited = _enforceMinMax ? qMax(opposite, _range.lower) : opposite;
        _interval.lower = snapValue(qMin(limited, _interval.upper));
    }
    if (_interval.lower == _interval.upper) {
        _interval.upper += leastLength();
        if (_interval.upper > _range.upper) {
            _interval = {_range.upper - leastLength(), _range.upper};
        }
    }
}

void ORVAIntervalSlider::dragBar(int distance)
{
    const auto shift = [this](double by) {
        _running.lower += by;
        _running.upper += by;
    };
    shift(distance / zoomFactor());
    if (_enforceMinMax) {
        shift(qMin(0.0, _range.upper - _running.upper));
        shift(qMax(0.0, _range.lower - _running.lower));
    }
    _interval = {snapValue(_running.lower), snapValue(_running.upper)};
}

void ORVAIntervalSlider::keepCentreInRange()
{
    const double centre = (_interval.lower + _interval.upper) / 2;
    const double shift = qBound(_range.lower, centre, _range.upper) - centre;
    _interval = {_interval.lower + shift, _interval.upper + shift};
}

void ORVAIntervalSlider::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || _dragged == Part::None) {
        return;
    }
    _dragged = Part::None;
    update();
    const QPointer<ORVAIntervalSlider> alive(this);
    emit deactivated();
    if (alive && !_tracking) {
        reportChangesSince(_atPress);
    }
}

void ORVAIntervalSlider::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton) {
        reset();
    }
}

void ORVAIntervalSlider::wheelEvent(QWheelEvent* event)
{
    event->accept();
}

// --- the tool tip ----------------------------------------------------------------------------------------------------

QString ORVAIntervalSlider::tooltipString() const
{
    return QStringLiteral("[%1,%2]").arg(_interval.lower, 0, 'g', 6).arg(_interval.upper, 0, 'g', 6);
}

bool ORVAIntervalSlider::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) {
        return QWidget::event(event);
    }
    const QRect bar = sliderRect();
    if (bar.contains(static_cast<QHelpEvent*>(event)->pos())) {
        QToolTip::showText(mapToGlobal(bar.topLeft()), tooltipString(), this);
    }
    return true;
}

#include "moc_ORVAIntervalSlider.cpp"
