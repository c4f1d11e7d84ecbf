#pragma once

#include "sceneInputExport.h"

#include <Inventor/events/SoButtonEvent.h>
#include <Inventor/events/SoSubEvent.h>

/// A press or release of the rotary knob.
class SCENEINPUT_EXPORT SoPowerMateButtonEvent : public SoButtonEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    static void initClass();
};
