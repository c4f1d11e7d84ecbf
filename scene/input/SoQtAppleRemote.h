#pragma once

#include "sceneInputExport.h"

#include <Inventor/Qt/devices/SoQtDevice.h>

#include <memory>

class SoAppleRemoteButtonEvent;

/// Lets a viewer receive a remote control, as SoAppleRemoteButtonEvent.
///
/// It reads no hardware: somebody sends it AppleRemoteQtEvent.
class SCENEINPUT_EXPORT SoQtAppleRemote : public SoQtDevice
{
public:
    SoQtAppleRemote();
    ~SoQtAppleRemote() override;

    static int exists();

    void enable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    void disable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    /// The event is the device's and is reused by the next translation. Null for events of other kinds.
    const SoEvent* translateEvent(QEvent* event) override;

private:
    const SoEvent* buttonOf(int button, bool isDown);

    std::unique_ptr<SoAppleRemoteButtonEvent> _buttonEvent;
};
