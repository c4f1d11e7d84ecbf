/*
 * Collects nodes during a traversal, with lists that follow the state's stack: an inner level
 * starts with a copy of the outer list, and what it adds is gone after its pop.
 */
#include "SoNodeListElement.h"

#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoNode.h>

SO_ELEMENT_ABSTRACT_SOURCE(SoNodeListElement)

void SoNodeListElement::initClass()
{
    SO_ELEMENT_INIT_ABSTRACT_CLASS(SoNodeListElement, inherited);
}

SoNodeListElement::~SoNodeListElement() = default;

void SoNodeListElement::push(SoState* state)
{
    inherited::push(state);
    _nodes = static_cast<const SoNodeListElement*>(getNextInStack())->_nodes;
}

void SoNodeListElement::pop(SoState*, const SoElement* previousTop)
{
    // The state keeps popped elements for reuse, so the list is emptied now to release its nodes.
    static_cast<const SoNodeListElement*>(previousTop)->_nodes.truncate(0);
}

void SoNodeListElement::append(SoState* state, int index, SoNode* node, SoNode* item)
{
    if (!state->isElementEnabled(index)) {
        return;
    }
    SoNodeList& nodes = static_cast<SoNodeListElement*>(getElement(state, index, node))->_nodes;
    // A node met again keeps its first position.
    if (nodes.find(item) < 0) {
        nodes.append(item);
    }
}

const SoNodeList* SoNodeListElement::getList(SoState* state, int index)
{
    if (!state->isElementEnabled(index)) {
        return nullptr;
    }
    return &static_cast<const SoNodeListElement*>(getConstElement(state, index))->_nodes;
}
