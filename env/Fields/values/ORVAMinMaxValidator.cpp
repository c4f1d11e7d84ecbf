/*
 * Clamps the value of a number field between two limits, each a fixed number or the current value
 * of another field. A limit's setter first stops following an earlier field, then records the
 * limit, checks the field's present value and tells the listeners. A followed field reports its
 * changes through an observer callback and its end through Qt's destroyed signal. With
 * connectFrom, the signals of one validator drive the setters of another.
 */
#include "ORVAMinMaxValidator.h"

#include "ORVANumberField.h"

#include <QPointer>

// Checking the field's value runs its observers, which may delete the field and this validator with it.

ORVAMinMaxValidator::ORVAMinMaxValidator(QObject* parent) : ORVAFieldValidator(parent) {}

ORVAMinMaxValidator::~ORVAMinMaxValidator()
{
    // The followed fields hold the addresses of _min and _max as observers, so they must let go
    // before these members vanish.
    stopFollowing(_min);
    stopFollowing(_max);
}

double ORVAMinMaxValidator::minValue() const
{
    return _min.value;
}

double ORVAMinMaxValidator::maxValue() const
{
    return _max.value;
}

bool ORVAMinMaxValidator::hasMin() const
{
    return _min.inForce;
}

bool ORVAMinMaxValidator::hasMax() const
{
    return _max.inForce;
}

QVariant ORVAMinMaxValidator::validate(const QVariant& value, bool* changed)
{
    const double number = value.toDouble();
    // Reads followed fields afresh, so that the check does not depend on their change callback
    // having run.
    for (Limit* limit : {&_min, &_max}) {
        if (limit->field) {
            limit->value = limit->field->doubleValue();
        }
    }

    // A value within the limits goes back as it came, with its own type; a corrected one is a
    // double.
    QVariant result = value;
    // NaN compares false with both limits and passes unchanged.
    const bool isBelow = _clamps && _min.inForce && number < _min.value;
    const bool isAbove = _clamps && _max.inForce && number > _max.value;
    if (isBelow) {
        result = _min.value;
    }
    // Tested last, so the maximum wins if the limits cross: with minimum 10 and maximum 5, a 7
    // breaks both and becomes 5.
    if (isAbove) {
        result = _max.value;
    }
    if (changed) {
        *changed = isBelow || isAbove;
    }
    return result;
}

void ORVAMinMaxValidator::validate()
{
    auto* const number = qobject_cast<ORVANumberField*>(field());
    if (!number || !isActive()) {
        return;
    }
    bool changed = false;
    // Only the flag counts here. With a maximum of 10 and a value of 12 it is true, and setting 12
    // again lets the setter, while NotifyEnabled is on, store 10.
    validate(number->doubleValue(), &changed);
    // The field's own setter stores the corrected value.
    if (changed) {
        number->setDoubleValue(number->doubleValue());
    }
}

void ORVAMinMaxValidator::informField()
{
    if (field()) {
        field()->emitMinMaxValueChanged();
    }
}

void ORVAMinMaxValidator::stopFollowing(Limit& limit)
{
    if (!limit.field) {
        return;
    }
    limit.field->removeObserver(&limit);
    // Only the slot of this limit is disconnected, so a field that serves as both limits still
    // reports its end to the other one.
    QObject::disconnect(
        limit.field, &QObject::destroyed, this,
        &limit == &_min ? &ORVAMinMaxValidator::minFieldDestroyed : &ORVAMinMaxValidator::maxFieldDestroyed);
    limit.field = nullptr;
}

void ORVAMinMaxValidator::setMinValue(double min)
{
    // The check, the signal and informField can each run code that deletes this object, so self is
    // tested before going on.
    const QPointer<ORVAMinMaxValidator> self(this);
    if (_min.field) {
        // Otherwise the old field's next change would overwrite the fixed number. Listeners get an
        // unset signal before the new value.
        unsetMin();
    }
    _min.value = min;
    _min.inForce = true;
    validate();
    if (self) {
        emit minValueChanged(true, min);
    }
    if (self) {
        informField();
    }
}

void ORVAMinMaxValidator::setMaxValue(double max)
{
    const QPointer<ORVAMinMaxValidator> self(this);
    if (_max.field) {
        unsetMax();
    }
    _max.value = max;
    _max.inForce = true;
    validate();
    if (self) {
        emit maxValueChanged(true, max);
    }
    if (self) {
        informField();
    }
}

