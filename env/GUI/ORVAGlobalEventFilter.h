#pragma once

#include "ORVAGUICoreExport.h"
#include "ScriptStopKey.h"

#include <memory>
#include <QCursor>
#include <QElapsedTimer>
#include <QObject>
#include <QPoint>
#include <QPointer>
#include <QStringList>
#include <QVector>
#include <vector>

class ORVAModule;
class QEventLoop;
class QTimer;
class QWheelEvent;
class QWidget;
class QWindow;

/// The one event filter of the application.
///
/// Kernel computations run on the GUI thread. Through the kernel's callbacks this object keeps the screen alive
/// meanwhile, holds back what the user does until the computation has ended, and lets a click on a stop button (an
/// ORVAPushButton, or a widget whose object name contains "ORVANE_BREAK") or the Escape key end it.
class ORVAGUICORE_EXPORT ORVAGlobalEventFilter : public QObject
{
    Q_OBJECT
public:
    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVAGlobalEventFilter* self() { return _self; }

    // Event types by the names that panel definitions use.
    static QString eventName(int type);
    /// -1 for an unknown name.
    static int eventType(const QString& name);
    static QStringList eventNames();

    /// 1 when the computation should stop; object receives what the pressed stop button stands for, or null.
    int breakCheck(void** object);
    void progress(const char* source, const char* status);
    /// Processes pending events once; during a computation the user's input is held back.
    void refreshGUI();
    /// The same, but outside a computation timers and paints pass, too. Works without the filter.
    static void processEventsNoDelete();

    /// Waits for the next click and returns the widget under the mouse; null after Escape.
    QWidget* enterModalClickLoop();
    bool isComputing() const { return _processingLevel > 0; }
    bool shouldBreak() const { return _shouldBreak; }
    bool isUserActive() const { return !_userInactive; }
    /// In debug mode, Control and a click on a panel's widget lead to its definition.
    bool debugWidgets() const { return _debugWidgets; }
    void setDebugWidgets(bool on) { _debugWidgets = on; }
    void setUserActivityThreshold(int seconds);
    void resetUserActivity();

    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    /// Now and then during a computation that takes long.
    void progressed();
    /// The key for saving was pressed in one of the module's windows, and no accelerator of that window has taken it.
    void saveKeyPressed(ORVAModule* module);
    /// The same for the key that reads definitions again.
    void reloadKeyPressed(ORVAModule* module);
    /// A button, key, wheel turn or drop is about to reach a widget.
    void used();
    void message(const QString& msg);
    void userBecameInactive(int seconds);
    void userBecameActive(int seconds);

public slots:
    void awake();
    void userActivityCheck();

private:
    ORVAGlobalEventFilter();
    ~ORVAGlobalEventFilter() override;

    static void progressCB(void* filter, const char* source, const char* status);
    static int breakCheckCB(void* filter, void** object);

    float secondsSinceAwake();
    void processGuarded();
    bool isForNewDialog(const QObject* watched) const;
    bool holdWhileComputing(QObject* watched, QEvent* event);
    bool holdSystemEvent(QObject* watched, QEvent* event);
    bool closeWindow(QWindow* window, QEvent* event);
    bool handleDebugClick(QWidget* widget, QEvent* event);
    void checkStopButton(QObject* watched, const QEvent* event);
    bool completesNotch(const QObject* watched, QWheelEvent* wheel);
    bool handleEditorKey(QWidget* widget, const QEvent* event);
    void hold(QObject* receiver, QEvent* copy);
    void rememberTimerEvent(QObject* object, const QTimerEvent* event);
    void rememberDeferredDelete(QObject* object) { _delayedDeletes.emplace_back(object); }
    void showNextWaitCursor();
    void sendDelayedEvents();
    void* takeBreakObject();

    struct HeldEvent
    {
        QPointer<QObject> receiver;
        std::unique_ptr<QEvent> event;
        QPointer<QObject> window; ///< Of a key's receiver, which may be gone before it gets the key.
    };
    struct HeldTimer
    {
        QPointer<QObject> receiver;
        int id;
    };

    static ORVAGlobalEventFilter* _self;
    int _processingLevel = 0;
    /// The modal dialog that was open when the computation began.
    QPointer<QWidget> _modalBefore;
    /// Runs from the moment the event loop last woke.
    QElapsedTimer _sinceAwake;
    bool _loopWasIdle = false;
    float _lastFeedbackTime = 100;
    bool _waitCursorActive = false;
    int _waitCursorIndex = 0;
    QVector<QCursor> _waitCursors;
    bool _shouldBreak = false;
    ScriptStopKey _stopKey;
    bool _mouseButtonDown = false;
    bool _breakCheckSeen = false;
    bool _passTimersAndPaints = false;
    bool _debugWidgets = false;
    const QObject* _turned = nullptr;
    QPoint _turn; ///< of the wheel over _turned, since its last notch
    QVector<void*> _breakObjects;
    bool _userActivitySeen = false;
    bool _userInactive = false;
    QElapsedTimer _sinceActivity;
    /// Rests while the user does.
    QTimer* _activityTimer;
    int _userActivityThreshold = 5;
    /// Runs while somebody waits for a click.
    QEventLoop* _clickLoop = nullptr;
    bool _sendingDelayedEvents = false;
    std::vector<HeldTimer> _delayedTimers;
    std::vector<QPointer<QObject>> _delayedDeletes;
    std::vector<HeldEvent> _delayedEvents;
};
