/*
 * Adds access by ORVAVec2f and by two separate numbers to the vector field, keeping the inherited
 * setValue() overloads visible.
 */
#pragma once

#include "ORVAVectorField.h"

/// Holds two numbers.
class ORVAFIELDS_EXPORT ORVAVector2fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector2fField(QObject* parent);

    using ORVAVectorField::setValue;

    ORVAVec2f vec2Value();
    void setValue(const ORVAVec2f& value);

public slots:
    void setValue(double x, double y);
};
