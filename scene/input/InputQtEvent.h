#pragma once

#include <QEvent>

#include <cstdint>

struct WiiRemoteEvent;

/// A device's report on its way to the focused widget, whose viewer has a device that understands the type number.
///
/// Sent synchronously; the sender keeps the report. Knob and remote control have no sender here: programs that can
/// read them send these events.
template <class Report, int TypeNumber> class InputQtEvent : public QEvent
{
public:
    static constexpr QEvent::Type EventType = QEvent::Type(TypeNumber);

    explicit InputQtEvent(const Report* report) : QEvent(EventType), _report(report) {}

    /// Null when the event is of another type.
    static const Report* reportOf(const QEvent* event)
    {
        return event->type() == EventType ? static_cast<const InputQtEvent*>(event)->_report : nullptr;
    }

private:
    const Report* _report;
};

struct SpacemouseReport
{
    enum State : int32_t { Motion = 0, ButtonPressed = 1, ButtonReleased = 2, Rest = 3 };
    int32_t state;
    int16_t translation[3];
    int16_t rotation[3];
    int32_t button;
};

struct PowerMateReport
{
    enum State : int32_t { Rotation = 0, ButtonPressed = 1, ButtonReleased = 2 };
    int32_t state;
    int16_t steps;
};

struct AppleRemoteReport
{
    enum State : int32_t { ButtonPressed = 0, ButtonReleased = 1 };
    int32_t state;
    int32_t button;
};

using SpacemouseQtEvent = InputQtEvent<SpacemouseReport, 1101>;
using PowerMateQtEvent = InputQtEvent<PowerMateReport, 1102>;
using AppleRemoteQtEvent = InputQtEvent<AppleRemoteReport, 1103>;
using WiiRemoteQtEvent = InputQtEvent<WiiRemoteEvent, 1104>;
