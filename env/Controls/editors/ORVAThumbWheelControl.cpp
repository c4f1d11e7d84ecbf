#include "ORVAThumbWheelControl.h"

#include "ORVAFlagGuard.h"
#include "ORVAMessage.h"
#include "ORVANumberField.h"
#include "ORVARotationField.h"
#include "QtThumbWheel.h"

#include <cmath>
#include <QMouseEvent>

namespace {

constexpr int floatingPositions = 1 << 30;
/// Sixteenths of a degree.
constexpr int positionsPerTurn = 5760;
constexpr double turn = 2 * 3.14159265358979323846;
constexpr int automaticWheelSteps = 100;

} // namespace

void ORVAThumbWheelControl::setup(QWidget* parent)
{
    static const QString* const directionTag = ORVATree::constString("direction");

    ORVAField* const field = lookupField(_tree);
    if (auto* number = qobject_cast<ORVANumberField*>(field)) {
        _mode = number->isIntegral() ? Mode::Integer : Mode::Floating;
        _field = field;
    } else if (qobject_cast<ORVARotationField*>(field)) {
        _mode = Mode::Rotation;
        _field = field;
        setOneTurn();
    } else if (field) {
        orvaSemanticError(_tree) << "Field must be an integer, float, double or rotation";
    }

    ORVATree* const direction = constFindLocal(directionTag);
    const bool vertical = direction && direction->getValue().compare("vertical", Qt::CaseInsensitive) == 0;
    _expandX = direction;
    _expandY = !direction;
    _wheel = new QtThumbWheel(parent);
    _wheel->setOrientation(vertical ? Qt::Vertical : Qt::Horizontal);
    _wheel->installEventFilter(this);
    _widget = _wheel;
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        connect(_field, &ORVAField::minMaxValueChanged, this, &ORVAThumbWheelControl::minMaxChanged);
        connect(_wheel, &QtThumbWheel::valueChanged, this, &ORVAThumbWheelControl::valueChanged);
    }
}

void ORVAThumbWheelControl::setupTypicalTags()
{
    static const QString* const snapTag = ORVATree::constString("snap");
    static const QString* const trackingTag = ORVATree::constString("tracking");
    static const QString* const rotationModeTag = ORVATree::constString("rotationMode");
    static const QString* const wrapsAroundTag = ORVATree::constString("wrapsAround");
    static const QString* const ratioTag = ORVATree::constString("ratio");

    if (ORVATree* snap = constFindLocal(snapTag)) {
        _snap = snap->doubleValue();
        _automaticSnap = false;
    }
    if (ORVATree* tracking = constFindLocal(trackingTag)) {
        _wheel->setTracking(tracking->boolValue());
    }
    if (ORVATree* rotationMode = constFindLocal(rotationModeTag); rotationMode && rotationMode->boolValue()) {
        _rotationMode = true;
        setOneTurn();
    }
    if (ORVATree* wrapsAround = constFindLocal(wrapsAroundTag)) {
        _wheel->setWrapsAround(wrapsAround->boolValue());
    }
    if (ORVATree* ratio = constFindLocal(ratioTag)) {
        _wheel->setTransmissionRatio(ratio->doubleValue());
    }
    readIndicatorField();
    minMaxChanged();
    fieldChanged();
}

void ORVAThumbWheelControl::setOneTurn()
{
    _fixedRange = true;
    _minimum = 0;
    _maximum = positionsPerTurn - 1;
    _snap = 1;
}

ORVANumberField* ORVAThumbWheelControl::numberField() const
{
    return qobject_cast<ORVANumberField*>(_field);
}

void ORVAThumbWheelControl::minMaxChanged()
{
    if (!_field) {
        return;
    }
    ORVANumberField* const number = numberField();
    if (!_fixedRange) {
        _minimum = number->minValue();
        _maximum = number->maxValue();
        if (_automaticSnap) {
            _snap = number->calcAutomaticSnapValue(automaticWheelSteps);
        }
    }
    // The wheel moves into its new range by itself, which is no wish of the user.
    const ORVAFlagGuard updating(this, _updating);
    if (_mode == Mode::Floating && !_rotationMode) {
        _wheel->setRange(0, floatingPositions);
    } else {
        _wheel->setRange(int(_minimum), int(_minimum == _maximum ? _minimum + 1 : _maximum));
    }
    _wheel->setValue(positionOfField());
}

double ORVAThumbWheelControl::angle(int position) const
{
    return position * turn / positionsPerTurn;
}

int ORVAThumbWheelControl::positionOfField() const
{
    ORVANumberField* const number = numberField();
    if (_mode == Mode::Integer) {
        return number->intValue();
    }
    if (_mode == Mode::Rotation || _rotationMode) {
        const double value = number ? number->doubleValue() : static_cast<ORVARotationField*>(_field.data())->value(3);
        return int(qBound(-1.0, value / turn, 1.0) * positionsPerTurn);
    }
    const double range = _maximum - _minimum;
    return range == 0 ? 0 : int(qBound(0.0, (number->doubleValue() - _minimum) / range, 1.0) * floatingPositions);
}

void ORVAThumbWheelControl::fieldChanged()
{
    if (_field && !_updating) {
        const ORVAFlagGuard updating(this, _updating);
        _wheel->setValue(positionOfField());
    }
}

void ORVAThumbWheelControl::valueChanged(int position)
{
    if (_updating || !_field || _minimum == _maximum) {
        return;
    }
    const ORVAFlagGuard updating(this, _updating);
    _field->setChangedFromGUI(true);
    if (_mode == Mode::Integer) {
        const int snap = qMax(1, int(_snap));
        numberField()->setIntValue(position / snap * snap);
    } else if (_mode == Mode::Rotation) {
        auto* const rotation = static_cast<ORVARotationField*>(_field.data());
        rotation->setValue(rotation->value(0), rotation->value(1), rotation->value(2), angle(position));
    } else if (_rotationMode) {
        numberField()->setDoubleValue(angle(position));
    } else {
        const double value = _minimum + double(position) / floatingPositions * (_maximum - _minimum);
        numberField()->setDoubleValue(_snap > 0 ? std::floor(value / _snap + 0.5) * _snap : value);
    }
}

bool ORVAThumbWheelControl::eventFilter(QObject* watched, QEvent* event)
{
    // Scripts can call this, too.
    if (!event) {
        return false;
    }
    const bool isPress = event->type() == QEvent::MouseButtonPress;
    if ((isPress || event->type() == QEvent::MouseButtonRelease) &&
        static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton) {
        indicatePressed(isPress);
    }
    return ORVAPressableControl::eventFilter(watched, event);
}

#include "moc_ORVAThumbWheelControl.cpp"
