#pragma once

#include "ORVAFrameControl.h"

/// The tag "Separator": a line.
class ORVACONTROLS_EXPORT ORVASeparatorControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVASeparatorControl();
    void setup(QWidget* parent) override;
};
