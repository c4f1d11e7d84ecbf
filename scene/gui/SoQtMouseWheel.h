#pragma once

#include "sceneBridgeGUIExport.h"

#include <Inventor/Qt/devices/SoQtDevice.h>

#include <memory>

class SoMouseWheelEvent;

/// Turns wheel events of Qt into SoMouseWheelEvent.
class SCENEBRIDGEGUI_EXPORT SoQtMouseWheel : public SoQtDevice
{
public:
    SoQtMouseWheel();
    ~SoQtMouseWheel() override;

    void enable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    void disable(QWidget* widget, SoQtEventHandler* handler, void* closure) override;
    /// The event is the device's and is reused by the next translation. Null for events of other kinds.
    const SoEvent* translateEvent(QEvent* event) override;

private:
    std::unique_ptr<SoMouseWheelEvent> _event;
};
