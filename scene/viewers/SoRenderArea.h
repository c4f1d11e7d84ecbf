#pragma once

#include "SoQtViewerNode.h"

/// Shows its children as they are; all events go to them.
///
/// A scene without camera is seen whole, with a light from the viewer.
class SOVIEWERS_EXPORT SoRenderArea : public SoQtViewerNode
{
    using inherited = SoQtViewerNode;
    SO_NODE_HEADER(SoRenderArea);

public:
    static void initClass();
    SoRenderArea();

protected:
    ~SoRenderArea() override;

    SoQtRenderArea* makeArea(QWidget* parent, Announcement& announcement) override;
    void showScene(SoQtRenderArea* area, SoNode* scene) override;
    void viewAll(SoQtRenderArea* area) override;
    SoCamera* getCamera(SoQtRenderArea* area) const override;
};
