#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

class QFrame;

/// Base of the controls whose widget is a frame: the tags "frameShape" to "frameMargin" draw its border.
class ORVACONTROLS_EXPORT ORVAFrameControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    /// Called at the end of setup(), once _frame is there.
    virtual void handleFrameTags();
    void postLayoutCall() override;

protected:
    QFrame* _frame = nullptr;

private:
    void setupFrameMargin();
};
