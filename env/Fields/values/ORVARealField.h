#pragma once

#include "ORVANumberField.h"

/// Base of the fields that hold a number with a fraction, each in its own precision.
class ORVAFIELDS_EXPORT ORVARealField : public ORVANumberField
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue)

public slots:
    double value();
    void setValue(double value);
    double floatValue() override;
    double doubleValue() override;
    int intValue() override;
    void setFloatValue(double value) override;
    void setDoubleValue(double value) override;
    void setIntValue(int value) override;
    void setStringValue(const QString& value) override;
    QString formattedStringValue(const QString& cformat) override;

protected:
    using ORVANumberField::ORVANumberField;

    void takeNumbers(const double* numbers, int count) override;
    /// The value as this field's precision keeps it.
    virtual double inPrecision(double value) const = 0;

    double _value = 0;
};
