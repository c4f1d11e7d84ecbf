/*
 * Gives a whole number the interface of the number fields, so that limits and other callers can
 * handle it as a double.
 */
#pragma once

#include "ORVANumberField.h"

/// Holds a 32-bit integer.
class ORVAFIELDS_EXPORT ORVAIntegerField : public ORVANumberField
{
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue)

public:
    explicit ORVAIntegerField(QObject* parent);

public slots:
    // Runs updateValue before it returns the stored number.
    int value();
    void setValue(int value);
    bool isIntegral() override;
    double floatValue() override;
    double doubleValue() override;
    int intValue() override;
    void setFloatValue(double value) override;
    void setDoubleValue(double value) override;
    void setIntValue(int value) override;
    void setStringValue(const QString& value) override;
    QString formattedStringValue(const QString& cformat) override;
    QString internalStringValue() override;

protected:
    // Needs at least one number, as count is not checked.
    void takeNumbers(const double* numbers, int count) override;

private:
    int _value = 0;
};
