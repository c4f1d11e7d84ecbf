#pragma once

#include "ORVAVectorField.h"

/// Holds two numbers.
class ORVAFIELDS_EXPORT ORVAVector2fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector2fField(QObject* parent);

    ORVAVec2f vec2Value();
    void setValue(const ORVAVec2f& value);

public slots:
    // Again here: scripts find only the overloads of one class.
    void setValue(const QVariantList& value) override;
    void setValue(double x, double y);
};
