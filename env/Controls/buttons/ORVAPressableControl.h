#pragma once

#include "ORVABoolField.h"
#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

/// Base of the controls that tell a field when the user holds them.
class ORVACONTROLS_EXPORT ORVAPressableControl : public ORVAWidgetControl
{
protected:
    /// From the tag "pressedIndicatorField". False without it.
    bool readIndicatorField();
    void indicatePressed(bool pressed);

private:
    QPointer<ORVABoolField> _indicatorField;
};
