#include "ORVABoolField.h"

#include "ORVABasics.h"

ORVABoolField::ORVABoolField(QObject* parent) : ORVAField(parent)
{
    mark(TakesNumbers, true);
}

bool ORVABoolField::value()
{
    updateValue();
    return _value;
}

bool ORVABoolField::boolValue()
{
    return value();
}

void ORVABoolField::setValue(bool value)
{
    _value = value;
    notify();
}

void ORVABoolField::setBoolValue(bool value)
{
    setValue(value);
}

void ORVABoolField::setStringValue(const QString& value)
{
    setValue(orvaValueIsTrue(value));
}

QString ORVABoolField::internalStringValue()
{
    return _value ? QStringLiteral("TRUE") : QStringLiteral("FALSE");
}

void ORVABoolField::takeNumbers(const double* numbers, int)
{
    _value = *numbers != 0;
}

#include "moc_ORVABoolField.cpp"
