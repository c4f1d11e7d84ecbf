#include "ORVADoubleField.h"

#include "numberText.h"
#include "ORVAFieldValidator.h"

#include "kxValueCast.h"

ORVADoubleField::ORVADoubleField(QObject* parent) : ORVANumberField(parent) {}

double ORVADoubleField::value()
{
    updateValue();
    return _value;
}

void ORVADoubleField::setValue(double value)
{
    const double valid = validator() && has(NotifyEnabled) ? validator()->validate(value).toDouble() : value;
    _value = valid;
    notify();
}

double ORVADoubleField::floatValue()
{
    return value();
}

double ORVADoubleField::doubleValue()
{
    return value();
}

int ORVADoubleField::intValue()
{
    return kx::valueCast<int>(value());
}

void ORVADoubleField::setFloatValue(double value)
{
    setValue(value);
}

void ORVADoubleField::setDoubleValue(double value)
{
    setValue(value);
}

void ORVADoubleField::setIntValue(int value)
{
    setValue(value);
}

void ORVADoubleField::setStringValue(const QString& value)
{
    double number = 0;
    orvaScanNumbers(value, &number, 1);
    setValue(number);
}

QString ORVADoubleField::formattedStringValue(const QString& cformat)
{
    const double number = value();
    return orvaFormatted(cformat, number, internalStringValue());
}

QString ORVADoubleField::internalStringValue()
{
    return orvaNumberText(_value);
}

void ORVADoubleField::takeNumbers(const double* numbers, int)
{
    _value = *numbers;
}

#include "moc_ORVADoubleField.cpp"
