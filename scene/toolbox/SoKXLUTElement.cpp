#include "SoKXLUTElement.h"

#include "SoKXLUT.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoKXLUTElement)

void SoKXLUTElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoKXLUTElement, inherited);
}

SoKXLUTElement::~SoKXLUTElement() = default;

void SoKXLUTElement::init(SoState* state)
{
    inherited::init(state);
    _lut = nullptr;
}

void SoKXLUTElement::set(SoState* state, SoNode* node, SoKXLUT* lut)
{
    if (state->isElementEnabled(classStackIndex)) {
        static_cast<SoKXLUTElement*>(getElement(state, classStackIndex, node))->_lut = lut;
    }
}

kx::LUTFunction* SoKXLUTElement::getLut(SoState* state)
{
    if (!state->isElementEnabled(classStackIndex)) {
        return nullptr;
    }
    const SoKXLUT* lut = static_cast<const SoKXLUTElement*>(getConstElement(state, classStackIndex))->_lut;
    return lut ? lut->getLut() : nullptr;
}
