#include "ORVAGlobalEventFilter.h"

#include "kxCAPI.h"
#include "ORVABasics.h"
#include "ORVAGlobalResources.h"
#include "ORVAGLWidgets.h"
#include "ORVAPushButton.h"
#include "ORVASecureTimer.h"
#include "ORVAWidgetControl.h"
#include "ORVAWindowControl.h"
#include "ScriptWatch.h"
#include "typedText.h"

#include <algorithm>
#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QContextMenuEvent>
#include <QEventLoop>
#include <QKeyEvent>
#include <QMessageBox>
#include <QMetaMethod>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QShortcutEvent>
#include <QTabBar>
#include <QTextEdit>
#include <QThread>
#include <QWheelEvent>
#include <QWindow>

ORVAGlobalEventFilter* ORVAGlobalEventFilter::_self = nullptr;

namespace {

constexpr float firstFeedback = 0.5f;
constexpr float feedbackInterval = 0.2f;
constexpr int waitCursorCount = 4;
constexpr int clicked = 1;

/// Indexed by event type; X has no name. Panel definitions name events by them.
const QStringList& names()
{
    static const QStringList names =
        QStringLiteral(
            "None Timer MouseButtonPress MouseButtonRelease MouseButtonDblClick MouseMove KeyPress KeyRelease FocusIn "
            "FocusOut Enter Leave Paint Move Resize Create Destroy Show Hide Close Quit Reparent ShowMinimized "
            "ShowNormal WindowActivate WindowDeactivate ShowToParent HideToParent ShowMaximized ShowFullScreen Accel "
            "Wheel AccelAvailable CaptionChange IconChange ParentFontChange ApplicationFontChange ParentPaletteChange "
            "ApplicationPaletteChange PaletteChange Clipboard X Speech X X X X X X X SockAct AccelOverride "
            "DeferredDelete X X X X X X X DragEnter DragMove DragLeave Drop DragResponse X X X X X ChildInserted "
            "ChildRemoved LayoutHint ShowWindowRequest WindowBlocked WindowUnblocked X X X X ActivateControl "
            "DeactivateControl ContextMenu IMStart IMCompose IMEnd Accessibility TabletMove LocaleChange "
            "LanguageChange LayoutDirectionChange Style TabletPress TabletRelease OkRequest HelpRequest")
            .split(QLatin1Char(' '));
    return names;
}

bool isMouseEvent(QEvent::Type type)
{
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease ||
           type == QEvent::MouseButtonDblClick || type == QEvent::MouseMove;
}

bool isUse(QEvent::Type type)
{
    return type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick || type == QEvent::KeyPress ||
           type == QEvent::Wheel || type == QEvent::Drop;
}

/// Only texts that can be edited keep these keys from the menus by themselves.
bool isKeyOfText(const QObject* watched, const QKeyEvent* key)
{
    static const QKeySequence::StandardKey keys[] = {
        QKeySequence::Copy, QKeySequence::Cut, QKeySequence::Paste, QKeySequence::SelectAll};
    return (qobject_cast<const QTextEdit*>(watched) || qobject_cast<const QPlainTextEdit*>(watched)) &&
           std::any_of(std::begin(keys), std::end(keys), [key](auto standard) { return key->matches(standard); });
}

/// Message boxes take the letter that is underlined on a button for a click on it, even without Alt. But a box may open
/// under the hands of somebody who types, and its button may discard work.
bool isLetterForButton(const QObject* watched, const QKeyEvent* key)
{
    const QString text = key->text();
    return qobject_cast<const QMessageBox*>(watched) && !text.isEmpty() && text[0].isLetterOrNumber() &&
           !(key->modifiers() & (Qt::AltModifier | Qt::ControlModifier));
}

bool isTurnedByWheel(const QWidget* widget)
{
    static const char* const editors[] = {
        "QComboBox", "QSlider", "QtThumbWheel", "ORVANumberWidget", "ORVAIntervalSlider"};
    return std::any_of(
        std::begin(editors), std::end(editors), [widget](const char* editor) { return widget->inherits(editor); });
}

/// Who scrolls a panel with the wheel doesn't mean the values that pass below the mouse.
bool isPassedBy(const QWidget* widget)
{
    if (!isTurnedByWheel(widget) || widget->hasFocus() || widget->isAncestorOf(QApplication::focusWidget()) ||
        widget->property("wheelIsForScript").toBool()) {
        return false;
    }
    for (; !widget->isWindow(); widget = widget->parentWidget()) {
        const auto* const area = qobject_cast<const QScrollArea*>(widget);
        if (area && area->verticalScrollBar()->maximum() > 0) {
            return true;
        }
    }
    return false;
}

/// A touchpad makes many small turns. These would take each for a notch of the wheel, or be deaf to it.
bool countsNotches(const QWidget* widget)
{
    return isTurnedByWheel(widget) || orvaIsGLWidget(widget) || qobject_cast<const QTabBar*>(widget) ||
           widget->property("wheelIsForScript").toBool();
}

/// An EventFilter of the panel watches the widget that has the keyboard, or one around it.
bool areKeysForScript(const QWidget* window)
{
    const QWidget* widget = window->focusWidget();
    while (widget && !widget->property("keysAreForScript").toBool()) {
        widget = widget == window ? nullptr : widget->parentWidget();
    }
    return widget;
}

/// Timers of these fire after the computation: what they run may change the network.
bool isTimerHeld(QObject* watched)
{
    static const char* const heldClasses[] = {
        "QSingleShotTimer", "ORVASecureTimer", "ORVAScriptTimer", "BackgroundTaskManagerPrivate"};
    const char* const name = watched->metaObject()->className();
    return !watched->parent() || orvaIsGLWidget(watched) ||
           std::any_of(
               std::begin(heldClasses), std::end(heldClasses),
               [name](const char* held) { return qstrcmp(name, held) == 0; }) ||
           watched->parent()->property(orvaSceneViewerProperty).toBool();
}

/// A held timer may have been stopped since.
bool isRunning(QObject* object, int timerId)
{
    const auto timers = QAbstractEventDispatcher::instance()->registeredTimers(object);
    return std::any_of(timers.begin(), timers.end(), [timerId](const auto& timer) { return timer.timerId == timerId; });
}

/// Qt drops a second deleteLater() of an object for which events wait, so a stand-in is deleted and takes it along.
void deleteLaterAgain(QObject* object)
{
    auto* standIn = new QObject;
    QObject::connect(standIn, &QObject::destroyed, object, [object] { delete object; });
    standIn->deleteLater();
}

} // namespace

