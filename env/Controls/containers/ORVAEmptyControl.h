#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

/// The tag "Empty": takes room in a layout.
class ORVACONTROLS_EXPORT ORVAEmptyControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAEmptyControl();
    void setup(QWidget* parent) override;
};
