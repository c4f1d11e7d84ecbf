#include "ScriptWatch.h"

#include "ScriptStopKey.h"

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <QAbstractEventDispatcher>
#include <QObject>
#include <QTimer>
#include <set>
#include <thread>

int ScriptWatch::_depth = 0;
quint64 ScriptWatch::_lastRun = 0;
quint64 ScriptWatch::_innermostRun = 0;
std::atomic<quint64> ScriptWatch::_cleaningRun{0};
std::atomic<quint64> ScriptWatch::_current{0};
std::shared_ptr<void> (*ScriptWatch::holdLanguage)() = [] { return std::shared_ptr<void>(); };

namespace {

using namespace std::chrono_literals;

constexpr auto lookInterval = 200ms;
/// Once patience is at an end: short enough to see a tap on a key.
constexpr auto closeLookInterval = 40ms;
/// In looks.
constexpr int patience = 5;
constexpr auto cleaningTime = 5s;

quint64 _lastScript = 0;
std::atomic<bool> _isStopped{false};
bool (*_stopCheck)() = nullptr;
using Clock = std::chrono::steady_clock;
/// The clock's zero before any stop.
std::atomic<Clock::time_point> _cleaningEnd{Clock::time_point()};

/// The thread with all that it shares.
class Watcher
{
public:
    explicit Watcher(const std::atomic<quint64>& current) : _current(current), _thread([this] { watch(); }) {}
    ~Watcher()
    {
        {
            const std::lock_guard lock(_mutex);
            _isEnding = true;
        }
        _wake.notify_all();
        _thread.join();
    }

    /// After a script has begun.
    void rouse()
    {
        if (_isDrowsy.load(std::memory_order_relaxed)) {
            const std::lock_guard lock(_mutex);
            _isDrowsy = false;
            _wake.notify_all();
        }
    }

private:
    void watch();
    void look();

    const std::atomic<quint64>& _current;
    std::mutex _mutex;
    std::condition_variable _wake;
    bool _isEnding = false;
    /// No script ran at the last look, and none has begun since.
    std::atomic<bool> _isDrowsy{false};
    quint64 _seen = 0;
    int _looks = 0;
    ScriptStopKey _stopKey;
    std::thread _thread;
};

std::mutex& enginesMutex()
{
    static std::mutex mutex;
    return mutex;
}

std::set<ScriptWatch::Engine*>& engines()
{
    static std::set<ScriptWatch::Engine*> engines;
    return engines;
}

void forEachEngine(void (ScriptWatch::Engine::*function)())
{
    const std::lock_guard lock(enginesMutex());
    for (ScriptWatch::Engine* engine : engines()) {
        (engine->*function)();
    }
}

void Watcher::watch()
{
    std::unique_lock lock(_mutex);
    while (!_wake.wait_for(lock, _looks < patience ? lookInterval : closeLookInterval, [this] { return _isEnding; })) {
        look();
        // Sleep comes only with the second look at nothing: a script that began during the first may have missed the
        // flag.
        if (_seen == 0 && _isDrowsy.exchange(true)) {
            _wake.wait(lock, [this] { return _isEnding || !_isDrowsy; });
        }
    }
}

void Watcher::look()
{
    const quint64 script = _current.load(std::memory_order_relaxed);
    if (script == 0 || script != _seen) {
        _seen = script;
        _looks = 0;
        return;
    }
    if (++_looks < patience) {
        return;
    }
    forEachEngine(&ScriptWatch::Engine::askSoon);
    // What a script called to clean up may have had no moment to ask since.
    if (_stopKey.isPressed() || (_isStopped && !ScriptWatch::isCleaningUp())) {
        ScriptWatch::stop();
    }
}

} // namespace

void ScriptWatch::Engine::enter()
{
    const std::lock_guard lock(enginesMutex());
    engines().insert(this);
}

void ScriptWatch::Engine::leave()
{
    const std::lock_guard lock(enginesMutex());
    engines().erase(this);
}

// A script may open a dialog: its time begins anew while the event loop rests, so that the Escape key that closes the
// dialog leaves it alone.
void ScriptWatch::followEventLoop()
{
    auto* const dispatcher = QAbstractEventDispatcher::instance();
    if (!dispatcher) {
        return;
    }
    auto* const alarm = new QTimer(dispatcher);
    alarm->setSingleShot(true);
    QObject::connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, alarm, [alarm] {
        if (_depth > 0) {
            begin();
            alarm->start(lookInterval);
        }
    });
}

void ScriptWatch::begin()
{
    static const std::unique_ptr<Watcher> watcher = [] {
        // These must outlive the thread.
        engines();
        enginesMutex();
        followEventLoop();
        return std::make_unique<Watcher>(_current);
    }();
    _isStopped.store(false, std::memory_order_relaxed);
    _cleaningRun.store(0, std::memory_order_relaxed);
    _cleaningEnd.store(Clock::time_point(), std::memory_order_relaxed);
    _current.store(++_lastScript, std::memory_order_relaxed);
    watcher->rouse();
}

void ScriptWatch::setStopCheck(bool (*isStopAsked)())
{
    _stopCheck = isStopAsked;
}

bool ScriptWatch::isStopAsked()
{
    return !isCleaningUp() && (_isStopped || (_stopCheck && _stopCheck()));
}

void ScriptWatch::stop()
{
    _isStopped = true;
    forEachEngine(&Engine::interrupt);
}

void ScriptWatch::letCleanUp()
{
    // Once for all: a script may catch every error and go on.
    if (_cleaningEnd.load() == Clock::time_point()) {
        _cleaningEnd = Clock::now() + cleaningTime;
    }
    _cleaningRun = _innermostRun;
}

bool ScriptWatch::isCleaningUp()
{
    return _cleaningRun != 0 && Clock::now() < _cleaningEnd.load();
}
