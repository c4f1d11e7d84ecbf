#pragma once

#include "bxVolumeRenderer.h"

#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSubNode.h>

class SoBrixVolRenBase;
struct SoBrixIncrementalUpdaterSettings;

/// Base of the nodes that change the volume nodes after them in their scope.
///
/// A traversal only notes them. A volume node then calls the operations below, in this order and each on all extensions
/// in the order of the scene, so that the later of two wins.
class SoBrixExtension : public SoNode
{
    using inherited = SoNode;
    SO_NODE_ABSTRACT_HEADER(SoBrixExtension);

public:
    static void initClass();

    using RenderSettings = bxVolumeRenderer::RenderSettings;

    /// To claim a slot with SoBrixVolRenBase::updateVolume. Also called for a volume that is not drawn.
    virtual void updateVolumes(SoBrixVolRenBase&) {}
    /// The one place for reading voxels. True when there are new ones.
    virtual bool loadVolumeDataIntoBrix(SoBrixVolRenBase&) { return false; }
    /// Before it is decided whether the frame is interactive.
    virtual void setupUpdater(SoBrixIncrementalUpdaterSettings&) {}
    /// Start and end in voxels, the end exclusive. Also called for the bounding box.
    virtual void getSubVolume(SoBrixVolRenBase&, int[3], int[3]) {}
    virtual void setupRenderSettings(RenderSettings&, SoBrixVolRenBase&) {}
    virtual void collectTransformedVolumes(std::vector<bxTransformedVolumePointer>&) {}
    virtual void collectColorTables(std::vector<bxColorTableProviderPointer>&) {}
    virtual void postRendering(bxVolumeRenderer&) {}

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void getBoundingBox(SoGetBoundingBoxAction* action) override;
    void getMatrix(SoGetMatrixAction* action) override;
    void handleEvent(SoHandleEventAction* action) override;
    void pick(SoPickAction* action) override;

protected:
    SoBrixExtension();
    ~SoBrixExtension() override;
};
