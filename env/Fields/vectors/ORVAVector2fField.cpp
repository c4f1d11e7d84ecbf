/*
 * Presents the base's four components as a pair and sets the other two to 0.
 */
#include "ORVAVector2fField.h"

// The 2 keeps the base's lists and texts to the first two components.
ORVAVector2fField::ORVAVector2fField(QObject* parent) : ORVAVectorField(parent, 2) {}

ORVAVec2f ORVAVector2fField::vec2Value()
{
    const ORVAVec4f& v = components();
    return {v[0], v[1]};
}

void ORVAVector2fField::setValue(const ORVAVec2f& value)
{
    store({value[0], value[1], 0.0, 0.0});
}

void ORVAVector2fField::setValue(double x, double y)
{
    store({x, y, 0.0, 0.0});
}

void ORVAVector2fField::setValue(const QVariantList& value)
{
    setVectorValue(value);
}

#include "moc_ORVAVector2fField.cpp"
