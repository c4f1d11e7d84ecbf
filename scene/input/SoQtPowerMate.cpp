/*
 * Turns the reports of a rotary knob into scene events. translateEvent takes the report out of the
 * Qt event and passes it by state to motionOf or buttonOf, each of which refills an event that the
 * device owns. Other Qt events and unknown states yield null.
 */
#include "SoQtPowerMate.h"

#include "InputQtEvent.h"
#include "sceneInput.h"
#include "SoGlobalTraceBuffer.h"
#include "SoPowerMateButtonEvent.h"
#include "SoPowerMateMotionEvent.h"

#include <Inventor/SbTime.h>

SoQtPowerMate::SoQtPowerMate(Mask)
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::SoQtPowerMate");
    InvInitInput();
    _motionEvent = std::make_unique<SoPowerMateMotionEvent>();
    _buttonEvent = std::make_unique<SoPowerMateButtonEvent>();
}

SoQtPowerMate::~SoQtPowerMate()
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::~SoQtPowerMate");
}

// Stays 0 even while reports arrive, because nothing here opens a knob.
int SoQtPowerMate::exists()
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::exists");
    return 0;
}

// Counts from the next turn translated; an event already filled keeps its value.
void SoQtPowerMate::setMotionScaleFactor(float factor)
{
    _motionScaleFactor = factor;
}

float SoQtPowerMate::getMotionScaleFactor() const
{
    return _motionScaleFactor;
}

void SoQtPowerMate::enable(QWidget*, SoQtEventHandler*, void*) {}

void SoQtPowerMate::disable(QWidget*, SoQtEventHandler*, void*)
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::disable");
}

const SoEvent* SoQtPowerMate::translateEvent(QEvent* event)
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::translateEvent");
    const PowerMateReport* report = PowerMateQtEvent::reportOf(event);
    if (!report) {
        return nullptr;
    }
    switch (report->state) {
    case PowerMateReport::Rotation:
        return motionOf(report->steps);
    case PowerMateReport::ButtonPressed:
    case PowerMateReport::ButtonReleased:
        return buttonOf(report->state == PowerMateReport::ButtonPressed);
    default:
        return nullptr;
    }
}

// The sign of the steps survives, so it tells the direction of the turn: -3 steps at a factor of
// 0.5 give -1.5. With the default factor of 1 the value is the bare step count.
const SoEvent* SoQtPowerMate::motionOf(int steps)
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::motionOf");
    _motionEvent->setTime(SbTime::getTimeOfDay());
    _motionEvent->setValue(float(steps) * _motionScaleFactor);
    return _motionEvent.get();
}

const SoEvent* SoQtPowerMate::buttonOf(bool isDown)
{
    SO_TRACE("SoQtPowerMate.cpp:SoQtPowerMate::buttonOf");
    _buttonEvent->setTime(SbTime::getTimeOfDay());
    _buttonEvent->setState(isDown ? SoButtonEvent::DOWN : SoButtonEvent::UP);
    return _buttonEvent.get();
}
