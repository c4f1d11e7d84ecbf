#pragma once

#include "ORVARealField.h"

/// Holds a number of single precision.
class ORVAFIELDS_EXPORT ORVAFloatField : public ORVARealField
{
    Q_OBJECT

public:
    explicit ORVAFloatField(QObject* parent);

public slots:
    QString internalStringValue() override;

protected:
    double inPrecision(double value) const override;
};
