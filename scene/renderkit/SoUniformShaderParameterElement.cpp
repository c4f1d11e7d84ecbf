#include "SoUniformShaderParameterElement.h"

#include "SoUniformParameter.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoUniformShaderParameterElement)

void SoUniformShaderParameterElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoUniformShaderParameterElement, inherited);
}

SoUniformShaderParameterElement::~SoUniformShaderParameterElement() = default;

void SoUniformShaderParameterElement::set(SoState* state, SoNode* node, SoUniformParameter* item)
{
    append(state, classStackIndex, node, item);
}

std::vector<SoUniformParameter*> SoUniformShaderParameterElement::get(SoState* state)
{
    return getNodes<SoUniformParameter>(state, classStackIndex);
}