void ORVAGlobalEventFilter::init()
{
    if (!_self) {
        _self = new ORVAGlobalEventFilter;
    }
}

void ORVAGlobalEventFilter::cleanup()
{
    delete _self;
    _self = nullptr;
}

ORVAGlobalEventFilter::ORVAGlobalEventFilter() : QObject(orvaGlobalParent())
{
    _sinceAwake.start();
    _activityTimer = new ORVASecureTimer(this);
    _activityTimer->setInterval(1000);
    connect(_activityTimer, &QTimer::timeout, this, &ORVAGlobalEventFilter::userActivityCheck);
    resetUserActivity();

    KXHostSetProgressCB(this, progressCB);
    KXHostSetBreakCheckCB(this, breakCheckCB);
    qApp->installEventFilter(this);
    auto* dispatcher = QAbstractEventDispatcher::instance(thread());
    connect(dispatcher, &QAbstractEventDispatcher::awake, this, &ORVAGlobalEventFilter::awake);
    // Qt tells of waking before it waits, so the time runs from the first event after the wait.
    connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, this, [this] { _loopWasIdle = true; });
}

ORVAGlobalEventFilter::~ORVAGlobalEventFilter()
{
    KXHostSetProgressCB(nullptr, nullptr);
    KXHostSetBreakCheckCB(nullptr, nullptr);
}

QString ORVAGlobalEventFilter::eventName(int type)
{
    return names().value(type, QStringLiteral("user(%1)").arg(type));
}

