#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

/// The tag "Accel": a key of the panel's window that touches a trigger field and runs a command. It has no widget.
class ORVACONTROLS_EXPORT ORVAAccelControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAAccelControl();
    void setup(QWidget* parent) override;

signals:
    void triggerScript();

public slots:
    void accelTriggered();
};
