#pragma once

#include "ORVAField.h"

class ORVAMinMaxValidator;

/// Base of the fields that hold one number, with optional limits.
class ORVAFIELDS_EXPORT ORVANumberField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVANumberField(QObject* parent);

public slots:
    virtual bool isIntegral();
    virtual double floatValue() = 0;
    virtual double doubleValue() = 0;
    virtual int intValue() = 0;
    virtual void setFloatValue(double value) = 0;
    virtual void setDoubleValue(double value) = 0;
    virtual void setIntValue(int value) = 0;

    /// The last limit that was set, also when it is no longer in force; 0 without one.
    double minValue();
    double maxValue();
    bool hasMinValue();
    bool hasMaxValue();
    void setMinValue(double min);
    void setMaxValue(double max);
    void setMinMaxValue(double min, double max);
    /// The limit follows the value of that field.
    void setMinField(ORVANumberField* min);
    void setMaxField(ORVANumberField* max);
    void removeMinValue();
    void removeMaxValue();
    void removeMinMaxValue();
    /// A power of ten that goes about steps times into the range.
    double calcAutomaticSnapValue(int steps);

    /// cformat is a printf format with one number in it ("%.2f mm"); any other format gives the plain text.
    virtual QString formattedStringValue(const QString& cformat) = 0;

public:
    /// Whether formattedStringValue follows this format, for fields of whole numbers or for others.
    static bool isValidFormat(const QString& cformat, bool integral);
    /// Whether its limits, if there are any, hold for values and not only for sliders.
    bool clampsValues();
    /// Many people write 1.5 as "1,5". What they type or paste, as setStringValue reads it.
    static QString withDecimalPoint(const QString& typed);

    void updateStateFromField(ORVAField* field) override;

protected:
    ORVAMinMaxValidator* ensureMinMaxValidator();

private:
    ORVAMinMaxValidator* minMaxValidator();
};
