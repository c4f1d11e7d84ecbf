/*
 * Registers the abstract wheel event type with the scene graph's type system, once however often
 * initClass runs.
 */
#include "SoMouseWheelEvent.h"

#include "SoGlobalTraceBuffer.h"

SO_EVENT_ABSTRACT_SOURCE(SoMouseWheelEvent);

void SoMouseWheelEvent::initClass()
{
    SO_TRACE("SoMouseWheelEvent.cpp:SoMouseWheelEvent::initClass");
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoMouseWheelEvent, SoEvent);
    }
}
