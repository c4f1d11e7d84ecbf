/*
 * Registers the remote's button type under SoButtonEvent, although its C++ base is
 * SoSpaceballButtonEvent.
 */
#include "SoAppleRemoteButtonEvent.h"

SO_EVENT_ABSTRACT_SOURCE(SoAppleRemoteButtonEvent);

void SoAppleRemoteButtonEvent::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoAppleRemoteButtonEvent, SoButtonEvent);
    }
}
