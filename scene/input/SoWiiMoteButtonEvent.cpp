/*
 * Registers the button event type and tells whether some event is a given Wii button going down or
 * up. Both public tests go through one helper and differ only in the state they pass to it.
 */
#include "SoWiiMoteButtonEvent.h"

SO_EVENT_ABSTRACT_SOURCE(SoWiiMoteButtonEvent);

void SoWiiMoteButtonEvent::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_EVENT_INIT_ABSTRACT_CLASS(SoWiiMoteButtonEvent, SoButtonEvent);
    }
}

namespace {

bool isWiiButton(const SoEvent* event, int button, SoButtonEvent::State state)
{
    // The cast below is valid only after this check, so an event of another type counts as no
    // match.
    if (!event->isOfType(SoWiiMoteButtonEvent::getClassTypeId())) {
        return false;
    }
    const auto* wiiEvent = static_cast<const SoWiiMoteButtonEvent*>(event);
    return wiiEvent->getState() == state && (button == SoWiiMoteButtonEvent::ANY || button == wiiEvent->getButton());
}

} // namespace

bool SoWiiMoteButtonEvent::isButtonPressEvent(const SoEvent* event, int button)
{
    return isWiiButton(event, button, SoButtonEvent::DOWN);
}

bool SoWiiMoteButtonEvent::isButtonReleaseEvent(const SoEvent* event, int button)
{
    return isWiiButton(event, button, SoButtonEvent::UP);
}
