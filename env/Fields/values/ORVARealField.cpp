/*
 * Does the reading, checking and scanning for numbers with a fraction, and leaves rounding to
 * inPrecision of the subclass.
 */
#include "ORVARealField.h"

#include "numberText.h"
#include "ORVAFieldValidator.h"

#include "kxValueCast.h"

double ORVARealField::value()
{
    updateValue();
    return _value;
}

void ORVARealField::setValue(double value)
{
    const double valid = validator() && has(NotifyEnabled) ? validator()->validate(value).toDouble() : value;
    // Rounds after the validator, so that a corrected number is also kept in the field's
    // precision.
    _value = inPrecision(valid);
    notify();
}

double ORVARealField::floatValue()
{
    return value();
}

double ORVARealField::doubleValue()
{
    return value();
}

int ORVARealField::intValue()
{
    return kx::valueCast<int>(value());
}

void ORVARealField::setFloatValue(double value)
{
    setValue(value);
}

void ORVARealField::setDoubleValue(double value)
{
    setValue(value);
}

void ORVARealField::setIntValue(int value)
{
    setValue(value);
}

void ORVARealField::setStringValue(const QString& value)
{
    // This 0 is what gets stored if the scan writes nothing.
    double number = 0;
    orvaScanNumbers(value, &number, 1);
    setValue(number);
}

QString ORVARealField::formattedStringValue(const QString& cformat)
{
    // Updates the field before internalStringValue supplies the plain text.
    const double number = value();
    return orvaFormatted(cformat, number, internalStringValue());
}

void ORVARealField::takeNumbers(const double* numbers, int)
{
    // Rounds like setValue, but neither validates nor notifies.
    _value = inPrecision(*numbers);
}

#include "moc_ORVARealField.cpp"
