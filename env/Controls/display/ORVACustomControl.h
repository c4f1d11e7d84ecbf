#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

/// The tag "CustomWidget": a widget that a module's library makes with its function `createCustomWidget`.
class ORVACONTROLS_EXPORT ORVACustomControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVACustomControl();
    void setup(QWidget* parent) override;

private:
    QWidget* createCustomWidget(QWidget* parent);
};
