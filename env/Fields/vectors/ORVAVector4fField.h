#pragma once

#include "ORVAVectorField.h"

/// Holds four numbers.
class ORVAFIELDS_EXPORT ORVAVector4fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector4fField(QObject* parent);

    ORVAVec4f vec4Value();
    void setValue(const ORVAVec4f& value);

public slots:
    // Again here: scripts find only the overloads of one class.
    void setValue(const QVariantList& value) override;
    void setValue(double a, double b, double c, double d);
};
