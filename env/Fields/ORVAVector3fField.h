/*
 * Adds access by ORVAVec3f and by three separate numbers to the vector field, keeping the
 * inherited setValue() overloads visible.
 */
#pragma once

#include "ORVAVectorField.h"

/// Holds three numbers.
class ORVAFIELDS_EXPORT ORVAVector3fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector3fField(QObject* parent);

    using ORVAVectorField::setValue;

    ORVAVec3f vec3Value();
    void setValue(const ORVAVec3f& value);

public slots:
    void setValue(double x, double y, double z);
};