int ORVAGlobalEventFilter::eventType(const QString& name)
{
    return name == QLatin1String("X") ? -1 : names().indexOf(name);
}

QStringList ORVAGlobalEventFilter::eventNames()
{
    QStringList result = names().mid(1);
    result.removeAll(QStringLiteral("X"));
    return result;
}

// --- the kernel's callbacks ------------------------------------------------------------------------------------------

void ORVAGlobalEventFilter::progressCB(void* filter, const char* source, const char* status)
{
    static_cast<ORVAGlobalEventFilter*>(filter)->progress(source, status);
}

int ORVAGlobalEventFilter::breakCheckCB(void* filter, void** object)
{
    // A stopped script may compute what it saves.
    return static_cast<ORVAGlobalEventFilter*>(filter)->breakCheck(object) != 0 && !ScriptWatch::isCleaningUp();
}

void* ORVAGlobalEventFilter::takeBreakObject()
{
    return _breakObjects.isEmpty() ? nullptr : _breakObjects.takeFirst();
}

int ORVAGlobalEventFilter::breakCheck(void** object)
{
    if (_processingLevel > 0) {
        return 0;
    }
    _breakCheckSeen = true;
    if (!_shouldBreak) {
        _passTimersAndPaints = false;
        const bool takesLong = secondsSinceAwake() > firstFeedback;
        if (takesLong) {
            emit progressed();
        }
        processGuarded();
        // While a mouse button is down, as on a slider, no event tells of the key.
        _shouldBreak = _shouldBreak || (takesLong && _mouseButtonDown && _stopKey.isPressed());
    }
    if (object) {
        *object = takeBreakObject();
    }
    return _shouldBreak ? 1 : 0;
}

float ORVAGlobalEventFilter::secondsSinceAwake()
{
    if (_loopWasIdle) {
        _loopWasIdle = false;
        _sinceAwake.restart();
    }
    return static_cast<float>(_sinceAwake.elapsed()) / 1000;
}

void ORVAGlobalEventFilter::progress(const char* source, const char* status)
{
    const float now = secondsSinceAwake();
    const float sinceFeedback = now - _lastFeedbackTime;
    if (sinceFeedback < 0) {
        _lastFeedbackTime = now;
        return;
    }
    if (now <= firstFeedback || sinceFeedback <= feedbackInterval) {
        return;
    }
    showNextWaitCursor();
    _lastFeedbackTime = now;
    emit progressed();
    emit message(QString::fromUtf8(source) + QLatin1Char(' ') + QString::fromUtf8(status));
    if (!_breakCheckSeen) {
        _passTimersAndPaints = false;
        refreshGUI();
    }
}

void ORVAGlobalEventFilter::showNextWaitCursor()
{
    if (_waitCursors.isEmpty()) {
        for (int i = 1; i <= waitCursorCount; ++i) {
            const QPixmap picture = ORVAGlobalResources::pixmap(QStringLiteral("waitCursor%1.png").arg(i));
            _waitCursors.append(picture.isNull() ? QCursor(Qt::WaitCursor) : QCursor(picture));
        }
    }
    if (!_waitCursorActive) {
        _waitCursorActive = true;
        _waitCursorIndex = 0;
        QApplication::setOverrideCursor(_waitCursors[0]);
    } else {
        QApplication::changeOverrideCursor(_waitCursors[_waitCursorIndex]);
    }
    _waitCursorIndex = (_waitCursorIndex + 1) % waitCursorCount;
}

// --- processing events -----------------------------------------------------------------------------------------------

void ORVAGlobalEventFilter::processGuarded()
{
    if (_processingLevel++ == 0) {
        _modalBefore = QApplication::activeModalWidget();
    }
    if (_mouseButtonDown && secondsSinceAwake() > firstFeedback) {
        // The release may wait behind what the press has started.
        _mouseButtonDown = _stopKey.isMouseHeld();
    }
    if (!_mouseButtonDown) {
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    }
    --_processingLevel;
}

void ORVAGlobalEventFilter::refreshGUI()
{
    processGuarded();
}

