/*
 * Marks the rendering as a slab and chooses its depth buffer use. Its own GLRender also sets a
 * traversal element before the inherited work.
 */
#include "SoBrixSlabHint.h"

#include "SoRenderCountElement.h"

#include <Inventor/actions/SoGLRenderAction.h>

SO_NODE_SOURCE(SoBrixSlabHint)

void SoBrixSlabHint::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixSlabHint, SoBrixExtension, "SoBrixExtension");
}

SoBrixSlabHint::SoBrixSlabHint()
{
    SO_NODE_CONSTRUCTOR(SoBrixSlabHint);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(enableZBuffer, (FALSE));
}

SoBrixSlabHint::~SoBrixSlabHint() = default;

void SoBrixSlabHint::GLRender(SoGLRenderAction* action)
{
    // Happens even when enabled is off, which only setupRenderSettings tests.
    SoRenderCountElement::set(action->getState(), this);
    inherited::GLRender(action);
}

void SoBrixSlabHint::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    settings.slabMode = true;
    // Written either way, so the default FALSE turns off a zbuffer set earlier.
    settings.zbuffer = enableZBuffer.getValue();
}
