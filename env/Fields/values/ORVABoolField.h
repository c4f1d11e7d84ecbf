#pragma once

#include "ORVAField.h"

/// Holds a flag; its text is "TRUE" or "FALSE".
class ORVAFIELDS_EXPORT ORVABoolField : public ORVAField
{
    Q_OBJECT
    Q_PROPERTY(bool value READ value WRITE setValue)

public:
    explicit ORVABoolField(QObject* parent);

public slots:
    bool value();
    bool boolValue();
    void setValue(bool value);
    void setBoolValue(bool value);
    /// True for "true", "yes", "1" and "on" in any case, false for everything else.
    void setStringValue(const QString& value) override;
    QString internalStringValue() override;

protected:
    void takeNumbers(const double* numbers, int count) override;

private:
    bool _value = false;
};
