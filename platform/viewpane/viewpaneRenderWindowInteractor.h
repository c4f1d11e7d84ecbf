#pragma once

#include "viewpaneExport.h"

#include <QTimer>
#include <vtkRenderWindowInteractor.h>

/// Brings the mouse and the keys of a vtkKXQtRenderWindow to its interactor style.
class VIEWPANE_EXPORT viewpaneRenderWindowInteractor : public vtkRenderWindowInteractor, private QObject
{
public:
    vtkTypeMacro(viewpaneRenderWindowInteractor, vtkRenderWindowInteractor);
    static viewpaneRenderWindowInteractor* New();

    /// Qt's event loop runs already.
    void Start() override {}
    /// Renders once from the event loop, however often it is asked until then.
    void DelayedRedraw() { _redraw.start(); }
    /// Passes on what the widget receives. Its positions are in units of that many pixels.
    void TakeEvent(const QEvent* event, double pixelRatio);

protected:
    viewpaneRenderWindowInteractor();

    int InternalCreateTimer(int timerId, int timerType, unsigned long duration) override;
    int InternalDestroyTimer(int platformTimerId) override;
    void timerEvent(QTimerEvent* event) override;

private:
    QTimer _redraw;
    int _wheelAngle = 0;
};
