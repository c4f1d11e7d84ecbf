#pragma once

#include "sceneInputExport.h"

#include <Inventor/Qt/devices/SoQtDevice.h>

#include <memory>

class SbVec3f;
class SoMotion3Event;
class SoSpaceballButtonEvent;
struct SpacemouseReport;

/// Lets a viewer receive the 3D mouse, as SoMotion3Event and SoSpaceballButtonEvent.
///
/// The process has one 3D mouse. It is open while at least one of these is enabled on a widget.
class SCENEINPUT_EXPORT SoQtSpacemouse : public SoQtDevice
{
public:
    enum Mask { MOTION = 1, PRESS = 2, ALL = 7 };

    explicit SoQtSpacemouse(Mask mask = ALL);
    ~SoQtSpacemouse() override;

    /// Whether a 3D mouse is open.
    static int exists();
    static void beep();

    /// Factors from raw device values to lengths and to radians.
    void setTranslationScaleFactor(float factor);
    float getTranslationScaleFactor() const;
    void setRotationScaleFactor(float factor);
    float getRotationScaleFactor() const;

    void enable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    void disable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    /// The event is the device's and is reused by the next translation. Null for events of other kinds.
    const SoEvent* translateEvent(QEvent* event) override;

private:
    const SoEvent* motionOf(const SpacemouseReport& report);
    const SoEvent* buttonOf(const SpacemouseReport& report);

    std::unique_ptr<SoMotion3Event> _motionEvent;
    std::unique_ptr<SoSpaceballButtonEvent> _buttonEvent;
    float _rotationScaleFactor = 0.006f;
    float _translationScaleFactor = 0.006f;
};
