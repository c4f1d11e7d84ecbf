#include "SoRenderArea.h"

#include "SceneArea.h"

#include <Inventor/nodes/SoDirectionalLight.h>
#include <Inventor/nodes/SoPerspectiveCamera.h>

SO_NODE_SOURCE(SoRenderArea);

void SoRenderArea::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoRenderArea, SoQtViewerNode, "SoQtViewerNode");
    }
}

SoRenderArea::SoRenderArea()
{
    SO_NODE_CONSTRUCTOR(SoRenderArea);
}

SoRenderArea::~SoRenderArea() = default;

SoQtRenderArea* SoRenderArea::makeArea(QWidget* parent, Announcement& announcement)
{
    using Area = SceneArea<SoQtRenderArea>;
    auto* area = new Area(parent);
    announcement = {Area::announceCB, area};
    return area;
}

void SoRenderArea::showScene(SoQtRenderArea* area, SoNode* scene)
{
    if (findCamera(scene)) {
        area->setSceneGraph(scene);
        return;
    }
    auto* root = new SoSeparator;
    root->addChild(new SoDirectionalLight);
    root->addChild(new SoPerspectiveCamera);
    root->addChild(scene);
    area->setSceneGraph(root);
    viewAll(area);
}

void SoRenderArea::viewAll(SoQtRenderArea* area)
{
    showWholeScene(area, getCamera(area));
}

SoCamera* SoRenderArea::getCamera(SoQtRenderArea* area) const
{
    return findCamera(area->getSceneGraph());
}
