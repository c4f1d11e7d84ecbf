#pragma once

#include "sceneInputExport.h"

#include <Inventor/events/SoEvent.h>
#include <Inventor/events/SoSubEvent.h>

/// A turn of the rotary knob.
class SCENEINPUT_EXPORT SoPowerMateMotionEvent : public SoEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    static void initClass();

    /// Steps times the device's scale factor.
    float getValue() const { return _value; }
    void setValue(float value) { _value = value; }

private:
    float _value = 0;
};
