#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

/// The tag "Log": the program's messages from the moment the panel opens.
class ORVACONTROLS_EXPORT ORVALogControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;
};
