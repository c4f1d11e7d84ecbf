#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVANumberWidget;

/// The tag "NumberEdit": an ORVANumberWidget for the number field that the tag's value names.
class ORVACONTROLS_EXPORT ORVANumberControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVANumberControl();
    void setup(QWidget* parent) override;
    void applyStyle() override { applyEditStyle(); }
};
