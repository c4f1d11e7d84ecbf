#include "SoViewers.h"

#include "SoExaminerViewer.h"
#include "SoRenderArea.h"
#include "sceneBridge.h"

void initORVAPlugin()
{
    InvInitInventor();
    SoViewerNode::initClass();
    SoQtViewerNode::initClass();
    SoExaminerViewer::initClass();
    SoRenderArea::initClass();
}
