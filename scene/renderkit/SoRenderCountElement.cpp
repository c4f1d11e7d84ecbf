/*
 * Hands out a process-wide count through the state, so that nodes below can tell frames apart.
 */
#include "SoRenderCountElement.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoRenderCountElement)

void SoRenderCountElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoRenderCountElement, inherited);
}

SoRenderCountElement::~SoRenderCountElement() = default;

void SoRenderCountElement::init(SoState* state)
{
    inherited::init(state);
    data = 0;
}

void SoRenderCountElement::set(SoState* state, SoNode* node)
{
    static int32_t count = 0;
    // After INT32_MAX comes 1: the remainder is 0 and 1 is added. The count never overflows or
    // becomes 0, which means that nobody counts.
    count = count % INT32_MAX + 1;
    inherited::set(classStackIndex, state, node, count);
}

uint32_t SoRenderCountElement::get(SoState* state)
{
    return uint32_t(inherited::get(classStackIndex, state));
}
