/*
 * Notes the node in SoBrixDrawPlaneElement while rendering, callback and pick actions traverse it,
 * so that a volume further on finds its plane. The element must be enabled for each action that
 * has an override here.
 */
#include "SoBrixDrawOnPlane.h"

#include "SoBrixDrawPlaneElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoPickAction.h>

SO_NODE_SOURCE(SoBrixDrawOnPlane)

void SoBrixDrawOnPlane::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixDrawOnPlane, SoNode, "Node");
    SO_ENABLE(SoGLRenderAction, SoBrixDrawPlaneElement);
    SO_ENABLE(SoCallbackAction, SoBrixDrawPlaneElement);
    SO_ENABLE(SoPickAction, SoBrixDrawPlaneElement);
}

SoBrixDrawOnPlane::SoBrixDrawOnPlane()
{
    SO_NODE_CONSTRUCTOR(SoBrixDrawOnPlane);
    SO_NODE_ADD_FIELD(on, (TRUE));
    SO_NODE_ADD_FIELD(plane, (SbPlane(SbVec3f(1, 0, 0), 0)));
}

SoBrixDrawOnPlane::~SoBrixDrawOnPlane() = default;

void SoBrixDrawOnPlane::doAction(SoAction* action)
{
    // An ignored on counts as true, even if its value is false, whereas an ignored plane takes the
    // node out.
    if ((on.isIgnored() || on.getValue()) && !plane.isIgnored()) {
        SoBrixDrawPlaneElement::set(action->getState(), this, this);
    }
}

void SoBrixDrawOnPlane::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoBrixDrawOnPlane::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoBrixDrawOnPlane::pick(SoPickAction* action)
{
    doAction(action);
}
