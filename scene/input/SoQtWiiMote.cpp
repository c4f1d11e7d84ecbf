/*
 * Polls Wii remotes through WandLink and turns their reports into location, motion and button
 * events. Each device's timer calls pollWand, which sends the waiting events to the focused widget
 * or active window; the translateEvent of a device there picks the conversion by kind. The set of
 * enabled devices, the last acceleration, the dialog and the open flag are shared by all devices.
 * When the last enabled device is disabled, the wand is closed and the dialog removed.
 */
#include "SoQtWiiMote.h"

#include "InputQtEvent.h"
#include "InputTarget.h"
#include "sceneInput.h"
#include "SoGlobalTraceBuffer.h"
#include "SoWiiMoteButtonEvent.h"
#include "WandLink.h"

#include <QDialog>
#include <QLabel>
#include <QPointer>
#include <QVBoxLayout>

#include <Inventor/events/SoLocation2Event.h>
#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/SbRotation.h>
#include <Inventor/SbTime.h>
#include <Inventor/sensors/SoTimerSensor.h>

#include <cmath>
#include <set>

namespace {

std::set<SoQtWiiMote*> _enabledWiiMotes;

/// Of whichever remote moved last, as long as the process runs.
SbVec3f _previousAcceleration(0, 0, 1);

/// A remote that lies still trembles by less than this.
constexpr float _minTranslation = 10.5f;
// Compared with 1 minus the z acceleration, so z must fall below 0.96 before a tilt counts.
constexpr float _minAngle = 0.04f;

/// Tells the user how to wake a remote up. There is one, from the first enabled device to the last.
QPointer<QDialog> _activationDialog;
bool _isWandOpen = false;

void showActivationDialog()
{
    if (_activationDialog) {
        return;
    }
    _activationDialog = new QDialog;
    // When the user closes the dialog it is deleted and the QPointer turns null, so a later enable
    // can show a new one and closeWand does not delete it twice.
    _activationDialog->setAttribute(Qt::WA_DeleteOnClose);
    auto* layout = new QVBoxLayout(_activationDialog);
    layout->addWidget(new QLabel("Press Wii button 1 and 2 simultaneously to activate the device"));
    _activationDialog->show();
}

// May run with nothing open, as when a device that was never enabled is destroyed: the flag then
// keeps the link untouched, and deleting a null dialog does nothing.
void closeWand()
{
    if (_isWandOpen && WandLink::instance()) {
        WandLink::instance()->disable(0);
    }
    _isWandOpen = false;
    delete _activationDialog;
}

void pollWand()
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMotePrivate::timer");
    WandLink* link = WandLink::instance();
    // Guarded, because a receiver may delete the widget while it handles an event; the loop then
    // stops. The target is chosen once per poll, so a change of focus counts from the next one.
    const QPointer<QWidget> target = inputTarget();
    WiiRemoteEvent event;
    for (bool isFirst = true; link && target && link->pollEvent(event, isFirst, 0); isFirst = false) {
        WiiRemoteQtEvent qtEvent(&event);
        QCoreApplication::sendEvent(target, &qtEvent);
    }
}

void pollWandCB(void*, SoSensor*)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMotePrivate::timerCB");
    pollWand();
}

} // namespace

SoQtWiiMote::SoQtWiiMote(Mask mask) : _mask(mask)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::SoQtWiiMote");
    InvInitInput();
    _pollTimer = std::make_unique<SoTimerSensor>(pollWandCB, nullptr);
    // Every 0.05 seconds makes 20 polls a second. The timer runs from construction on; enable and
    // disable do not touch it.
    _pollTimer->setInterval(SbTime(0.05));
    _pollTimer->schedule();
    _locationEvent = std::make_unique<SoLocation2Event>();
    _motionEvent = std::make_unique<SoMotion3Event>();
    _buttonEvent = std::make_unique<SoWiiMoteButtonEvent>();
}

SoQtWiiMote::~SoQtWiiMote()
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::~SoQtWiiMote");
    SoQtWiiMote::disable(nullptr, nullptr, nullptr);
}

int SoQtWiiMote::exists()
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::exists");
    return WandLink::instance() != nullptr;
}

void SoQtWiiMote::enable(QWidget* widget, SoQtEventHandler*, void*)
{
    // Entered before the checks, so this device holds open a wand that another one opened, even
    // when its own call to the link returns -1.
    _enabledWiiMotes.insert(this);
    WandLink* link = WandLink::instance();
    if (!widget || !link || link->enable(_mask, -1) == -1) {
        return;
    }
    _isWandOpen = true;
    showActivationDialog();
}

void SoQtWiiMote::disable(QWidget*, SoQtEventHandler*, void*)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::disable");
    _enabledWiiMotes.erase(this);
    if (_enabledWiiMotes.empty()) {
        closeWand();
    }
}

const SoEvent* SoQtWiiMote::translateEvent(QEvent* event)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::translateEvent");
    const WiiRemoteEvent* report = WiiRemoteQtEvent::reportOf(event);
    if (!report) {
        return nullptr;
    }
    // The report names its remote by index. For infrared and motion the entry at that index must
    // point to a state; buttons need only the event itself.
    switch (report->kind) {
    case WiiRemoteEvent::Infrared:
        return locationOf(*report->states[report->remote]);
    case WiiRemoteEvent::Motion:
        return motionOf(*report->states[report->remote]);
    case WiiRemoteEvent::ButtonPressed:
    case WiiRemoteEvent::ButtonReleased:
        return buttonOf(*report);
    default:
        return nullptr;
    }
}

const SoEvent* SoQtWiiMote::locationOf(const WiiRemoteState& state)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::locationOf");
    _locationEvent->setTime(SbTime::getTimeOfDay());
    // Fractions are cut off, not rounded: 312.7 becomes 312.
    _locationEvent->setPosition(SbVec2s(short(int(state.infraredX)), short(int(state.infraredY))));
    return _locationEvent.get();
}

const SoEvent* SoQtWiiMote::motionOf(const WiiRemoteState& state)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::motionOf");
    const SbVec3f current(state.acceleration);
    SbVec3f translation = _previousAcceleration - current;
    for (int i = 0; i < 3; ++i) {
        if (std::abs(translation[i]) <= _minTranslation) {
            translation[i] = 0;
        }
    }
    // Stored only after the difference is taken; any earlier and each difference would be zero.
    _previousAcceleration = current;

    // Tilt is measured by how far z has dropped from 1. A reading of (0, 0.6, 0.8) gives an angle
    // of 0.2 radians about (-0.6, 0, 0.2), as x and y change places. A z of 0.97 gives 0.03, which
    // is below _minAngle and means no rotation, and so does a z above 1, whose angle is negative.
    const float angle = 1 - current[2];
    const SbVec3f axis = SbVec3f(0, 0, 1) - SbVec3f(current[1], current[0], current[2]);
    _motionEvent->setTime(SbTime::getTimeOfDay());
    _motionEvent->setTranslation(translation);
    _motionEvent->setRotation(angle > _minAngle ? SbRotation(axis, angle) : SbRotation::identity());
    return _motionEvent.get();
}

const SoEvent* SoQtWiiMote::buttonOf(const WiiRemoteEvent& event)
{
    SO_TRACE("SoQtWiiMote.cpp:SoQtWiiMote::buttonOf");
    _buttonEvent->setTime(SbTime::getTimeOfDay());
    _buttonEvent->setButton(event.button);
    _buttonEvent->setState(event.kind == WiiRemoteEvent::ButtonPressed ? SoButtonEvent::DOWN : SoButtonEvent::UP);
    return _buttonEvent.get();
}
