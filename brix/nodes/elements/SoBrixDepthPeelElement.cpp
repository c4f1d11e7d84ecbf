/*
 * Carries a depth peel node through the traversal state, the latest replacing earlier ones; where
 * the element is not enabled, set does nothing and get returns null.
 */
#include "SoBrixDepthPeelElement.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoBrixDepthPeelElement)

void SoBrixDepthPeelElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoBrixDepthPeelElement, inherited);
}

SoBrixDepthPeelElement::~SoBrixDepthPeelElement() = default;

void SoBrixDepthPeelElement::init(SoState* state)
{
    inherited::init(state);
    _item = nullptr;
}

void SoBrixDepthPeelElement::set(SoState* state, SoNode* node, SoBrixDepthPeel* item)
{
    if (state->isElementEnabled(classStackIndex)) {
        // getElement hands out the instance of the current state depth, so a pop brings the
        // earlier pointer back.
        static_cast<SoBrixDepthPeelElement*>(getElement(state, classStackIndex, node))->_item = item;
    }
}

SoBrixDepthPeel* SoBrixDepthPeelElement::get(SoState* state)
{
    if (!state->isElementEnabled(classStackIndex)) {
        return nullptr;
    }
    return static_cast<const SoBrixDepthPeelElement*>(getConstElement(state, classStackIndex))->_item;
}
