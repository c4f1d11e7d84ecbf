#pragma once

#include "ORVARealField.h"

/// Holds a number of double precision.
class ORVAFIELDS_EXPORT ORVADoubleField : public ORVARealField
{
    Q_OBJECT

public:
    explicit ORVADoubleField(QObject* parent);

public slots:
    QString internalStringValue() override;

protected:
    double inPrecision(double value) const override;
};
