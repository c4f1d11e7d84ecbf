#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class QMenuBar;

/// The tag "MenuBar": a menu bar inside a panel.
class ORVACONTROLS_EXPORT ORVAMenuBarControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAMenuBarControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    void applyStyle() override;

private:
    QMenuBar* _menuBar = nullptr;
};
