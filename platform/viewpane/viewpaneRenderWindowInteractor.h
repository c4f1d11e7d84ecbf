#pragma once

#include "viewpaneExport.h"

#include <QTimer>
#include <QVTKInteractor.h>

/// Brings the mouse and the keys of a vtkKXQtRenderWindow to its interactor style.
class VIEWPANE_EXPORT viewpaneRenderWindowInteractor : public QVTKInteractor
{
public:
    vtkTypeMacro(viewpaneRenderWindowInteractor, QVTKInteractor);
    static viewpaneRenderWindowInteractor* New();

    /// Qt's event loop runs already.
    void Start() override {}
    /// Renders once from the event loop, however often it is asked until then.
    void DelayedRedraw() { _redraw.start(); }

protected:
    viewpaneRenderWindowInteractor();

private:
    QTimer _redraw;
};
