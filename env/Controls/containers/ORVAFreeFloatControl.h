#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

#include <QPoint>
#include <QRect>

class ORVAFreeFloatLayout;

/// The tag "FreeFloat": each child stands where its "x" and "y" put it, or a script.
class ORVACONTROLS_EXPORT ORVAFreeFloatControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAFreeFloatControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    void setMargin(int margin) override;
    int margin() override { return _margin; }

public slots:
    /// These return false for a control that is no child.
    bool setControlFrame(ORVAWidgetControl* control, const QRect& r);
    bool setControlFrame(ORVAWidgetControl* control, int x, int y, int w, int h);
    bool setControlPos(ORVAWidgetControl* control, const QPoint& p);
    bool setControlPos(ORVAWidgetControl* control, int x, int y);
    bool setControlSize(ORVAWidgetControl* control, const QSize& s);
    bool setControlSize(ORVAWidgetControl* control, int w, int h);
    QRect getControlFrame(ORVAWidgetControl* control);
    QPoint getPos(ORVAWidgetControl* control);
    QSize getSize(ORVAWidgetControl* control);

private:
    ORVAFreeFloatLayout* _layout = nullptr;
    int _margin = 0;
    bool _autoSize = true;
};
