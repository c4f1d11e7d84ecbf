#pragma once

#include "ORVAFieldObserver.h"
#include "ORVAPressableControl.h"

class ORVANumberField;
class QtThumbWheel;

/// The tag "ThumbWheel": a wheel over the range of a number field, or over one turn of a rotation or an angle.
class ORVACONTROLS_EXPORT ORVAThumbWheelControl : public ORVAPressableControl
{
    Q_OBJECT
public:
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void fieldChanged();
    void valueChanged(int position);
    void minMaxChanged();
    void setIndicatorField() { indicatePressed(true); }
    void unsetIndicatorField() { indicatePressed(false); }
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    enum class Mode { Integer, Floating, Rotation };

    /// Null in the mode Rotation.
    ORVANumberField* numberField() const;
    void setOneTurn();
    double angle(int position) const;
    int positionOfField() const;

    QtThumbWheel* _wheel = nullptr;
    double _snap = 1;
    bool _automaticSnap = true;
    bool _updating = false;
    Mode _mode = Mode::Integer;
    /// The wheel's range is one turn and not the field's.
    bool _fixedRange = false;
    /// A floating-point field holds an angle.
    bool _rotationMode = false;
    double _minimum = 0;
    double _maximum = 0;
    ORVAFieldObserver _observer;
};
