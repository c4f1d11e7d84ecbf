/*
 * Checks the input devices without hardware, by installing scripted links in place of the real
 * ones. Some tests hand a report straight to translateEvent and look at the scene event that
 * results; others enable a device, script the link and wait until the focused Receiver has
 * translated what arrives. The two links are shared by all tests and their counters are never
 * reset.
 */
#include "ActiveWindow.h"
#include "InputQtEvent.h"
#include "sceneBridge.h"
#include "ScriptedPad.h"
#include "SoAppleRemoteButtonEvent.h"
#include "SoPowerMateButtonEvent.h"
#include "SoPowerMateMotionEvent.h"
#include "SoQtAppleRemote.h"
#include "SoQtPowerMate.h"
#include "SoQtSpacemouse.h"
#include "SoQtWiiMote.h"
#include "SoWiiMoteButtonEvent.h"
#include "WandLink.h"

#include <QApplication>
#include <QDialog>
#include <QtTest>
#include <QWidget>

#include <Inventor/events/SoLocation2Event.h>
#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/events/SoSpaceballButtonEvent.h>
#include <Inventor/Qt/SoQt.h>

#include <deque>

namespace {

/// Wii remotes that do what a test says.
struct ScriptedWand : WandLink
{
    // Counts failed attempts too. 0 reports success and -1 that no remote can be reached.
    int enable(int, int) override
    {
        ++numEnabled;
        return isReachable ? 0 : -1;
    }
    void disable(int) override { ++numDisabled; }
    // Hands out the oldest event and removes it; false tells the caller that the queue is empty.
    bool pollEvent(WiiRemoteEvent& event, bool, int) override
    {
        if (events.empty()) {
            return false;
        }
        event = events.front();
        events.pop_front();
        return true;
    }

    bool isReachable = true;
    int numEnabled = 0;
    int numDisabled = 0;
    std::deque<WiiRemoteEvent> events;
};

/// Translates everything that it receives.
class Receiver : public QWidget
{
public:
    explicit Receiver(SoQtDevice& device) : _device(device) {}

    QStringList received;

protected:
    // Records the type name of each translated event in order of arrival, then passes the Qt event
    // on, so the widget still handles show, focus and the like.
    bool event(QEvent* event) override
    {
        if (const SoEvent* translated = _device.translateEvent(event)) {
            received += translated->getTypeId().getName().getString();
        }
        return QWidget::event(event);
    }

private:
    // Only a reference, so a test has to declare the device before its receiver.
    SoQtDevice& _device;
};

/// What a device makes of a report.
template <class QtEvent, class Report> const SoEvent* translate(SoQtDevice& device, const Report& report)
{
    QtEvent event(&report);
    return device.translateEvent(&event);
}

// Finds the first top-level dialog, visible or not, and null if there is none. The tests open no
// other dialog, so a hit is the one that shows how to wake the remote.
QDialog* activationDialog()
{
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        if (auto* dialog = qobject_cast<QDialog*>(widget)) {
            return dialog;
        }
    }
    return nullptr;
}

} // namespace

// Qt Test runs the slots in the order of their declaration. Several tests compare the shared
// counters with absolute numbers, so moving a test or adding one that enables a device can break
// others.
class TestInputDevices : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void spacemouseIsOpenWhileADeviceIsEnabled();
    void spacemouseReportsReachTheFocus();
    void spacemouseIsTranslated();
    void knobIsTranslated();
    void remoteControlIsTranslated();
    void wiiRemoteIsTranslated();
    void wiiRemoteShowsOneDialog();
    void cleanupTestCase();

private:
    ScriptedPad* _pad;
    ScriptedWand* _wand;
};

// The links are installed before any device exists. Ownership moves to install, and the raw
// pointers are kept only to script the links and read their counters.
void TestInputDevices::initTestCase()
{
    auto pad = std::make_unique<ScriptedPad>();
    auto wand = std::make_unique<ScriptedWand>();
    _pad = pad.get();
    _wand = wand.get();
    PadLink::install(std::move(pad));
    WandLink::install(std::move(wand));
    SoQt::init("Test", "Test");
    InvInitInventor();
}

