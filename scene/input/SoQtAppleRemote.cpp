/*
 * Turns a remote control's report, carried by a Qt event, into one reusable scene event.
 * translateEvent unpacks the report and picks the direction from its state, and buttonOf fills in
 * the event. An event of another type or an unknown state yields null. The device opens no
 * hardware, so enable and disable have nothing to do.
 */
#include "SoQtAppleRemote.h"

#include "InputQtEvent.h"
#include "sceneInput.h"
#include "SoAppleRemoteButtonEvent.h"
#include "SoGlobalTraceBuffer.h"

#include <Inventor/SbTime.h>

SoQtAppleRemote::SoQtAppleRemote()
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::SoQtAppleRemote");
    InvInitInput();
    _buttonEvent = std::make_unique<SoAppleRemoteButtonEvent>();
}

SoQtAppleRemote::~SoQtAppleRemote()
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::~SoQtAppleRemote");
}

int SoQtAppleRemote::exists()
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::exists");
    return 0;
}

void SoQtAppleRemote::enable(QWidget*, SoQtEventHandler*, void*) {}

void SoQtAppleRemote::disable(QWidget*, SoQtEventHandler*, void*)
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::disable");
}

const SoEvent* SoQtAppleRemote::translateEvent(QEvent* event)
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::translateEvent");
    const AppleRemoteReport* report = AppleRemoteQtEvent::reportOf(event);
    if (!report) {
        return nullptr;
    }
    switch (report->state) {
    case AppleRemoteReport::ButtonPressed:
        return buttonOf(report->button, true);
    case AppleRemoteReport::ButtonReleased:
        return buttonOf(report->button, false);
    default:
        return nullptr;
    }
}

// The report's number becomes the button value unchanged, so its sender must count as
// SoSpaceballButtonEvent does. The time is that of translation, since the report carries none.
const SoEvent* SoQtAppleRemote::buttonOf(int button, bool isDown)
{
    SO_TRACE("SoQtAppleRemote.cpp:SoQtAppleRemote::buttonOf");
    _buttonEvent->setTime(SbTime::getTimeOfDay());
    _buttonEvent->setButton(SoSpaceballButtonEvent::Button(button));
    _buttonEvent->setState(isDown ? SoButtonEvent::DOWN : SoButtonEvent::UP);
    return _buttonEvent.get();
}
