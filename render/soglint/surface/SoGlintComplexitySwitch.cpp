/*
 * Chooses on each GL render which child to show, by holding the scene's complexity against a
 * threshold, and stores the choice in whichChild without notifying.
 */
#include "SoGlintComplexitySwitch.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoComplexityElement.h>

void SoGlintComplexitySwitch::setComplexityThreshold(float threshold)
{
    _threshold = threshold;
    touch();
}

void SoGlintComplexitySwitch::setWhichChildQuietly(SoSwitch* node, int child)
{
    const SbBool wasNotifying = node->whichChild.enableNotify(FALSE);
    node->whichChild = child;
    // The former setting comes back, so a field that was silent before stays silent.
    node->whichChild.enableNotify(wasNotifying);
}

void SoGlintComplexitySwitch::GLRender(SoGLRenderAction* action)
{
    const float complexity = SoComplexityElement::get(action->getState());
    if (getNumChildren() < 2) {
        setWhichChildQuietly(getNumChildren() == 1 ? 0 : SO_SWITCH_NONE);
    } else {
        // With the default threshold, a complexity of 0.4 picks the second child, 0.3 the first
        // and a negative one neither.
        setWhichChildQuietly(complexity >= _threshold ? 1 : complexity >= 0 ? 0 : SO_SWITCH_NONE);
    }
    SoSwitch::GLRender(action);
}
