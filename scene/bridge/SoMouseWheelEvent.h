#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/events/SoEvent.h>
#include <Inventor/events/SoSubEvent.h>

#include <cstdint>

/// A turn of the mouse wheel.
class SCENEBRIDGE_EXPORT SoMouseWheelEvent : public SoEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    enum Orientation { HORIZONTAL = 0, VERTICAL = 1 };

    static void initClass();

    /// In eighths of a degree, positive away from the user.
    int16_t getWheelRotation() const { return _rotation; }
    void setWheelRotation(int16_t rotation) { _rotation = rotation; }
    Orientation getWheelOrientation() const { return _orientation; }
    void setWheelOrientation(Orientation orientation) { _orientation = orientation; }

private:
    int16_t _rotation = 0;
    Orientation _orientation = VERTICAL;
};