void ORVAGlobalEventFilter::processEventsNoDelete()
{
    if (!_self) {
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
        return;
    }
    if (_self->_processingLevel == 0) {
        _self->_passTimersAndPaints = true;
    }
    _self->processGuarded();
    _self->_passTimersAndPaints = false;
}

void ORVAGlobalEventFilter::awake()
{
    if (_processingLevel > 0) {
        return;
    }
    _breakObjects.clear();
    _breakCheckSeen = false;
    _sinceAwake.restart();
    if (_waitCursorActive) {
        QApplication::restoreOverrideCursor();
        _waitCursorActive = false;
    }
    _shouldBreak = false;
    sendDelayedEvents();
}

void ORVAGlobalEventFilter::sendDelayedEvents()
{
    if (_sendingDelayedEvents || (_delayedTimers.empty() && _delayedEvents.empty() && _delayedDeletes.empty())) {
        return;
    }
    _sendingDelayedEvents = true;
    const auto timers = std::exchange(_delayedTimers, {});
    for (const HeldTimer& timer : timers) {
        if (timer.receiver && isRunning(timer.receiver, timer.id)) {
            QTimerEvent event(timer.id);
            QCoreApplication::sendEvent(timer.receiver, &event);
        }
    }
    auto events = std::exchange(_delayedEvents, {});
    // The window knows where a Tab has led, and which editor a value has opened or disabled. But a click after the
    // first keys has taken the keyboard from them before it was held, and below a dialog the window would drop them.
    const auto firstKey = std::find_if(events.begin(), events.end(), [](const HeldEvent& held) {
        return held.window && held.event->type() == QEvent::KeyPress;
    });
    const bool isClicked = std::any_of(
        firstKey, events.end(), [](const HeldEvent& held) { return held.event->type() == QEvent::MouseButtonPress; });
    const QWidget* const dialog = QApplication::activeModalWidget();
    for (HeldEvent& held : events) {
        const bool isForWindow = held.window && !isClicked && (!dialog || dialog->windowHandle() == held.window);
        if (QObject* const receiver = isForWindow ? held.window : held.receiver) {
            QCoreApplication::postEvent(receiver, held.event.release());
        }
    }
    // Not deleted at once: the loop may have woken inside a dialog that one of these objects opened.
    const auto deletes = std::exchange(_delayedDeletes, {});
    for (const auto& object : deletes) {
        if (object) {
            deleteLaterAgain(object);
        }
    }
    _sendingDelayedEvents = false;
    if (!_delayedTimers.empty()) {
        // What these timers ran has computed, too. The loop must not fall asleep over the next ones.
        QAbstractEventDispatcher::instance()->wakeUp();
    }
}

void ORVAGlobalEventFilter::hold(QObject* receiver, QEvent* copy)
{
    const auto* const typedInto = dynamic_cast<QKeyEvent*>(copy) ? qobject_cast<QWidget*>(receiver) : nullptr;
    QObject* const window = typedInto ? typedInto->window()->windowHandle() : nullptr;
    _delayedEvents.push_back({receiver, std::unique_ptr<QEvent>(copy), window});
}

