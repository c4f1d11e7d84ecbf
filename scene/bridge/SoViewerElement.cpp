/*
 * Keeps the current viewer's proxy in the traversal state. A callback node ahead of the scene
 * stores it through setViewerProxyCB and set; nodes behind it reach it through get or setCursor.
 * The element is enabled for event handling and rendering only, so set and get test for that
 * before they touch the state.
 */
#include "SoViewerElement.h"

#include "SoViewerProxy.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/misc/SoState.h>

SO_ELEMENT_SOURCE(SoViewerElement);

void SoViewerElement::initClass()
{
    if (classTypeId != SoType::badType()) {
        return;
    }
    SO_ELEMENT_INIT_CLASS(SoViewerElement, inherited);
    SO_ENABLE(SoHandleEventAction, SoViewerElement);
    SO_ENABLE(SoGLRenderAction, SoViewerElement);
}

SoViewerElement::~SoViewerElement() = default;

void SoViewerElement::set(SoState* state, SoViewerProxy* proxy)
{
    // In an action without this element the state has no instance to write to, so the proxy is
    // dropped silently.
    if (state->isElementEnabled(classStackIndex)) {
        static_cast<SoViewerElement*>(getElement(state, classStackIndex))->_proxy = proxy;
    }
}

SoViewerProxy* SoViewerElement::get(SoState* state)
{
    if (!state->isElementEnabled(classStackIndex)) {
        return nullptr;
    }
    // getConstElement would make every open cache compare this element later.
    return static_cast<const SoViewerElement*>(state->getElementNoPush(classStackIndex))->_proxy;
}

void SoViewerElement::setCursor(SoState* state, int shape)
{
    if (SoViewerProxy* proxy = get(state)) {
        proxy->setCursor(shape);
    }
}

void SoViewerElement::setViewerProxyCB(void* proxy, SoAction* action)
{
    set(action->getState(), static_cast<SoViewerProxy*>(proxy));
}

void SoViewerElement::init(SoState* state)
{
    inherited::init(state);
    _proxy = nullptr;
}

// Nothing has to be carried over to the new instance, as set overwrites the proxy right after
// asking for it.
void SoViewerElement::push(SoState*) {}

// Caches ask this only of elements they have recorded, which get avoids.
SbBool SoViewerElement::matches(const SoElement*) const
{
    SoDebugError::post("SoViewerElement::matches", "This method should never be called!");
    return TRUE;
}

SoElement* SoViewerElement::copyMatchInfo() const
{
    SoDebugError::post("SoViewerElement::copyMatchInfo", "This method should never be called!");
    auto* copy = static_cast<SoViewerElement*>(classTypeId.createInstance());
    copy->_proxy = _proxy;
    return copy;
}
