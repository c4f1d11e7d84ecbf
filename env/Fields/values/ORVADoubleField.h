#pragma once

#include "ORVANumberField.h"

/// Holds a number of double precision.
class ORVAFIELDS_EXPORT ORVADoubleField : public ORVANumberField
{
    Q_OBJECT
    Q_PROPERTY(double value READ value WRITE setValue)

public:
    explicit ORVADoubleField(QObject* parent);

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
    QString internalStringValue() override;

protected:
    void takeNumbers(const double* numbers, int count) override;

private:
    double _value = 0;
};
