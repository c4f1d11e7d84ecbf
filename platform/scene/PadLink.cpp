#include "PadLink.h"

#include <spnav.h>

#include <algorithm>
#include <sys/socket.h>

namespace {

int16_t cutTo16Bits(int value)
{
    return int16_t(std::clamp(value, -32768, 32767));
}

class SpacenavLink : public PadLink
{
public:
    bool open() override { return spnav_open() != -1; }
    void close() override { spnav_close(); }
    int descriptor() const override { return spnav_fd(); }

    bool isAlive() const override
    {
        char byte;
        return recv(spnav_fd(), &byte, 1, MSG_PEEK | MSG_DONTWAIT) != 0;
    }

    bool nextEvent(Event& event) override
    {
        spnav_event report;
        while (spnav_poll_event(&report)) {
            if (report.type == SPNAV_EVENT_BUTTON) {
                event = Event();
                event.kind = report.button.press ? Event::ButtonPressed : Event::ButtonReleased;
                event.button = report.button.bnum;
                return true;
            }
            if (report.type == SPNAV_EVENT_MOTION) {
                event = motionOf(report.motion);
                return true;
            }
        }
        return false;
    }

private:
    static Event motionOf(const spnav_event_motion& report)
    {
        const int values[6] = {report.x, report.y, report.z, report.rx, report.ry, report.rz};
        const bool moves = std::any_of(values, values + 6, [](int value) { return value != 0; });
        Event event;
        event.kind = moves ? Event::Motion : Event::Rest;
        std::transform(values, values + 3, event.translation, cutTo16Bits);
        std::transform(values + 3, values + 6, event.rotation, cutTo16Bits);
        return event;
    }
};

std::unique_ptr<PadLink> _padLink;

} // namespace

PadLink::~PadLink() = default;

void PadLink::beep() {}

bool PadLink::isAlive() const
{
    return true;
}

PadLink& PadLink::instance()
{
    if (!_padLink) {
        _padLink = std::make_unique<SpacenavLink>();
    }
    return *_padLink;
}

void PadLink::install(std::unique_ptr<PadLink> link)
{
    _padLink = std::move(link);
}
