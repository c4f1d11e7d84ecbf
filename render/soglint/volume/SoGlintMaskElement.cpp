/*
 * Registers the element for the current mask, derived from SoReplacedElement.
 */
#include "SoGlintMaskElement.h"

SO_ELEMENT_SOURCE(SoGlintMaskElement)

void SoGlintMaskElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoGlintMaskElement, SoReplacedElement);
}
