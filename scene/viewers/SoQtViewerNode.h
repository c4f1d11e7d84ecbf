#pragma once

#include "SoViewersExport.h"

#include "SoViewerNode.h"

#include <Inventor/fields/SoSFColor.h>
#include <Inventor/nodes/SoSubNode.h>

class QWidget;
class SoCamera;
class SoQtRenderArea;

/// A viewer node whose viewer is one of SoQt's. It shows its children.
class SOVIEWERS_EXPORT SoQtViewerNode : public SoViewerNode
{
    using inherited = SoViewerNode;
    SO_NODE_ABSTRACT_HEADER(SoQtViewerNode);

public:
    static void initClass();

    SoSFColor background;

    /// Fills the parent widget. `scene` is shown when this node has no children.
    void* createViewer(void* parent, SoNode* scene) override;
    void deleteViewer(void* viewer) override;
    /// Takes over the camera.
    void syncFromViewerNode(SoViewerNode* other) override;

protected:
    SoQtViewerNode();
    ~SoQtViewerNode() override;

    /// Makes the viewer. `announce` and its user data are for an SoCallback node ahead of the scene.
    struct Announcement
    {
        void (*callback)(void* userData, SoAction* action) = nullptr;
        void* userData = nullptr;
    };
    virtual SoQtRenderArea* makeArea(QWidget* parent, Announcement& announcement) = 0;

    /// Brings the viewer in line with one of the node's fields. What the user has switched in its menu stays otherwise.
    virtual void applyField(SoQtRenderArea* area, const SoField* field);
    /// Shows the scene through its own camera, or through a new one that sees all of it.
    virtual void showScene(SoQtRenderArea* area, SoNode* scene) = 0;
    virtual void viewAll(SoQtRenderArea* area) = 0;
    virtual SoCamera* getCamera(SoQtRenderArea* area) const = 0;

    /// The first one in the scene, or null.
    static SoCamera* findCamera(SoNode* scene);

private:
    class Viewer;

    Viewer* viewer() const;

    SoCamera* _cameraToTakeOver = nullptr;
};
