#include "ORVASliderWidget.h"

#include "ORVAFlagGuard.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"

#include <cmath>
#include <QHelpEvent>
#include <QToolTip>

namespace {
constexpr int positions = 10007;
constexpr int automaticSliderSteps = 1000;
} // namespace

ORVASliderWidget::ORVASliderWidget(
    ORVANumberField* field, Qt::Orientation orientation, const QString& format, QWidget* parent, const QString& name)
    : QSlider(orientation, parent), _field(field), _format(format)
{
    setObjectName(name);
    setRange(0, positions);
    setPageStep(0);
    init();
}

void ORVASliderWidget::init()
{
    connect(this, &QSlider::sliderPressed, this, &ORVASliderWidget::snapOn);
    connect(this, &QSlider::sliderReleased, this, &ORVASliderWidget::snapOff);
    if (!_field) {
        return;
    }
    // Not sliderMoved as well: it comes with valueChanged while the slider tracks, and too early when it doesn't.
    connect(this, &QSlider::valueChanged, this, &ORVASliderWidget::updateField);
    connect(_field, &ORVAField::minMaxValueChanged, this, &ORVASliderWidget::minMaxChanged);
    _observer.observe(_field, [this] { fieldChanged(); });
    minMaxChanged();
}

// --- positions and values --------------------------------------------------------------------------------------------

double ORVASliderWidget::valueOfPosition(int position) const
{
    return position >= positions ? _maximum : _minimum + range() * position / positions;
}

int ORVASliderWidget::positionOfValue(double value) const
{
    return range() == 0 ? 0 : int(qBound(0.0, (value - _minimum) / range(), 1.0) * positions);
}

double ORVASliderWidget::snapped(double value) const
{
    const double grid = _field->isIntegral() ? qMax(1.0, _snapValue) : _snapValue;
    if (grid <= 0 || value == _minimum || value == _maximum) {
        return value;
    }
    return _minimum + std::floor((value - _minimum) / grid + 0.5) * grid;
}

void ORVASliderWidget::updateField()
{
    if (!_field || _displaying || range() == 0) {
        return;
    }
    const QPointer<ORVASliderWidget> alive(this);
    const double value = snapped(valueOfPosition(this->value()));
    if (!_field->isIntegral()) {
        asUser(_field)->setDoubleValue(value);
    } else if (int(value) != _field->intValue()) {
        asUser(_field)->setIntValue(int(value));
    }
    if (alive && _field) {
        // The handle jumps to the grid, or to where the field's own limits put it.
        const ORVAFlagGuard displaying(this, _displaying);
        setValue(positionOfValue(_field->doubleValue()));
    }
}

void ORVASliderWidget::fieldChanged()
{
    if (!_field || _snapping) {
        return;
    }
    if (_field->isIntegral() && _field->intValue() == std::floor(valueOfPosition(value()) + 0.5)) {
        return;
    }
    const ORVAFlagGuard displaying(this, _displaying);
    setValue(positionOfValue(_field->doubleValue()));
}

void ORVASliderWidget::minMaxChanged()
{
    if (!_field) {
        return;
    }
    const double minimum = _field->minValue();
    const double maximum = _field->maxValue();
    setUsable(_isUsable);
    setAutomaticSnapValue(_automaticSnap);
    if (maximum > minimum) {
        _minimum = minimum;
        _maximum = maximum;
        updateSingleStep();
        if (_pageStepPercent != 0) {
            dsetAutoPageStep(_pageStepPercent);
        } else {
            dsetPageStep(_pageStepValue);
        }
        fieldChanged();
    }
}

void ORVASliderWidget::setUsable(bool on)
{
    _isUsable = on;
    setEnabled(on && (!_field || _field->maxValue() > _field->minValue()));
}

double ORVASliderWidget::dvalue() const
{
    return _field ? _field->doubleValue() : 0;
}

// --- steps -----------------------------------------------------------------------------------------------------------

void ORVASliderWidget::setSnapValue(double snap)
{
    _snapValue = snap;
    updateSingleStep();
}

void ORVASliderWidget::setAutomaticSnapValue(bool on)
{
    _automaticSnap = on;
    if (on && _field) {
        setSnapValue(_field->calcAutomaticSnapValue(automaticSliderSteps));
    }
}

/// An arrow key that moves the handle by less than the grid would leave the value where it was.
void ORVASliderWidget::updateSingleStep()
{
    const double grid = _field && _field->isIntegral() ? qMax(1.0, _snapValue) : _snapValue;
    setSingleStep(grid > 0 && range() > 0 ? int(qMin(grid / range(), 1.0) * positions) + 1 : 1);
}

void ORVASliderWidget::dsetPageStep(double step)
{
    _pageStepValue = step;
    _pageStepPercent = 0;
    const int page = _field && range() > 0 ? int(qMin(qAbs(step) / range(), 1.0) * positions) : 0;
    setPageStep(page > 0 ? qMax(page, singleStep()) : 0); // a tenth of few whole numbers is none
    setTickInterval(pageStep());
}

void ORVASliderWidget::dsetAutoPageStep(double percentOfRange)
{
    dsetPageStep(range() * percentOfRange / 100);
    _pageStepPercent = percentOfRange;
}

void ORVASliderWidget::stepUp()
{
    step(_pageStepValue);
}

void ORVASliderWidget::stepDown()
{
    step(-_pageStepValue);
}

void ORVASliderWidget::step(double distance)
{
    if (!_field) {
        return;
    }
    double value = _field->doubleValue() + distance;
    if (_field->hasMinValue()) {
        value = qMax(value, _field->minValue());
    }
    if (_field->hasMaxValue()) {
        value = qMin(value, _field->maxValue());
    }
    asUser(_field)->setDoubleValue(value);
}

void ORVASliderWidget::snapOn()
{
    _snapping = _snapValue != 0;
}

void ORVASliderWidget::snapOff()
{
    _snapping = false;
    // Without tracking, the new position becomes the value right after this.
    if (sliderPosition() == value()) {
        fieldChanged();
    }
}

// --- the tool tip ----------------------------------------------------------------------------------------------------

bool ORVASliderWidget::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip || !_field) {
        return QSlider::event(event);
    }
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), orvaNumberText(*_field, _format), this);
    return true;
}

#include "moc_ORVASliderWidget.cpp"
