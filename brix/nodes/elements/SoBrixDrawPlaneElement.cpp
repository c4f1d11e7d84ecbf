/*
 * Gathers drawing planes in the traversal state: set appends the node to the list of the base
 * class, and get returns that list as the planes' own type.
 */
#include "SoBrixDrawPlaneElement.h"

#include "SoBrixDrawOnPlane.h"

#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoBrixDrawPlaneElement)

void SoBrixDrawPlaneElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoBrixDrawPlaneElement, inherited);
}

SoBrixDrawPlaneElement::~SoBrixDrawPlaneElement() = default;

void SoBrixDrawPlaneElement::set(SoState* state, SoNode* node, SoBrixDrawOnPlane* item)
{
    append(state, classStackIndex, node, item);
}

std::vector<SoBrixDrawOnPlane*> SoBrixDrawPlaneElement::get(SoState* state)
{
    return getNodes<SoBrixDrawOnPlane>(state, classStackIndex);
}
