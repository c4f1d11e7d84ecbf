#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVAFieldListener;

/// The tag "FieldListener": runs a script command when fields change, as long as the panel exists. It shows nothing.
class ORVACONTROLS_EXPORT ORVAFieldListenerControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAFieldListenerControl();
    void setup(QWidget* parent) override;

private:
    ORVAFieldListener* _listener = nullptr;
};
