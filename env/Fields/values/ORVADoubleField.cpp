#include "ORVADoubleField.h"

#include "numberText.h"

ORVADoubleField::ORVADoubleField(QObject* parent) : ORVARealField(parent) {}

QString ORVADoubleField::internalStringValue()
{
    return orvaNumberText(_value);
}

double ORVADoubleField::inPrecision(double value) const
{
    return value;
}

#include "moc_ORVADoubleField.cpp"
