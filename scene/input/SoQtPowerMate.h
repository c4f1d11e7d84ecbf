#pragma once

#include "sceneInputExport.h"

#include <Inventor/Qt/devices/SoQtDevice.h>

#include <memory>

class SoPowerMateButtonEvent;
class SoPowerMateMotionEvent;

/// Lets a viewer receive a rotary knob, as SoPowerMateMotionEvent and SoPowerMateButtonEvent.
///
/// It reads no hardware: somebody sends it PowerMateQtEvent.
class SCENEINPUT_EXPORT SoQtPowerMate : public SoQtDevice
{
public:
    enum Mask { ALL = 7 };

    explicit SoQtPowerMate(Mask mask = ALL);
    ~SoQtPowerMate() override;

    static int exists();

    void setMotionScaleFactor(float factor);
    float getMotionScaleFactor() const;

    void enable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    void disable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    /// The event is the device's and is reused by the next translation. Null for events of other kinds.
    const SoEvent* translateEvent(QEvent* event) override;

private:
    const SoEvent* motionOf(int steps);
    const SoEvent* buttonOf(bool isDown);

    std::unique_ptr<SoPowerMateMotionEvent> _motionEvent;
    std::unique_ptr<SoPowerMateButtonEvent> _buttonEvent;
    float _motionScaleFactor = 1;
};
