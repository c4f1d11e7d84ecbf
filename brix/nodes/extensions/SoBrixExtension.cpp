/*
 * Makes extension nodes announce themselves in one way: each traversal method ends in doAction,
 * which appends the node to SoBrixExtensionElement. Nothing is applied here; a volume node reads
 * the list and calls the virtual operations.
 */
#include "SoBrixExtension.h"

#include "SoBrixExtensionElement.h"
#include "SoRenderCountElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGetMatrixAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoPickAction.h>

SO_NODE_ABSTRACT_SOURCE(SoBrixExtension)

void SoBrixExtension::initClass()
{
    SO_NODE_INIT_ABSTRACT_CLASS(SoBrixExtension, SoNode, "Node");
    // These six actions correspond to the six overrides below; another one needs both the enabling
    // here and an override that calls doAction.
    SO_ENABLE(SoGLRenderAction, SoBrixExtensionElement);
    SO_ENABLE(SoHandleEventAction, SoBrixExtensionElement);
    SO_ENABLE(SoCallbackAction, SoBrixExtensionElement);
    SO_ENABLE(SoPickAction, SoBrixExtensionElement);
    SO_ENABLE(SoGetMatrixAction, SoBrixExtensionElement);
    SO_ENABLE(SoGetBoundingBoxAction, SoBrixExtensionElement);
    SO_ENABLE(SoGLRenderAction, SoRenderCountElement);
}

SoBrixExtension::SoBrixExtension()
{
    SO_NODE_CONSTRUCTOR(SoBrixExtension);
}

SoBrixExtension::~SoBrixExtension() = default;

void SoBrixExtension::doAction(SoAction* action)
{
    // The first this is the node that changes the state, the second the item put on the list.
    SoBrixExtensionElement::set(action->getState(), this, this);
}

void SoBrixExtension::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoBrixExtension::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoBrixExtension::getBoundingBox(SoGetBoundingBoxAction* action)
{
    doAction(action);
}

void SoBrixExtension::getMatrix(SoGetMatrixAction* action)
{
    doAction(action);
}

void SoBrixExtension::handleEvent(SoHandleEventAction* action)
{
    doAction(action);
}

void SoBrixExtension::pick(SoPickAction* action)
{
    doAction(action);
}
