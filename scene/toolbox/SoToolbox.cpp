#include "SoToolbox.h"

#include "sceneBridge.h"
#include "SoKXLUT.h"
#include "SoKXLUTElement.h"

void SoToolbox::init()
{
    if (SoKXLUT::getClassTypeId() != SoType::badType()) {
        return;
    }
    InvInitInventor();
    SoKXLUTElement::initClass();
    SoKXLUT::initClass();
}
