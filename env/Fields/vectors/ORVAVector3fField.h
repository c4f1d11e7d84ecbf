#pragma once

#include "ORVAVectorField.h"

/// Holds three numbers.
class ORVAFIELDS_EXPORT ORVAVector3fField : public ORVAVectorField
{
    Q_OBJECT

public:
    explicit ORVAVector3fField(QObject* parent);

    ORVAVec3f vec3Value();
    void setValue(const ORVAVec3f& value);

public slots:
    // Again here: scripts find only the overloads of one class.
    void setValue(const QVariantList& value) override;
    void setValue(double x, double y, double z);
};
