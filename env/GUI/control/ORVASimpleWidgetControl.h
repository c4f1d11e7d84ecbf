#pragma once

#include "ORVAWidgetControl.h"

/// Base of controls whose whole content is one widget in one column.
class ORVAGUICORE_EXPORT ORVASimpleWidgetControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    int colSizeHint(int column) override;
    bool setColSize(int column, int size) override;
};
