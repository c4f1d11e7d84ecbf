#pragma once

#include "ORVAPressableControl.h"

class ORVASliderWidget;

/// The tag "Slider": a slider over the range of the number field that the tag's value names.
class ORVACONTROLS_EXPORT ORVASliderControl : public ORVAPressableControl
{
    Q_OBJECT
public:
    ORVASliderControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    void setEnabled(bool on) override;

protected slots:
    void setIndicatorField() { indicatePressed(true); }
    void unsetIndicatorField() { indicatePressed(false); }

private:
    ORVASliderWidget* _slider = nullptr;
};
