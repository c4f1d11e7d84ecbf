#pragma once

#include "SoRenderKitExport.h"

#include <Inventor/elements/SoReplacedElement.h>
#include <Inventor/lists/SoNodeList.h>
#include <vector>

/// Base of the elements that collect nodes in the order in which a traversal meets them, each node once.
///
/// The nodes are referenced until their separator ends. No cache that has read such an element is used again.
class SORENDERKIT_EXPORT SoNodeListElement : public SoReplacedElement
{
    using inherited = SoReplacedElement;
    SO_ELEMENT_ABSTRACT_HEADER(SoNodeListElement);

public:
    static void initClass();

    void push(SoState* state) override;
    void pop(SoState* state, const SoElement* previousTop) override;
    SbBool matches(const SoElement*) const override { return FALSE; }

protected:
    ~SoNodeListElement() override;

    static void append(SoState* state, int index, SoNode* node, SoNode* item);
    /// None in an action that has not enabled the element.
    template <class Node> static std::vector<Node*> getNodes(SoState* state, int index)
    {
        std::vector<Node*> nodes;
        const SoNodeList* list = getList(state, index);
        for (int i = 0; list && i < list->getLength(); ++i) {
            nodes.push_back(static_cast<Node*>((*list)[i]));
        }
        return nodes;
    }

private:
    static const SoNodeList* getList(SoState* state, int index);

    mutable SoNodeList _nodes;
};