bool ORVAGlobalEventFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (_loopWasIdle && _processingLevel == 0) {
        _loopWasIdle = false;
        _sinceAwake.restart();
    }
    // Qt delivers input to the native window first, then to the widget that it is for.
    const QEvent::Type type = event->type();
    if (watched->isWindowType()) {
        return type == QEvent::Close && closeWindow(static_cast<QWindow*>(watched), event);
    }
    if (_processingLevel > 0 && !isForNewDialog(watched) && holdWhileComputing(watched, event)) {
        return true;
    }
    if (_debugWidgets && watched->isWidgetType() && handleDebugClick(static_cast<QWidget*>(watched), event)) {
        return true;
    }

    if (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick) {
        _mouseButtonDown = true;
    } else if (type == QEvent::MouseButtonRelease) {
        _mouseButtonDown = false;
    } else if (type == QEvent::MouseMove && static_cast<QMouseEvent*>(event)->buttons() == Qt::NoButton) {
        _mouseButtonDown = false; // after a drag and drop, which takes the release
    }
    if (isMouseEvent(type) || type == QEvent::KeyPress) {
        _userActivitySeen = true;
        if (!_activityTimer->isActive()) {
            _activityTimer->start();
        }
    }

    if (type == QEvent::ShortcutOverride && isKeyOfText(watched, static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }

    if (type == QEvent::Wheel && watched->isWidgetType() && isPassedBy(static_cast<QWidget*>(watched))) {
        event->ignore(); // the next around it gets the event
        return true;
    }
    if (type == QEvent::Wheel && watched->isWidgetType() && countsNotches(static_cast<QWidget*>(watched)) &&
        !completesNotch(watched, static_cast<QWheelEvent*>(event))) {
        // Under Wayland a gesture begins without a turn, and whoever accepts that gets all of it.
        event->setAccepted(!static_cast<QWheelEvent*>(event)->angleDelta().isNull());
        return true;
    }
    if (type == QEvent::KeyPress && isLetterForButton(watched, static_cast<QKeyEvent*>(event))) {
        return true;
    }
    if (type == QEvent::KeyPress && watched->isWidgetType() && handleEditorKey(static_cast<QWidget*>(watched), event)) {
        return true;
    }

    if (_clickLoop) {
        if (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick) {
            std::exchange(_clickLoop, nullptr)->exit(clicked);
            return true;
        }
        if (type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
            std::exchange(_clickLoop, nullptr)->exit();
        }
    }
    if (_processingLevel > 0) {
        return holdSystemEvent(watched, event);
    }
    if (type == QEvent::MouseButtonPress && watched->isWidgetType() &&
        !orvaHandOverCellBefore(static_cast<QWidget*>(watched))) {
        return true;
    }
    if (isUse(type) && watched->isWidgetType()) {
        emit used();
    }
    return !orvaHandOverTextBefore(watched, type);
}

/// Small turns add up until the event stands for a whole notch.
bool ORVAGlobalEventFilter::completesNotch(const QObject* watched, QWheelEvent* wheel)
{
    const auto isNotch = [](const QPoint& turn) {
        return std::max(std::abs(turn.x()), std::abs(turn.y())) >= QWheelEvent::DefaultDeltasPerStep;
    };
    if (isNotch(wheel->angleDelta())) {
        return true;
    }
    // What drifts aside comes once more without a turn, and goes on to the parents.
    if (!wheel->angleDelta().isNull() && std::exchange(_turned, watched) != watched) {
        _turn = {};
    }
    _turn += wheel->angleDelta();
    if (!isNotch(_turn)) {
        return false;
    }
    // Fingers drift aside as well.
    (std::abs(_turn.x()) > std::abs(_turn.y()) ? _turn.ry() : _turn.rx()) = 0;
    const QPoint rest(_turn.x() % QWheelEvent::DefaultDeltasPerStep, _turn.y() % QWheelEvent::DefaultDeltasPerStep);
    *wheel = QWheelEvent(
        wheel->position(), wheel->globalPosition(), {}, _turn - rest, wheel->buttons(), wheel->modifiers(),
        wheel->phase(), wheel->inverted(), wheel->source());
    _turn = rest;
    return true;
}

/// Keys of the network editor that work in panels, too.
bool ORVAGlobalEventFilter::handleEditorKey(QWidget* widget, const QEvent* event)
{
    const auto* const key = static_cast<const QKeyEvent*>(event);
    // Not while a script waits for its dialog.
    const bool isReload = key->key() == Qt::Key_F5 && !key->modifiers() && !QApplication::activeModalWidget() &&
                          !areKeysForScript(widget->window());
    if (!isReload && !key->matches(QKeySequence::Save)) {
        return false;
    }
    const auto pressed = isReload ? &ORVAGlobalEventFilter::reloadKeyPressed : &ORVAGlobalEventFilter::saveKeyPressed;
    const auto* const window =
        qobject_cast<ORVAWindowControl*>(ORVAWidgetControl::findControlForWidget(widget->window()));
    const QPointer<ORVAModule> module = window ? window->module() : nullptr;
    if (!module || !isSignalConnected(QMetaMethod::fromSignal(pressed))) {
        return false;
    }
    orvaHandOverText(widget->window()->focusWidget());
    if (module) {
        (this->*pressed)(module);
    }
    return true;
}

