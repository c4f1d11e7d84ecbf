#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVAWidgetControl.h"

#include <QColor>

class QtColorTriangle;

/// The tag "ColorEdit": a colour field as a swatch or, with the mode "triangle", as a colour triangle.
class ORVACONTROLS_EXPORT ORVAColorEditControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAColorEditControl();

    void setup(QWidget* parent) override;
    void applyStyle() override;

public slots:
    void fieldChanged();
    void colorChanged(const QColor& color);

private:
    QtColorTriangle* _triangle = nullptr;
    ORVAFieldObserver _observer;
};
