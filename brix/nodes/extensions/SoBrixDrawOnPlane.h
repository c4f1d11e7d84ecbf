#pragma once

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFPlane.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSubNode.h>

/// The volumes after it are shown on its plane, and on those of up to seven more, instead of as a whole.
class SoBrixDrawOnPlane : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoBrixDrawOnPlane);

public:
    static void initClass();
    SoBrixDrawOnPlane();

    SoSFBool on;
    SoSFPlane plane;

    const SbPlane& getPlane() const { return plane.getValue(); }

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void pick(SoPickAction* action) override;

protected:
    ~SoBrixDrawOnPlane() override;
};
