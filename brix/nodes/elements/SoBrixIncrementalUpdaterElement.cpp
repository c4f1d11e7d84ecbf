/*
 * Passes a single updater down the traversal state, a later set taking the place of an earlier
 * one; it is a bare pointer, without a reference.
 */
#include "SoBrixIncrementalUpdaterElement.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoBrixIncrementalUpdaterElement)

void SoBrixIncrementalUpdaterElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoBrixIncrementalUpdaterElement, inherited);
}

SoBrixIncrementalUpdaterElement::~SoBrixIncrementalUpdaterElement() = default;

void SoBrixIncrementalUpdaterElement::init(SoState* state)
{
    inherited::init(state);
    _item = nullptr;
}

void SoBrixIncrementalUpdaterElement::set(SoState* state, SoNode* node, SoBrixIncrementalUpdater* item)
{
    if (state->isElementEnabled(classStackIndex)) {
        static_cast<SoBrixIncrementalUpdaterElement*>(getElement(state, classStackIndex, node))->_item = item;
    }
}

SoBrixIncrementalUpdater* SoBrixIncrementalUpdaterElement::get(SoState* state)
{
    // Tested before getConstElement, because an action that does not enable the element has no
    // instance to read.
    if (!state->isElementEnabled(classStackIndex)) {
        return nullptr;
    }
    return static_cast<const SoBrixIncrementalUpdaterElement*>(getConstElement(state, classStackIndex))->_item;
}
