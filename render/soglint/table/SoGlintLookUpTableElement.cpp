#include "SoGlintLookUpTableElement.h"

SO_ELEMENT_SOURCE(SoGlintLookUpTableElement)

void SoGlintLookUpTableElement::initClass()
{
    SO_ELEMENT_INIT_CLASS(SoGlintLookUpTableElement, SoReplacedElement);
}