/// Its title bar was used. Left to itself, Qt would destroy the native window at once, and the OpenGL contexts in it
/// could not be made current any more when their widgets end.
bool ORVAGlobalEventFilter::closeWindow(QWindow* window, QEvent* event)
{
    const QPointer<QWidget> widget = QWidget::find(window->winId());
    if (!widget) {
        return false;
    }
    if (_processingLevel > 0 && !isForNewDialog(widget)) {
        hold(window, new QCloseEvent);
    } else if (widget->isVisible()) {
        // A task bar or the end of the session closes windows that nobody has clicked.
        orvaHandOverText(QApplication::focusWidget());
        if (widget) {
            widget->close();
        }
    }
    // Whoever ends the session asks again and again when a window says that it closed, and is still there.
    event->setAccepted(!widget || !widget->isVisible());
    return true;
}

/// The computation waits for a dialog that was opened during it, so that one must get its answer.
bool ORVAGlobalEventFilter::isForNewDialog(const QObject* watched) const
{
    const QWidget* dialog = QApplication::activeModalWidget();
    if (!dialog || dialog == _modalBefore) {
        return false;
    }
    for (; watched; watched = watched->parent()) {
        if (watched == dialog) {
            return true;
        }
    }
    return false;
}

/// Holds what the user does. Nothing of it may reach the network that is being computed.
bool ORVAGlobalEventFilter::holdWhileComputing(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove: {
        // Modules disable the button that started them. It may be enabled again before the event would arrive.
        if (watched->isWidgetType() && !static_cast<QWidget*>(watched)->isEnabled()) {
            return true;
        }
        const auto* mouse = static_cast<QMouseEvent*>(event);
        hold(
            watched, new QMouseEvent(
                         mouse->type(), mouse->localPos(), mouse->windowPos(), mouse->screenPos(), mouse->button(),
                         mouse->buttons(), mouse->modifiers(), mouse->source()));
        checkStopButton(watched, event);
        return true;
    }
    case QEvent::ContextMenu: {
        const auto* menu = static_cast<QContextMenuEvent*>(event);
        hold(watched, new QContextMenuEvent(menu->reason(), menu->pos(), menu->globalPos(), menu->modifiers()));
        return true;
    }
    case QEvent::Wheel: {
        const auto* wheel = static_cast<QWheelEvent*>(event);
        hold(
            watched, new QWheelEvent(
                         wheel->position(), wheel->globalPosition(), wheel->pixelDelta(), wheel->angleDelta(),
                         wheel->buttons(), wheel->modifiers(), wheel->phase(), wheel->inverted(), wheel->source()));
        return true;
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const auto* key = static_cast<QKeyEvent*>(event);
        if (key->type() == QEvent::KeyPress && key->key() == Qt::Key_Escape) {
            // It is for the computation, and must not close a window afterwards.
            _shouldBreak = true;
            return true;
        }
        hold(
            watched, new QKeyEvent(
                         key->type(), key->key(), key->modifiers(), key->nativeScanCode(), key->nativeVirtualKey(),
                         key->nativeModifiers(), key->text(), key->isAutoRepeat(), static_cast<ushort>(key->count())));
        return true;
    }
    case QEvent::InputMethod: // accented letters come this way
        hold(watched, new QInputMethodEvent(*static_cast<QInputMethodEvent*>(event)));
        return true;
    case QEvent::Shortcut: {
        const auto* shortcut = static_cast<QShortcutEvent*>(event);
        hold(watched, new QShortcutEvent(shortcut->key(), shortcut->shortcutId(), shortcut->isAmbiguous()));
        return true;
    }
    default:
        return false;
    }
}

