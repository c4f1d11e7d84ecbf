#include "ORVAFloatField.h"

#include "numberText.h"
#include "ORVAFieldValidator.h"

#include "kxValueCast.h"

ORVAFloatField::ORVAFloatField(QObject* parent) : ORVANumberField(parent) {}

double ORVAFloatField::value()
{
    updateValue();
    return _value;
}

void ORVAFloatField::setValue(double value)
{
    const double valid = validator() && has(NotifyEnabled) ? validator()->validate(value).toDouble() : value;
    _value = kx::valueCast<float>(valid);
    notify();
}

double ORVAFloatField::floatValue()
{
    return value();
}

double ORVAFloatField::doubleValue()
{
    return value();
}

int ORVAFloatField::intValue()
{
    return kx::valueCast<int>(value());
}

void ORVAFloatField::setFloatValue(double value)
{
    setValue(value);
}

void ORVAFloatField::setDoubleValue(double value)
{
    setValue(value);
}

void ORVAFloatField::setIntValue(int value)
{
    setValue(value);
}

void ORVAFloatField::setStringValue(const QString& value)
{
    double number = 0;
    orvaScanNumbers(value, &number, 1);
    setValue(number);
}

QString ORVAFloatField::formattedStringValue(const QString& cformat)
{
    const double number = value();
    return orvaFormatted(cformat, number, internalStringValue());
}

QString ORVAFloatField::internalStringValue()
{
    return QString::number(double(_value), 'g', 10);
}

void ORVAFloatField::takeNumbers(const double* numbers, int)
{
    _value = kx::valueCast<float>(*numbers);
}

#include "moc_ORVAFloatField.cpp"