// Takes the scripted links out again; _pad and _wand must not be used after this.
void TestInputDevices::cleanupTestCase()
{
    PadLink::install(nullptr);
    WandLink::install(nullptr);
}

// The pad is shared: the first device enabled for a widget opens it and the last one disabled
// closes it. Enabling without a widget doesn't count.
void TestInputDevices::spacemouseIsOpenWhileADeviceIsEnabled()
{
    QWidget widget;
    SoQtSpacemouse first;
    SoQtSpacemouse second;
    // Nothing is enabled yet, so this beep must not reach the pad. The count of 1 after the second
    // beep shows that it didn't.
    SoQtSpacemouse::beep();
    first.enable(nullptr, nullptr, nullptr);
    QCOMPARE(_pad->numOpened, 0);
    first.enable(&widget, nullptr, nullptr);
    second.enable(&widget, nullptr, nullptr);
    QCOMPARE(_pad->numOpened, 1);
    SoQtSpacemouse::beep();
    QCOMPARE(_pad->numBeeps, 1);
    first.disable(&widget, nullptr, nullptr);
    QCOMPARE(_pad->numClosed, 0);
    second.disable(&widget, nullptr, nullptr);
    QCOMPARE(_pad->numClosed, 1);

    // An open that fails must not be matched by a close, so numClosed stays at 1.
    _pad->isPluggedIn = false;
    first.enable(&widget, nullptr, nullptr);
    first.disable(&widget, nullptr, nullptr);
    QCOMPARE(_pad->numClosed, 1);
    _pad->isPluggedIn = true;

    // The service ends and comes back.
    first.enable(&widget, nullptr, nullptr);
    // Taken after the enable, so that the last check sees just the one open that follows the
    // return of the service.
    const int numOpened = _pad->numOpened;
    _pad->isPluggedIn = false;
    // The values don't matter. The event makes the descriptor readable while isAlive already
    // answers false, and the device is expected to close the pad.
    _pad->scriptMotion(0, 0, 0, 0, 0, 0);
    QTRY_COMPARE(_pad->numClosed, 2);
    QVERIFY(!SoQtSpacemouse::exists());
    _pad->isPluggedIn = true;
    // Allows 20 seconds, more than the macro's usual 5, for the device to find the pad again.
    QTRY_VERIFY_WITH_TIMEOUT(SoQtSpacemouse::exists(), 20000);
    QCOMPARE(_pad->numOpened, numOpened + 1);
}

// Goes the whole way from the pipe to the focus widget. The window has to be active first, since
// otherwise no widget has the focus and the reports have no receiver.
void TestInputDevices::spacemouseReportsReachTheFocus()
{
    SoQtSpacemouse device;
    Receiver receiver(device);
    receiver.show();
    QVERIFY(becomesActive(&receiver));
    receiver.setFocus();
    QTRY_COMPARE(QApplication::focusWidget(), &receiver);
    device.enable(&receiver, nullptr, nullptr);
    _pad->scriptMotion(1, 0, 0, 0, 0, 0);
    PadLink::Event button;
    button.kind = PadLink::Event::ButtonPressed;
    _pad->script(button);
    QTRY_COMPARE(receiver.received, QStringList({"SoMotion3Event", "SoSpaceballButtonEvent"}));
}

