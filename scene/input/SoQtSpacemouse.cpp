/*
 * Reads the process's one 3D mouse through PadLink and hands its input to viewers as scene events.
 * A socket notifier wakes forwardPadEvents, which sends each event as a SpacemouseQtEvent to the
 * focused widget or active window; the translateEvent of a device there turns it into a motion or
 * button event. The devices share the notifier and the set of enabled devices, so the last one to
 * be disabled closes the mouse. When the link dies while open, a timer keeps trying to reopen it
 * as long as some device is enabled.
 */
#include "SoQtSpacemouse.h"

#include "InputQtEvent.h"
#include "InputTarget.h"
#include "PadLink.h"
#include "sceneInput.h"
#include "SoGlobalTraceBuffer.h"

#include <QSocketNotifier>
#include <QTimer>

#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/events/SoSpaceballButtonEvent.h>
#include <Inventor/SbRotation.h>
#include <Inventor/SbTime.h>

#include <algorithm>
#include <set>

namespace {

constexpr int _returnInterval = 3000; // ms

// Holds bare pointers, so a device must leave the set before it dies; its destructor sees to that
// through disable.
std::set<SoQtSpacemouse*> _enabledSpacemice;

/// Exists while the 3D mouse is open; forwards its events.
std::unique_ptr<QSocketNotifier> _openPad;

// Starts from zeros, so a Rest report carries no movement and motionOf turns it into a standstill.
SpacemouseReport reportOf(const PadLink::Event& event)
{
    SpacemouseReport report = {};
    switch (event.kind) {
    case PadLink::Event::ButtonPressed:
        report.state = SpacemouseReport::ButtonPressed;
        report.button = event.button;
        break;
    case PadLink::Event::ButtonReleased:
        report.state = SpacemouseReport::ButtonReleased;
        report.button = event.button;
        break;
    case PadLink::Event::Motion:
        report.state = SpacemouseReport::Motion;
        std::copy_n(event.translation, 3, report.translation);
        std::copy_n(event.rotation, 3, report.rotation);
        break;
    case PadLink::Event::Rest:
        report.state = SpacemouseReport::Rest;
        break;
    }
    return report;
}

// Declared ahead because opening, forwarding, closing and retrying refer to one another in a
// circle.
void openPad();
void closePad();
void awaitReturn();

// One wake-up may stand for several events, so they are read until none is left. Without a target
// an event is still taken out and dropped, so old movement does not wait for the next window. The
// report may live on the stack because sendEvent returns only after delivery.
void forwardPadEvents()
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemousePrivate::eventFilterCB");
    PadLink::Event event;
    // A receiver may disable the last device and so close the mouse.
    while (_openPad && PadLink::instance().nextEvent(event)) {
        if (QWidget* target = inputTarget()) {
            const SpacemouseReport report = reportOf(event);
            SpacemouseQtEvent qtEvent(&report);
            QCoreApplication::sendEvent(target, &qtEvent);
        }
    }
    // If _openPad is null here, a receiver has closed the mouse on purpose and no retry is due.
    if (_openPad && !PadLink::instance().isAlive()) {
        closePad();
        QTimer::singleShot(_returnInterval, qApp, awaitReturn);
    }
}

/// The service comes back when it was only started anew.
void awaitReturn()
{
    // A pending single shot is not called off, so it checks on arrival whether the mouse is still
    // wanted and whether enable has reopened it meanwhile.
    if (_enabledSpacemice.empty() || _openPad) {
        return;
    }
    openPad();
    if (!_openPad) {
        QTimer::singleShot(_returnInterval, qApp, awaitReturn);
    }
}

void openPad()
{
    if (PadLink::instance().open()) {
        _openPad = std::make_unique<QSocketNotifier>(PadLink::instance().descriptor(), QSocketNotifier::Read);
        QObject::connect(_openPad.get(), &QSocketNotifier::activated, forwardPadEvents);
    }
}

