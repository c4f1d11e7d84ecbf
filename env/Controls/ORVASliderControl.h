#pragma once

#include "ORVABoolField.h"
#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVASliderWidget;

/// The tag "Slider": a slider over the range of the number field that the tag's value names.
class ORVACONTROLS_EXPORT ORVASliderControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVASliderControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

protected slots:
    void setIndicatorField();
    void unsetIndicatorField();

private:
    ORVASliderWidget* _slider = nullptr;
    /// True while the user holds the handle.
    QPointer<ORVABoolField> _indicatorField;
};