void ORVAGlobalEventFilter::checkStopButton(QObject* watched, const QEvent* event)
{
    const auto* mouse = static_cast<const QMouseEvent*>(event);
    if (mouse->type() != QEvent::MouseButtonRelease || mouse->button() != Qt::LeftButton) {
        return;
    }
    if (auto* button = qobject_cast<ORVAPushButton*>(watched)) {
        _breakObjects.append(button->representedObject());
        _shouldBreak = true;
    } else if (watched->objectName().contains(QLatin1String("ORVANE_BREAK"))) {
        _shouldBreak = true;
    }
}

bool ORVAGlobalEventFilter::holdSystemEvent(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::DeferredDelete:
        rememberDeferredDelete(watched);
        return true;
    case QEvent::Paint:
        if (_passTimersAndPaints || !orvaIsGLWidget(watched)) {
            return false;
        }
        hold(watched, new QPaintEvent(static_cast<QPaintEvent*>(event)->rect()));
        return true;
    case QEvent::Timer:
        if (_passTimersAndPaints || !isTimerHeld(watched)) {
            return false;
        }
        rememberTimerEvent(watched, static_cast<QTimerEvent*>(event));
        return true;
    default:
        return false;
    }
}

void ORVAGlobalEventFilter::rememberTimerEvent(QObject* object, const QTimerEvent* event)
{
    const bool isHeld = std::any_of(_delayedTimers.begin(), _delayedTimers.end(), [&](const HeldTimer& timer) {
        return timer.receiver == object && timer.id == event->timerId();
    });
    if (!isHeld) {
        _delayedTimers.push_back({object, event->timerId()});
    }
}

bool ORVAGlobalEventFilter::handleDebugClick(QWidget* widget, QEvent* event)
{
    if (event->type() == QEvent::ContextMenu) {
        const auto* menu = static_cast<QContextMenuEvent*>(event);
        return menu->reason() == QContextMenuEvent::Mouse && (menu->modifiers() & Qt::ControlModifier);
    }
    if (event->type() != QEvent::MouseButtonPress) {
        return false;
    }
    const auto* click = static_cast<QMouseEvent*>(event);
    if (!(click->modifiers() & Qt::ControlModifier) || orvaIsInSceneViewer(widget)) {
        return false;
    }
    const auto descendants = widget->findChildren<QWidget*>();
    const bool isOnGLWidget = std::any_of(descendants.begin(), descendants.end(), [&](const QWidget* child) {
        return orvaIsGLWidget(child) && QRect(child->mapTo(widget, QPoint(0, 0)), child->size()).contains(click->pos());
    });
    ORVAWidgetControl* control = ORVAWidgetControl::findControlForWidgetUpwards(widget);
    if (isOnGLWidget || !control) {
        return false;
    }
    if (click->button() == Qt::LeftButton) {
        return control->showODLFileForWidget(widget);
    }
    return click->button() == Qt::RightButton && control->showHelpContextMenuForWidget(widget);
}

// --- waiting for the user --------------------------------------------------------------------------------------------

QWidget* ORVAGlobalEventFilter::enterModalClickLoop()
{
    QEventLoop loop;
    _clickLoop = &loop;
    const bool isClicked = loop.exec() == clicked;
    _clickLoop = nullptr;
    return isClicked ? QApplication::widgetAt(QCursor::pos()) : nullptr;
}

void ORVAGlobalEventFilter::setUserActivityThreshold(int seconds)
{
    _userActivityThreshold = seconds;
    resetUserActivity();
}

void ORVAGlobalEventFilter::resetUserActivity()
{
    _userActivitySeen = false;
    _userInactive = false;
    _sinceActivity.start();
    _activityTimer->start();
}

void ORVAGlobalEventFilter::userActivityCheck()
{
    const int idle = static_cast<int>(_sinceActivity.elapsed() / 1000);
    if (_userActivitySeen) {
        resetUserActivity();
        if (idle >= _userActivityThreshold) {
            emit userBecameActive(idle);
        }
    } else if (!_userInactive && idle >= _userActivityThreshold) {
        _userInactive = true;
        _activityTimer->stop();
        emit userBecameInactive(idle);
    }
}

#include "moc_ORVAGlobalEventFilter.cpp"