void closePad()
{
    if (_openPad) {
        // It may be the one that calls.
        _openPad->setEnabled(false);
        // Emptying _openPad at once ends the loop in forwardPadEvents, while the notifier itself
        // lives on until control is back in the event loop.
        _openPad.release()->deleteLater();
        PadLink::instance().close();
    }
}

} // namespace

SoQtSpacemouse::SoQtSpacemouse(Mask)
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::SoQtSpacemouse");
    InvInitInput();
    _motionEvent = std::make_unique<SoMotion3Event>();
    _buttonEvent = std::make_unique<SoSpaceballButtonEvent>();
}

SoQtSpacemouse::~SoQtSpacemouse()
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::~SoQtSpacemouse");
    SoQtSpacemouse::disable(nullptr, nullptr, nullptr);
}

int SoQtSpacemouse::exists()
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::exists");
    return _openPad != nullptr;
}

void SoQtSpacemouse::beep()
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::beep");
    if (_openPad) {
        PadLink::instance().beep();
    }
}

void SoQtSpacemouse::setTranslationScaleFactor(float factor)
{
    _translationScaleFactor = factor;
}

float SoQtSpacemouse::getTranslationScaleFactor() const
{
    return _translationScaleFactor;
}

void SoQtSpacemouse::setRotationScaleFactor(float factor)
{
    _rotationScaleFactor = factor;
}

float SoQtSpacemouse::getRotationScaleFactor() const
{
    return _rotationScaleFactor;
}

void SoQtSpacemouse::enable(QWidget* widget, SoQtEventHandler*, void*)
{
    // Without a widget the device opens nothing, but as a member of the set it still keeps open a
    // mouse that another device opened.
    _enabledSpacemice.insert(this);
    if (!_openPad && widget) {
        openPad();
    }
}

void SoQtSpacemouse::disable(QWidget*, SoQtEventHandler*, void*)
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::disable");
    _enabledSpacemice.erase(this);
    if (_enabledSpacemice.empty()) {
        closePad();
    }
}

const SoEvent* SoQtSpacemouse::translateEvent(QEvent* event)
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::translateEvent");
    const SpacemouseReport* report = SpacemouseQtEvent::reportOf(event);
    if (!report) {
        return nullptr;
    }
    switch (report->state) {
    case SpacemouseReport::Motion:
    case SpacemouseReport::Rest:
        return motionOf(*report);
    case SpacemouseReport::ButtonPressed:
    case SpacemouseReport::ButtonReleased:
        return buttonOf(*report);
    default:
        return nullptr;
    }
}

// The length of the rotation vector gives the angle and its direction the axis. With the default
// factors, a translation of (100, 0, 50) becomes (0.6, 0, -0.3), and a rotation of (30, 40, 0) has
// length 50 and so turns by 0.3 radians.
const SoEvent* SoQtSpacemouse::motionOf(const SpacemouseReport& report)
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::motionOf");
    // The device counts away from the user, the scene towards him.
    const SbVec3f translation(report.translation[0], report.translation[1], -float(report.translation[2]));
    const SbVec3f axis(report.rotation[0], report.rotation[1], -float(report.rotation[2]));
    const float angle = axis.length() * _rotationScaleFactor;
    _motionEvent->setTime(SbTime::getTimeOfDay());
    _motionEvent->setTranslation(translation * _translationScaleFactor);
    // A zero vector has no direction to turn about, so a report without rotation gets the
    // identity.
    _motionEvent->setRotation(angle == 0 ? SbRotation::identity() : SbRotation(axis, angle));
    return _motionEvent.get();
}

const SoEvent* SoQtSpacemouse::buttonOf(const SpacemouseReport& report)
{
    SO_TRACE("SoQtSpacemouse.cpp:SoQtSpacemouse::buttonOf");
    _buttonEvent->setTime(SbTime::getTimeOfDay());
    _buttonEvent->setButton(SoSpaceballButtonEvent::Button(report.button));
    _buttonEvent->setState(report.state == SpacemouseReport::ButtonPressed ? SoButtonEvent::DOWN : SoButtonEvent::UP);
    return _buttonEvent.get();
}