void ORVAMinMaxValidator::setMinField(ORVANumberField* min)
{
    const QPointer<ORVAMinMaxValidator> self(this);
    if (_min.field) {
        unsetMin();
    }
    // Null ends the following of a field and its limit, but leaves a fixed limit in force.
    if (!min) {
        return;
    }
    _min.field = min;
    _min.value = min->doubleValue();
    // The address of _min identifies this observer and leads the static callback back to the
    // validator.
    min->addObserver(&_min, minFieldChangedCB);
    connect(min, &QObject::destroyed, this, &ORVAMinMaxValidator::minFieldDestroyed);
    _min.inForce = true;
    validate();
    if (self) {
        emit minFieldSet(min);
    }
}

void ORVAMinMaxValidator::setMaxField(ORVANumberField* max)
{
    const QPointer<ORVAMinMaxValidator> self(this);
    if (_max.field) {
        unsetMax();
    }
    if (!max) {
        return;
    }
    _max.field = max;
    _max.value = max->doubleValue();
    max->addObserver(&_max, maxFieldChangedCB);
    connect(max, &QObject::destroyed, this, &ORVAMinMaxValidator::maxFieldDestroyed);
    _max.inForce = true;
    validate();
    if (self) {
        emit maxFieldSet(max);
    }
}

void ORVAMinMaxValidator::unsetMin()
{
    // Only the force of the limit ends; its number stays for minValue, though the signal carries
    // 0.
    _min.inForce = false;
    stopFollowing(_min);
    informField();
    emit minValueChanged(false, 0.0);
}

void ORVAMinMaxValidator::unsetMax()
{
    _max.inForce = false;
    stopFollowing(_max);
    informField();
    emit maxValueChanged(false, 0.0);
}

void ORVAMinMaxValidator::setClamps(bool on)
{
    _clamps = on;
    // Switching on corrects a value that is outside the limits at once; switching off changes no
    // number.
    validate();
}

void ORVAMinMaxValidator::minFieldDestroyed()
{
    // No longer a field that could forget its observer.
    _min.field = nullptr;
    unsetMin();
}

void ORVAMinMaxValidator::maxFieldDestroyed()
{
    _max.field = nullptr;
    unsetMax();
}

void ORVAMinMaxValidator::minFieldChangedCB(void* user, ORVAField*)
{
    // user is the Limit that was passed to addObserver.
    static_cast<Limit*>(user)->validator->minFieldChanged();
}

void ORVAMinMaxValidator::maxFieldChangedCB(void* user, ORVAField*)
{
    static_cast<Limit*>(user)->validator->maxFieldChanged();
}

void ORVAMinMaxValidator::minFieldChanged()
{
    if (!_min.field) {
        return;
    }
    _min.value = _min.field->doubleValue();
    informField();
    // Comes last because the observers it runs may delete this validator.
    validate();
}

void ORVAMinMaxValidator::maxFieldChanged()
{
    if (!_max.field) {
        return;
    }
    _max.value = _max.field->doubleValue();
    informField();
    validate();
}

void ORVAMinMaxValidator::updateMinValue(bool set, double v)
{
    // The number that comes with an unset signal is ignored.
    if (set) {
        setMinValue(v);
    } else {
        unsetMin();
    }
}

void ORVAMinMaxValidator::updateMaxValue(bool set, double v)
{
    if (set) {
        setMaxValue(v);
    } else {
        unsetMax();
    }
}

void ORVAMinMaxValidator::connectFrom(ORVAMinMaxValidator* v)
{
    // Copied once, as setClamps emits no signal that could carry later switches.
    _clamps = v->_clamps;
    if (v->hasMin()) {
        setMinValue(v->minValue());
    }
    if (v->hasMax()) {
        setMaxValue(v->maxValue());
    }
    // The field itself is followed too, because v emits no minValueChanged when that field's value
    // changes.
    if (v->_min.field) {
        setMinField(v->_min.field);
    }
    if (v->_max.field) {
        setMaxField(v->_max.field);
    }
    connect(v, &ORVAMinMaxValidator::minValueChanged, this, &ORVAMinMaxValidator::updateMinValue);
    connect(v, &ORVAMinMaxValidator::maxValueChanged, this, &ORVAMinMaxValidator::updateMaxValue);
    connect(v, &ORVAMinMaxValidator::minFieldSet, this, &ORVAMinMaxValidator::setMinField);
    connect(v, &ORVAMinMaxValidator::maxFieldSet, this, &ORVAMinMaxValidator::setMaxField);
}

#include "moc_ORVAMinMaxValidator.cpp"
