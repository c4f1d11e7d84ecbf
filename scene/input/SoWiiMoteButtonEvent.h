#pragma once

#include "sceneInputExport.h"

#include <Inventor/events/SoButtonEvent.h>
#include <Inventor/events/SoSubEvent.h>

/// A button of a Wii remote.
class SCENEINPUT_EXPORT SoWiiMoteButtonEvent : public SoButtonEvent
{
    SO_EVENT_ABSTRACT_HEADER();

public:
    /// 0 to 12 are the remote's own numbers.
    enum Button { ANY = 13 };

    static void initClass();

    int getButton() const { return _button; }
    void setButton(int button) { _button = button; }

    /// Whether it is a Wii button going down or up, and this one or any.
    static bool isButtonPressEvent(const SoEvent* event, int button);
    static bool isButtonReleaseEvent(const SoEvent* event, int button);

private:
    int _button = ANY;
};
