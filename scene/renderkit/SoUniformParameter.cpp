#include "SoUniformParameter.h"

#include "SoUniformShaderParameterElement.h"

#include <Inventor/actions/SoGLRenderAction.h>

SO_NODE_ABSTRACT_SOURCE(SoUniformParameter)

void SoUniformParameter::initClass()
{
    SO_NODE_INIT_ABSTRACT_CLASS(SoUniformParameter, SoNode, "Node");
    SO_ENABLE(SoGLRenderAction, SoUniformShaderParameterElement);
}

SoUniformParameter::SoUniformParameter()
{
    SO_NODE_CONSTRUCTOR(SoUniformParameter);
    SO_NODE_ADD_FIELD(name, (""));
}

SoUniformParameter::~SoUniformParameter() = default;

void SoUniformParameter::GLRender(SoGLRenderAction* action)
{
    SoUniformShaderParameterElement::set(action->getState(), this, this);
}
