/*
 * Manages the limits of a number field through a min-max validator, which is made when a limit is
 * first set. Queries create none and answer for a field without limits instead: 0, false, and true
 * for clamping. Storing and converting the number is left to the subclasses.
 */
#include "ORVANumberField.h"

#include "numberText.h"
#include "ORVAMinMaxValidator.h"

#include <cmath>

ORVANumberField::ORVANumberField(QObject* parent) : ORVAField(parent)
{
    mark(TakesNumbers, true);
}

bool ORVANumberField::isIntegral()
{
    return false;
}

ORVAMinMaxValidator* ORVANumberField::minMaxValidator()
{
    ORVAFieldValidator* const present = validator();
    // Compares the exact class, so even a subclass of ORVAMinMaxValidator does not count, and
    // ensureMinMaxValidator sets a new validator in its place.
    const bool isMinMax = present && present->metaObject() == &ORVAMinMaxValidator::staticMetaObject;
    return isMinMax ? static_cast<ORVAMinMaxValidator*>(present) : nullptr;
}

ORVAMinMaxValidator* ORVANumberField::ensureMinMaxValidator()
{
    if (!minMaxValidator()) {
        setValidator(new ORVAMinMaxValidator(this));
    }
    return minMaxValidator();
}

double ORVANumberField::minValue()
{
    const ORVAMinMaxValidator* const limits = minMaxValidator();
    return limits ? limits->minValue() : 0.0;
}

double ORVANumberField::maxValue()
{
    const ORVAMinMaxValidator* const limits = minMaxValidator();
    return limits ? limits->maxValue() : 0.0;
}

bool ORVANumberField::hasMinValue()
{
    const ORVAMinMaxValidator* const limits = minMaxValidator();
    return limits && limits->hasMin();
}

bool ORVANumberField::hasMaxValue()
{
    const ORVAMinMaxValidator* const limits = minMaxValidator();
    return limits && limits->hasMax();
}

bool ORVANumberField::clampsValues()
{
    const ORVAMinMaxValidator* const limits = minMaxValidator();
    return !limits || limits->clamps();
}

void ORVANumberField::setMinValue(double min)
{
    ensureMinMaxValidator()->setMinValue(min);
}

void ORVANumberField::setMaxValue(double max)
{
    ensureMinMaxValidator()->setMaxValue(max);
}

void ORVANumberField::setMinMaxValue(double min, double max)
{
    // Setting the minimum can run observers that delete this field, so the maximum is set only if
    // it is still alive.
    const Watch watch(this);
    setMinValue(min);
    if (watch.alive()) {
        setMaxValue(max);
    }
}

void ORVANumberField::setMinField(ORVANumberField* min)
{
    ensureMinMaxValidator()->setMinField(min);
}

void ORVANumberField::setMaxField(ORVANumberField* max)
{
    ensureMinMaxValidator()->setMaxField(max);
}

void ORVANumberField::removeMinValue()
{
    // Without a validator there is no limit to remove, and none is made just for that.
    if (validator()) {
        ensureMinMaxValidator()->unsetMin();
    }
}

void ORVANumberField::removeMaxValue()
{
    if (validator()) {
        ensureMinMaxValidator()->unsetMax();
    }
}

void ORVANumberField::removeMinMaxValue()
{
    removeValidator();
}

double ORVANumberField::calcAutomaticSnapValue(int steps)
{
    const double range = std::fabs(maxValue() - minValue());
    // Rounds down to a power of ten: 0 to 500 in 20 steps is 25 each, which gives 10; 0 to 5 in
    // 100 steps is 0.05, which gives 0.01. An empty range or a step count of 0 or less gives 0.
    const double step = range > 0 && steps > 0 ? std::pow(10.0, std::floor(std::log10(range / steps))) : 0.0;
    if (!isIntegral()) {
        return step;
    }
    // Whole numbers cannot move by less than 1; the rounding removes a small error that pow may
    // leave.
    return step < 1 ? 1.0 : std::floor(step + 0.5);
}

bool ORVANumberField::isValidFormat(const QString& cformat, bool integral)
{
    return orvaIsNumberFormat(cformat, integral);
}

QString ORVANumberField::withDecimalPoint(const QString& typed)
{
    // With more separators some of them group the digits, and nobody knows which.
    const bool isDecimalComma = typed.count(QLatin1Char(',')) == 1 && !typed.contains(QLatin1Char('.'));
    // "1,5" becomes "1.5", and so does "1,234" become "1.234"; "1,234,567" and "1,234.5" stay as
    // typed.
    return isDecimalComma ? QString(typed).replace(QLatin1Char(','), QLatin1Char('.')) : typed;
}

void ORVANumberField::updateStateFromField(ORVAField* field)
{
    auto* const source = qobject_cast<ORVANumberField*>(field);
    // A validator that is already set stays as it is; otherwise the source's limits are taken
    // over, with their later changes.
    if (!validator() && source && source->minMaxValidator()) {
        ensureMinMaxValidator()->connectFrom(source->minMaxValidator());
    }
}

#include "moc_ORVANumberField.cpp"
