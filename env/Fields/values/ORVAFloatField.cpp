/*
 * Keeps its number as a float would and writes it as text with up to ten significant digits.
 */
#include "ORVAFloatField.h"

#include "kxValueCast.h"

ORVAFloatField::ORVAFloatField(QObject* parent) : ORVARealField(parent) {}

QString ORVAFloatField::internalStringValue()
{
    return QString::number(_value, 'g', 10);
}

double ORVAFloatField::inPrecision(double value) const
{
    return kx::valueCast<float>(value);
}

#include "moc_ORVAFloatField.cpp"
