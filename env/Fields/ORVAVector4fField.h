/*
 * Adds access by ORVAVec4f and by four separate numbers to the vector field, keeping the inherited
 * setValue() overloads visible.
 */
#pragma once

#include "ORVAVectorField.h"

/// Holds four numbers.
class ORVAFIELDS_EXPORT ORVAVector4fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector4fField(QObject* parent);

    using ORVAVectorField::setValue;

    ORVAVec4f vec4Value();
    void setValue(const ORVAVec4f& value);

public slots:
    void setValue(double a, double b, double c, double d);
};