// Each unit counts 0.006 and z changes its sign: 10, 20, 30 becomes 0.06, 0.12, -0.18, and a turn
// of 100 about z becomes 0.6 radians about the negative z axis.
void TestInputDevices::spacemouseIsTranslated()
{
    SoQtSpacemouse device;
    const auto* motion = static_cast<const SoMotion3Event*>(
        translate<SpacemouseQtEvent>(device, SpacemouseReport{SpacemouseReport::Motion, {10, 20, 30}, {0, 0, 100}, 0}));
    QVERIFY(motion->getTranslation().equals(SbVec3f(0.06f, 0.12f, -0.18f), 1e-6f));
    SbVec3f axis;
    float angle;
    motion->getRotation().getValue(axis, angle);
    QVERIFY(axis.equals(SbVec3f(0, 0, -1), 1e-6f));
    QVERIFY(std::abs(angle - 0.6f) < 1e-5f);

    // The result is ignored on purpose: motion still points to the device's own event, which the
    // rest report must set back to no movement.
    translate<SpacemouseQtEvent>(device, SpacemouseReport{SpacemouseReport::Rest, {}, {}, 0});
    QCOMPARE(motion->getTranslation(), SbVec3f(0, 0, 0));
    QCOMPARE(motion->getRotation(), SbRotation::identity());

    const auto* button = static_cast<const SoSpaceballButtonEvent*>(
        translate<SpacemouseQtEvent>(device, SpacemouseReport{SpacemouseReport::ButtonReleased, {}, {}, 3}));
    QCOMPARE(int(button->getButton()), 3);
    QCOMPARE(button->getState(), SoButtonEvent::UP);
    // A report kind that the device doesn't know gives null.
    QCOMPARE(translate<SpacemouseQtEvent>(device, SpacemouseReport{4, {}, {}, 0}), nullptr);
}

// With a scale factor of 0.5, three steps backwards give -3 * 0.5 = -1.5. Unknown report kinds and
// the events of other devices give null.
void TestInputDevices::knobIsTranslated()
{
    SoQtPowerMate device;
    device.setMotionScaleFactor(0.5f);
    const auto* motion = static_cast<const SoPowerMateMotionEvent*>(
        translate<PowerMateQtEvent>(device, PowerMateReport{PowerMateReport::Rotation, -3}));
    QCOMPARE(motion->getValue(), -1.5f);
    const auto* button = static_cast<const SoPowerMateButtonEvent*>(
        translate<PowerMateQtEvent>(device, PowerMateReport{PowerMateReport::ButtonPressed, 0}));
    QCOMPARE(button->getState(), SoButtonEvent::DOWN);
    QCOMPARE(translate<PowerMateQtEvent>(device, PowerMateReport{5, 0}), nullptr);
    QCOMPARE(translate<SpacemouseQtEvent>(device, SpacemouseReport{}), nullptr);
}

void TestInputDevices::remoteControlIsTranslated()
{
    SoQtAppleRemote device;
    const auto* button = static_cast<const SoAppleRemoteButtonEvent*>(
        translate<AppleRemoteQtEvent>(device, AppleRemoteReport{AppleRemoteReport::ButtonReleased, 7}));
    QCOMPARE(button->getState(), SoButtonEvent::UP);
    QCOMPARE(int(button->getButton()), 7);
    // Code that looks for 3D mouse buttons must not take this event for one.
    QVERIFY(!button->isOfType(SoSpaceballButtonEvent::getClassTypeId()));
    QCOMPARE(translate<SpacemouseQtEvent>(device, SpacemouseReport{}), nullptr);
}

