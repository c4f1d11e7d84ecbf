/*
 * Boils each Inventor event down to a small record and tracks which mouse buttons are held and
 * where. handleEvent() refreshes both before it calls evaluateEvent(), so a subclass can ask the
 * accessors there instead of casting events.
 */
#include "SoGlint2DActionArea.h"

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/events/SoLocation2Event.h>
#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/events/SoMouseButtonEvent.h>
#include <Inventor/events/SoSpaceballButtonEvent.h>

SO_NODE_SOURCE(SoGlint2DActionArea)

void SoGlint2DActionArea::initClass()
{
    SO_NODE_INIT_CLASS(SoGlint2DActionArea, SoGlint2DArea, "SoGlint2DArea");
}

SoGlint2DActionArea::SoGlint2DActionArea()
{
    myInit();
}

// Regroups the limits from axis order into two corners; myInit() runs once, in the constructor
// this one delegates to.
SoGlint2DActionArea::SoGlint2DActionArea(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax)
    : SoGlint2DActionArea({xMin, yMin, zMin}, {xMax, yMax, zMax})
{
}

SoGlint2DActionArea::SoGlint2DActionArea(const SbVec3f& lowerCorner, const SbVec3f& upperCorner)
    : SoGlint2DArea(lowerCorner, upperCorner)
{
    myInit();
}

SoGlint2DActionArea::SoGlint2DActionArea(const SbViewportRegion& region, float zMin, float zMax)
    : SoGlint2DArea(region, zMin, zMax)
{
    myInit();
}

SoGlint2DActionArea::~SoGlint2DActionArea() = default;

void SoGlint2DActionArea::myInit()
{
    SO_NODE_CONSTRUCTOR(SoGlint2DActionArea);
}

// An event of a type not listed here stays Kind::Other, with position, time and modifiers filled
// in, button 0 and key ANY.
SoGlint2DActionArea::Digest SoGlint2DActionArea::digest(const SoEvent* event)
{
    Digest result;
    result.position = event->getPosition();
    result.time = event->getTime();
    result.shift = event->wasShiftDown();
    result.ctrl = event->wasCtrlDown();
    result.alt = event->wasAltDown();
    // The cast holds only for button events, so byState() may be called only after a type check
    // below; mouse, keyboard and spaceball buttons all derive from SoButtonEvent.
    const auto byState = [event](Kind down, Kind up) {
        const SoButtonEvent::State state = static_cast<const SoButtonEvent*>(event)->getState();
        return state == SoButtonEvent::DOWN ? down : state == SoButtonEvent::UP ? up : Kind::Other;
    };
    if (event->isOfType(SoMouseButtonEvent::getClassTypeId())) {
        result.kind = byState(Kind::Press, Kind::Release);
        result.button = static_cast<const SoMouseButtonEvent*>(event)->getButton();
    } else if (event->isOfType(SoKeyboardEvent::getClassTypeId())) {
        result.kind = byState(Kind::KeyDown, Kind::KeyUp);
        result.key = static_cast<const SoKeyboardEvent*>(event)->getKey();
    } else if (event->isOfType(SoSpaceballButtonEvent::getClassTypeId())) {
        result.kind = byState(Kind::Press3, Kind::Release3);
    } else if (event->isOfType(SoLocation2Event::getClassTypeId())) {
        result.kind = Kind::Motion;
    } else if (event->isOfType(SoMotion3Event::getClassTypeId())) {
        result.kind = Kind::Motion3;
    }
    return result;
}

void SoGlint2DActionArea::handleEvent(SoHandleEventAction* action)
{
    SOGLINT_TRACE(SoGlint2DActionArea::handleEvent);
    _event = digest(action->getEvent());
    Button& changed = _buttons[_event.button <= 3 ? _event.button : 0];
    // A release counts as held too, even if its press never came here.
    changed.isHeld |= isPress() || isRelease();
    // Held buttons follow the pointer: after a press of button 1 at (10, 10) and a motion to (30,
    // 20), getX1() gives 30.
    for (Button& button : _buttons) {
        if (button.isHeld) {
            button.position = _event.position;
        }
    }
    evaluateEvent(action, action->getEvent());
    // Cleared only after evaluateEvent(), which can thus still see the released button as held.
    changed.isHeld &= !isRelease();
}
