#include "SoViewers.h"

#include "sceneBridge.h"
#include "SoExaminerViewer.h"
#include "SoRenderArea.h"

void initORVAPlugin()
{
    InvInitInventor();
    SoViewerNode::initClass();
    SoQtViewerNode::initClass();
    SoExaminerViewer::initClass();
    SoRenderArea::initClass();
}
