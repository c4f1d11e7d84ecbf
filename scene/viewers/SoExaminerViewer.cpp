#include "SoExaminerViewer.h"

#include "SceneArea.h"

#include <Inventor/Qt/viewers/SoQtExaminerViewer.h>

namespace {

/// Tells its node when the user switches between moving the camera and picking.
class Examiner : public SceneArea<SoQtExaminerViewer>
{
public:
    Examiner(QWidget* parent, SoExaminerViewer& node) : SceneArea(parent), _node(node) {}

    void setViewing(SbBool enable) override
    {
        SceneArea::setViewing(enable);
        if (_node.viewing.getValue() != isViewing()) {
            _node.viewing = isViewing();
        }
    }

private:
    SoExaminerViewer& _node;
};

SoQtExaminerViewer* examinerOf(SoQtRenderArea* area)
{
    return static_cast<SoQtExaminerViewer*>(area);
}

} // namespace

SO_NODE_SOURCE(SoExaminerViewer);

void SoExaminerViewer::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoExaminerViewer, SoQtViewerNode, "SoQtViewerNode");
    }
}

SoExaminerViewer::SoExaminerViewer()
{
    SO_NODE_CONSTRUCTOR(SoExaminerViewer);
    SO_NODE_ADD_FIELD(viewing, (TRUE));
    SO_NODE_ADD_FIELD(popupMenuEnabled, (TRUE));
    SO_NODE_ADD_FIELD(decoration, (TRUE));
}

SoExaminerViewer::~SoExaminerViewer() = default;

SoQtRenderArea* SoExaminerViewer::makeArea(QWidget* parent, Announcement& announcement)
{
    auto* area = new Examiner(parent, *this);
    announcement = {Examiner::announceCB, static_cast<SceneArea<SoQtExaminerViewer>*>(area)};
    return area;
}

void SoExaminerViewer::applyField(SoQtRenderArea* area, const SoField* field)
{
    inherited::applyField(area, field);
    SoQtExaminerViewer* examiner = examinerOf(area);
    if (field == &viewing && examiner->isViewing() != viewing.getValue()) {
        examiner->setViewing(viewing.getValue());
    }
    if (field == &popupMenuEnabled && examiner->isPopupMenuEnabled() != popupMenuEnabled.getValue()) {
        examiner->setPopupMenuEnabled(popupMenuEnabled.getValue());
    }
    if (field == &decoration && examiner->isDecoration() != decoration.getValue()) {
        examiner->setDecoration(decoration.getValue());
    }
}

void SoExaminerViewer::showScene(SoQtRenderArea* area, SoNode* scene)
{
    // It looks for a camera only in a scene that it does not know yet.
    area->setSceneGraph(nullptr);
    area->setSceneGraph(scene);
}

void SoExaminerViewer::viewAll(SoQtRenderArea* area)
{
    examinerOf(area)->viewAll();
}

SoCamera* SoExaminerViewer::getCamera(SoQtRenderArea* area) const
{
    return examinerOf(area)->getCamera();
}
