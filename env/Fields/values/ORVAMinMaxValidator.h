#pragma once

#include "ORVAFieldValidator.h"

class ORVANumberField;

/// Keeps a number field within an optional minimum and maximum, each a fixed value or that of another number field.
class ORVAFIELDS_EXPORT ORVAMinMaxValidator : public ORVAFieldValidator
{
    Q_OBJECT

public:
    explicit ORVAMinMaxValidator(QObject* parent);
    ~ORVAMinMaxValidator() override;

signals:
    void minValueChanged(bool set, double value);
    void maxValueChanged(bool set, double value);
    void minFieldSet(ORVANumberField* field);
    void maxFieldSet(ORVANumberField* field);

public slots:
    void setMinValue(double min);
    void setMaxValue(double max);
    /// The limit follows that field until it is set otherwise or the field is deleted.
    void setMinField(ORVANumberField* min);
    void setMaxField(ORVANumberField* max);
    void unsetMin();
    void unsetMax();
    /// The last value of the limit, also when it is no longer in force.
    double minValue() const;
    double maxValue() const;
    bool hasMin() const;
    bool hasMax() const;
    QVariant validate(const QVariant& value, bool* changed = nullptr) override;
    void validate() override;
    /// Takes over v's limits and follows their later changes.
    void connectFrom(ORVAMinMaxValidator* v);
    void minFieldChanged();
    void maxFieldChanged();
    void minFieldDestroyed();
    void maxFieldDestroyed();
    void updateMinValue(bool set, double v);
    void updateMaxValue(bool set, double v);

public:
    /// Off, the limits are only where sliders end, and every value stays.
    void setClamps(bool on);
    bool clamps() const { return _clamps; }

private:
    /// Also the observer of its field, so that one field can be both limits.
    struct Limit
    {
        ORVAMinMaxValidator* validator;
        ORVANumberField* field = nullptr;
        double value = 0.0;
        bool inForce = false;
    };

    static void minFieldChangedCB(void* user, ORVAField* field);
    static void maxFieldChangedCB(void* user, ORVAField* field);
    void stopFollowing(Limit& limit);
    void informField();

    Limit _min{this};
    Limit _max{this};
    bool _clamps = true;
};
