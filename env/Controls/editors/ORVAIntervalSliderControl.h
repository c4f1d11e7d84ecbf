#pragma once

#include "ORVAFieldObserver.h"
#include "ORVANumberField.h"
#include "ORVAPressableControl.h"

class ORVAIntervalSlider;

/// The tag "IntervalSlider": selects an interval that two number fields hold, as its bounds or as width and centre.
class ORVACONTROLS_EXPORT ORVAIntervalSliderControl : public ORVAPressableControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;

public slots:
    void lowerChanged();
    void upperChanged();
    void widthCenterChanged();
    void lowerMinMaxChanged();
    void upperMinMaxChanged();
    void widthMinMaxChanged();
    void centerMinMaxChanged();
    void sliderIntervalChanged(double lower, double upper);

protected slots:
    void setIndicatorField() { indicatePressed(true); }
    void unsetIndicatorField() { indicatePressed(false); }

private:
    QPointer<ORVANumberField> numberField(const QString* tag);
    void bindFields();
    void bindPair(ORVANumberField* first, ORVANumberField* second);
    void boundFieldChanged(ORVAField* field);
    static void write(ORVANumberField* field, double value);

    ORVAIntervalSlider* _slider = nullptr;
    QPointer<ORVANumberField> _lowerField;
    QPointer<ORVANumberField> _upperField;
    QPointer<ORVANumberField> _widthField;
    QPointer<ORVANumberField> _centerField;
    /// Those of the four fields that the slider follows.
    bool _widthCenterMode = false;
    bool _updating = false;
    ORVAFieldObserver _observer;
};
