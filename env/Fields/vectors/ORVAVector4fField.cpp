/*
 * Presents all four components of the base, with none left over to fill.
 */
#include "ORVAVector4fField.h"

ORVAVector4fField::ORVAVector4fField(QObject* parent) : ORVAVectorField(parent, 4) {}

ORVAVec4f ORVAVector4fField::vec4Value()
{
    // Returns a copy, which later changes to the field do not reach.
    return components();
}

void ORVAVector4fField::setValue(const ORVAVec4f& value)
{
    store(value);
}

void ORVAVector4fField::setValue(double a, double b, double c, double d)
{
    store({a, b, c, d});
}

void ORVAVector4fField::setValue(const QVariantList& value)
{
    setVectorValue(value);
}

#include "moc_ORVAVector4fField.cpp"
