#pragma once

#include "sceneInputExport.h"

#include <Inventor/Qt/devices/SoQtDevice.h>

#include <memory>

class SoLocation2Event;
class SoMotion3Event;
class SoTimerSensor;
class SoWiiMoteButtonEvent;
struct WiiRemoteEvent;
struct WiiRemoteState;

/// Lets a viewer receive Wii remotes: the infrared pointer as SoLocation2Event, acceleration as SoMotion3Event and
/// buttons as SoWiiMoteButtonEvent.
class SCENEINPUT_EXPORT SoQtWiiMote : public SoQtDevice
{
public:
    /// Which events the remotes are asked for.
    enum Mask { ALL = 255 };

    explicit SoQtWiiMote(Mask mask = ALL);
    ~SoQtWiiMote() override;

    /// Whether Wii remotes can be reached.
    static int exists();

    /// Shows how to wake the remote up when remotes can be reached.
    void enable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    void disable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    /// The event is the device's and is reused by the next translation. Null for events of other kinds.
    const SoEvent* translateEvent(QEvent* event) override;

private:
    const SoEvent* locationOf(const WiiRemoteState& state);
    const SoEvent* motionOf(const WiiRemoteState& state);
    const SoEvent* buttonOf(const WiiRemoteEvent& event);

    Mask _mask;
    std::unique_ptr<SoTimerSensor> _pollTimer;
    std::unique_ptr<SoLocation2Event> _locationEvent;
    std::unique_ptr<SoMotion3Event> _motionEvent;
    std::unique_ptr<SoWiiMoteButtonEvent> _buttonEvent;
};
