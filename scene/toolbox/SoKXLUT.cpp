#include "SoKXLUT.h"

#include "kxLUTFunction.h"
#include "SoKXLUTElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>

SO_NODE_SOURCE(SoKXLUT)

void SoKXLUT::initClass()
{
    SO_NODE_INIT_CLASS(SoKXLUT, SoNode, "Node");
    SO_ENABLE(SoGLRenderAction, SoKXLUTElement);
    SO_ENABLE(SoCallbackAction, SoKXLUTElement);
    SO_ENABLE(SoGetBoundingBoxAction, SoKXLUTElement);
    SO_ENABLE(SoRayPickAction, SoKXLUTElement);
}

SoKXLUT::SoKXLUT()
{
    SO_NODE_CONSTRUCTOR(SoKXLUT);
    SO_NODE_ADD_FIELD(inLUT, (nullptr));
}

SoKXLUT::~SoKXLUT() = default;

kx::LUTFunction* SoKXLUT::getLut() const
{
    return dynamic_cast<kx::LUTFunction*>(static_cast<kx::Base*>(inLUT.getValue()));
}

void SoKXLUT::doAction(SoAction* action)
{
    if (getLut()) {
        SoKXLUTElement::set(action->getState(), this, this);
    }
}

void SoKXLUT::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoKXLUT::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoKXLUT::getBoundingBox(SoGetBoundingBoxAction* action)
{
    doAction(action);
}

void SoKXLUT::pick(SoPickAction* action)
{
    doAction(action);
}
