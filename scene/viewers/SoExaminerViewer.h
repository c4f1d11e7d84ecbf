#pragma once

#include "SoQtViewerNode.h"

#include <Inventor/fields/SoSFBool.h>

/// Shows its children to somebody who can turn, move and zoom them with the mouse.
class SOVIEWERS_EXPORT SoExaminerViewer : public SoQtViewerNode
{
    using inherited = SoQtViewerNode;
    SO_NODE_HEADER(SoExaminerViewer);

public:
    static void initClass();
    SoExaminerViewer();

    SoSFBool viewing; ///< The mouse moves the camera; otherwise its events go to the scene.
    SoSFBool popupMenuEnabled;
    SoSFBool decoration; ///< Wheels and buttons around the scene.

protected:
    ~SoExaminerViewer() override;

    SoQtRenderArea* makeArea(QWidget* parent, Announcement& announcement) override;
    void applyField(SoQtRenderArea* area, const SoField* field) override;
    void showScene(SoQtRenderArea* area, SoNode* scene) override;
    void viewAll(SoQtRenderArea* area) override;
    SoCamera* getCamera(SoQtRenderArea* area) const override;
};
