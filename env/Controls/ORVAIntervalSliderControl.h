#pragma once

#include "ORVABoolField.h"
#include "ORVAControlsExport.h"
#include "ORVANumberField.h"
#include "ORVAWidgetControl.h"

class ORVAIntervalSlider;

/// The tag "IntervalSlider": selects an interval that two number fields hold, as its bounds or as width and centre.
class ORVACONTROLS_EXPORT ORVAIntervalSliderControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ~ORVAIntervalSliderControl() override;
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
    void setIndicatorField();
    void unsetIndicatorField();

private:
    QPointer<ORVANumberField> numberField(const QString* tag);
    void bindFields();
    void bindPair(ORVANumberField* first, ORVANumberField* second);
    static void fieldChangedCB(void* control, ORVAField* field);
    static void write(ORVANumberField* field, double value);

    ORVAIntervalSlider* _slider = nullptr;
    QPointer<ORVANumberField> _lowerField;
    QPointer<ORVANumberField> _upperField;
    QPointer<ORVANumberField> _widthField;
    QPointer<ORVANumberField> _centerField;
    /// True while the user holds the slider.
    QPointer<ORVABoolField> _indicatorField;
    /// Those of the four fields that the slider follows.
    QList<QPointer<ORVANumberField>> _boundFields;
    bool _widthCenterMode = false;
    bool _updating = false;
};
