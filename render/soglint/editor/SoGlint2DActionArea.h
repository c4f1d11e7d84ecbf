#pragma once

#include "SoGlint2DArea.h"

#include <Inventor/events/SoKeyboardEvent.h>

/// An area that digests each event before evaluateEvent sees it. It never takes an event away from other nodes.
///
/// A mouse button counts as held from its press up to and including its release. Positions are the window's pixels.
class SOGLINT_EXPORT SoGlint2DActionArea : public SoGlint2DArea
{
    using inherited = SoGlint2DArea;
    SO_NODE_HEADER(SoGlint2DActionArea);

public:
    static void initClass();
    SoGlint2DActionArea();
    SoGlint2DActionArea(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax);
    SoGlint2DActionArea(const SbVec3f& lowerCorner, const SbVec3f& upperCorner);
    SoGlint2DActionArea(const SbViewportRegion& region, float zMin, float zMax);

protected:
    ~SoGlint2DActionArea() override;

    void handleEvent(SoHandleEventAction* action) override;

    int getX() const { return _event.position[0]; }
    int getY() const { return _event.position[1]; }
    // Of the last event with button 1 or 2 held.
    int getX1() const { return _buttons[1].position[0]; }
    int getY1() const { return _buttons[1].position[1]; }
    int getX2() const { return _buttons[2].position[0]; }
    int getY2() const { return _buttons[2].position[1]; }
    SbTime getTime() const { return _event.time; }
    int isShiftPressed() const { return _event.shift; }
    int isCtrlPressed() const { return _event.ctrl; }
    int isAltPressed() const { return _event.alt; }

    int isPress() const { return _event.kind == Kind::Press; }
    int isMotion() const { return _event.kind == Kind::Motion; }
    int isRelease() const { return _event.kind == Kind::Release; }
    int isButton1Pressed() const { return _buttons[1].isHeld; }
    int isButton2Pressed() const { return _buttons[2].isHeld; }
    int isButton3Pressed() const { return _buttons[3].isHeld; }
    /// Of a press or release, else 0.
    int getButton() const { return _event.button; }

    // The 3D mouse
    int isPress3() const { return _event.kind == Kind::Press3; }
    int isMotion3() const { return _event.kind == Kind::Motion3; }
    int isRelease3() const { return _event.kind == Kind::Release3; }

    int isKeyPressed() const { return _event.kind == Kind::KeyDown; }
    int isKeyReleased() const { return _event.kind == Kind::KeyUp; }
    int isKeyEvent() const { return isKeyPressed() || isKeyReleased(); }
    SoKeyboardEvent::Key getKey() const { return _event.key; }

private:
    enum class Kind { Other, Press, Motion, Release, Press3, Motion3, Release3, KeyDown, KeyUp };

    struct Digest
    {
        Kind kind = Kind::Other;
        SbVec2s position{0, 0};
        SbTime time = SbTime::zero();
        bool shift = false, ctrl = false, alt = false;
        int button = 0;
        SoKeyboardEvent::Key key = SoKeyboardEvent::ANY;
    };

    struct Button
    {
        bool isHeld = false;
        SbVec2s position{0, 0};
    };

    void myInit();
    static Digest digest(const SoEvent* event);

    Digest _event;
    Button _buttons[4]; ///< 0 stands for all that have no accessor
};
