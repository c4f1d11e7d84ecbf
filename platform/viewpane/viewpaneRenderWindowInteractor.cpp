#include "viewpaneRenderWindowInteractor.h"

#include <vtkObjectFactory.h>

vtkStandardNewMacro(viewpaneRenderWindowInteractor);

viewpaneRenderWindowInteractor::viewpaneRenderWindowInteractor()
{
    _redraw.setSingleShot(true);
    QObject::connect(&_redraw, &QTimer::timeout, [this] { Render(); });
}
