/*
 * Presents the first three of the base's four components and sets the fourth to 0.
 */
#include "ORVAVector3fField.h"

ORVAVector3fField::ORVAVector3fField(QObject* parent) : ORVAVectorField(parent, 3) {}

ORVAVec3f ORVAVector3fField::vec3Value()
{
    const ORVAVec4f& v = components();
    return {v[0], v[1], v[2]};
}

void ORVAVector3fField::setValue(const ORVAVec3f& value)
{
    store({value[0], value[1], value[2], 0.0});
}

void ORVAVector3fField::setValue(double x, double y, double z)
{
    store({x, y, z, 0.0});
}

void ORVAVector3fField::setValue(const QVariantList& value)
{
    // Entries after the third are ignored, and missing ones become 0.
    setVectorValue(value);
}

#include "moc_ORVAVector3fField.cpp"
