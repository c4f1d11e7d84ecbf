#pragma once

#include "sceneInputExport.h"

#include <Inventor/events/SoEvent.h>
#include <Inventor/events/SoSubEvent.h>
#include <Inventor/SbVec3f.h>

/// The acceleration of a Wii remote: in multiples of gravity, and as the remote sent it.
class SCENEINPUT_EXPORT SoWiiMoteAccelerationEvent : public SoEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    static void initClass();

    void setData(const SbVec3f& data, const SbVec3f& dataRaw);
    const SbVec3f& getData() const { return _data; }
    const SbVec3f& getDataRaw() const { return _dataRaw; }

private:
    SbVec3f _dataRaw = SbVec3f(0, 0, 0);
    SbVec3f _data = SbVec3f(0, 0, 0);
};
