/*
 * Stores one int and leads the typed setters through setValue, which asks the validator, stores
 * and notifies.
 */
#include "ORVAIntegerField.h"

#include "numberText.h"
#include "ORVAFieldValidator.h"

#include "kxValueCast.h"

ORVAIntegerField::ORVAIntegerField(QObject* parent) : ORVANumberField(parent) {}

int ORVAIntegerField::value()
{
    updateValue();
    return _value;
}

void ORVAIntegerField::setValue(int value)
{
    // With NotifyEnabled off, the number is stored as given, even outside the limits.
    _value = validator() && has(NotifyEnabled) ? validator()->validate(value).toInt() : value;
    notify();
}

bool ORVAIntegerField::isIntegral()
{
    return true;
}

double ORVAIntegerField::floatValue()
{
    return value();
}

double ORVAIntegerField::doubleValue()
{
    return value();
}

int ORVAIntegerField::intValue()
{
    return value();
}

void ORVAIntegerField::setFloatValue(double value)
{
    setDoubleValue(value);
}

void ORVAIntegerField::setDoubleValue(double value)
{
    setValue(kx::valueCast<int>(value));
}

void ORVAIntegerField::setIntValue(int value)
{
    setValue(value);
}

void ORVAIntegerField::setStringValue(const QString& value)
{
    // "0x1F" gives 31; hex digits that are invalid or too large for an int give 0.
    setValue(value.startsWith(QLatin1String("0x")) ? value.mid(2).toInt(nullptr, 16) : orvaScanInteger(value));
}

QString ORVAIntegerField::formattedStringValue(const QString& cformat)
{
    // Called first because internalStringValue reads _value without updateValue.
    const int number = value();
    return orvaFormatted(cformat, number, internalStringValue());
}

QString ORVAIntegerField::internalStringValue()
{
    return QString::number(_value);
}

void ORVAIntegerField::takeNumbers(const double* numbers, int)
{
    // Takes the first number only and neither validates nor notifies.
    _value = kx::valueCast<int>(*numbers);
}

#include "moc_ORVAIntegerField.cpp"