void TestInputDevices::wiiRemoteIsTranslated()
{
    SoQtWiiMote device;
    WiiRemoteState state;
    // The event refers to the state through this array, so later changes to state are seen without
    // setting event.states again.
    const WiiRemoteState* const states[] = {&state};
    WiiRemoteEvent event;
    event.states = states;

    event.kind = WiiRemoteEvent::Infrared;
    // The fraction is cut off, not rounded: 100.7 becomes 100.
    state.infraredX = 100.7f;
    const auto* location = static_cast<const SoLocation2Event*>(translate<WiiRemoteQtEvent>(device, event));
    QCOMPARE(location->getPosition(), SbVec2s(100, 0));

    // The rows go through one device in this order and depend on it. Going from 0 to 20 in x gives
    // -20, but the next step from 20 to 25 gives no translation. Likewise z at 0.97 doesn't turn
    // yet, while 0.5 does.
    struct
    {
        SbVec3f acceleration;
        SbVec3f translation;
        bool turns;
    } const motions[] = {
        {SbVec3f(0, 0, 1), SbVec3f(0, 0, 0), false},    {SbVec3f(20, 0, 1), SbVec3f(-20, 0, 0), false},
        {SbVec3f(25, 0, 1), SbVec3f(0, 0, 0), false},   {SbVec3f(25, 0, 0.97f), SbVec3f(0, 0, 0), false},
        {SbVec3f(25, 0, 0.5f), SbVec3f(0, 0, 0), true},
    };
    event.kind = WiiRemoteEvent::Motion;
    for (const auto& expected : motions) {
        expected.acceleration.getValue(state.acceleration[0], state.acceleration[1], state.acceleration[2]);
        const auto* motion = static_cast<const SoMotion3Event*>(translate<WiiRemoteQtEvent>(device, event));
        QCOMPARE(motion->getTranslation(), expected.translation);
        QCOMPARE(motion->getRotation() != SbRotation::identity(), expected.turns);
    }

    event.kind = WiiRemoteEvent::ButtonPressed;
    event.button = 3;
    const SoEvent* button = translate<WiiRemoteQtEvent>(device, event);
    QVERIFY(SoWiiMoteButtonEvent::isButtonPressEvent(button, 3));
    QVERIFY(SoWiiMoteButtonEvent::isButtonPressEvent(button, SoWiiMoteButtonEvent::ANY));
    QVERIFY(!SoWiiMoteButtonEvent::isButtonPressEvent(button, 4));
    QVERIFY(!SoWiiMoteButtonEvent::isButtonReleaseEvent(button, 3));
    // location is still valid here, because the device keeps a separate event for each kind and
    // the button has not overwritten it.
    QVERIFY(!SoWiiMoteButtonEvent::isButtonPressEvent(location, 3));
}

// Two devices share one dialog and one connection. The dialog stays until the last device is
// disabled, and only then is the link disabled, once. Calls without a widget do neither.
void TestInputDevices::wiiRemoteShowsOneDialog()
{
    QWidget widget;
    SoQtWiiMote first;
    SoQtWiiMote second;
    first.enable(nullptr, nullptr, nullptr);
    first.disable(nullptr, nullptr, nullptr);
    QVERIFY(!activationDialog());
    QCOMPARE(_wand->numDisabled, 0);

    first.enable(&widget, nullptr, nullptr);
    QDialog* dialog = activationDialog();
    QVERIFY(dialog && dialog->isVisible());
    second.enable(&widget, nullptr, nullptr);
    QCOMPARE(QApplication::topLevelWidgets().count(dialog), 1);
    first.disable(&widget, nullptr, nullptr);
    QVERIFY(activationDialog());
    second.disable(&widget, nullptr, nullptr);
    // The search finds hidden dialogs as well, so the dialog must be destroyed at once, not just
    // closed.
    QVERIFY(!activationDialog());
    QCOMPARE(_wand->numDisabled, 1);

    // The timer polls while somebody can receive.
    Receiver receiver(first);
    receiver.show();
    QVERIFY(becomesActive(&receiver));
    receiver.setFocus();
    QTRY_COMPARE(QApplication::focusWidget(), &receiver);
    WiiRemoteEvent event;
    event.kind = WiiRemoteEvent::ButtonPressed;
    event.button = 1;
    // pollEvent removes what it hands out, so two equal events must arrive as exactly two, even
    // with two devices alive.
    _wand->events = {event, event};
    QTRY_COMPARE(receiver.received, QStringList({"SoWiiMoteButtonEvent", "SoWiiMoteButtonEvent"}));
}

// Makes the application object before the tests run, which widgets need. The moc file is included
// below because the Q_OBJECT class is declared in a source file.
QTEST_MAIN(TestInputDevices)
#include "TestInputDevices.moc"
