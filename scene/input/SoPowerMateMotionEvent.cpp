/*
 * Registers the knob's motion event type directly under SoEvent, once only.
 */
#include "SoPowerMateMotionEvent.h"

SO_EVENT_ABSTRACT_SOURCE(SoPowerMateMotionEvent);

void SoPowerMateMotionEvent::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoPowerMateMotionEvent, SoEvent);
    }
}
