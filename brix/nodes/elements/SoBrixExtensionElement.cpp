/*
 * Notes extension nodes in the traversal state; set appends instead of replacing, so several
 * extensions can act on one volume, and get reads them back with their type.
 */
#include "SoBrixExtensionElement.h"

#include "SoBrixExtension.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoBrixExtensionElement)

void SoBrixExtensionElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoBrixExtensionElement, inherited);
}

SoBrixExtensionElement::~SoBrixExtensionElement() = default;

void SoBrixExtensionElement::set(SoState* state, SoNode* node, SoBrixExtension* item)
{
    append(state, classStackIndex, node, item);
}

std::vector<SoBrixExtension*> SoBrixExtensionElement::get(SoState* state)
{
    return getNodes<SoBrixExtension>(state, classStackIndex);
}
