/*
 * Registers the knob's button event type once, however often initClass is called.
 */
#include "SoPowerMateButtonEvent.h"

SO_EVENT_ABSTRACT_SOURCE(SoPowerMateButtonEvent);

void SoPowerMateButtonEvent::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoPowerMateButtonEvent, SoButtonEvent);
    }
}
