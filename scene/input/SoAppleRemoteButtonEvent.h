#pragma once

#include "sceneInputExport.h"

#include <Inventor/events/SoSpaceballButtonEvent.h>
#include <Inventor/events/SoSubEvent.h>

/// A button of the remote control. Nodes that wait for 3D-mouse buttons do not take it for one.
class SCENEINPUT_EXPORT SoAppleRemoteButtonEvent : public SoSpaceballButtonEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    static void initClass();
};
