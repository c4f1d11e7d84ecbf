#pragma once

#include "SoGlintSupport.h"

#include <Inventor/elements/SoReplacedElement.h>
#include <Inventor/misc/SoState.h>

/// The body of an element that names the current node of a kind. The node is not the element's.
template <class Element, class Node> class SoGlintNodeElement : public SoReplacedElement
{
public:
    static void set(SoState* state, SoNode* setter, Node* node)
    {
        if (isEnabled(state)) {
            static_cast<SoGlintNodeElement*>(getElement(state, Element::getClassStackIndex(), setter))->_node = node;
        }
    }

    static const Element* getInstance(SoState* state)
    {
        return isEnabled(state) ? static_cast<const Element*>(getConstElement(state, Element::getClassStackIndex()))
                                : nullptr;
    }

    /// Null before the first such node.
    static Node* get(SoState* state)
    {
        const SoGlintNodeElement* element = getInstance(state);
        return element ? element->_node : nullptr;
    }

    void init(SoState* state) override
    {
        SoReplacedElement::init(state);
        _node = nullptr;
    }

    SbBool matches(const SoElement* other) const override
    {
        return other && SoReplacedElement::matches(other) &&
               static_cast<const SoGlintNodeElement*>(other)->_node == _node;
    }

    SoElement* copyMatchInfo() const override
    {
        auto* const copy = static_cast<SoGlintNodeElement*>(SoReplacedElement::copyMatchInfo());
        copy->_node = _node;
        return copy;
    }

    void print(FILE*) const override {}

private:
    static bool isEnabled(const SoState* state) { return state->isElementEnabled(Element::getClassStackIndex()); }

    Node* _node = nullptr;
};
