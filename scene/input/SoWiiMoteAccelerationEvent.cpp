/*
 * Registers the event type once, however often initClass is called, and stores the scaled and raw
 * readings of a sample together.
 */
#include "SoWiiMoteAccelerationEvent.h"

SO_EVENT_ABSTRACT_SOURCE(SoWiiMoteAccelerationEvent);

void SoWiiMoteAccelerationEvent::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoWiiMoteAccelerationEvent, SoEvent);
    }
}

void SoWiiMoteAccelerationEvent::setData(const SbVec3f& data, const SbVec3f& dataRaw)
{
    _data = data;
    _dataRaw = dataRaw;
}
