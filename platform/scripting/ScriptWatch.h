#pragma once

#include "ScriptObjectsExport.h"

#include <atomic>
#include <memory>
#include <QtGlobal>
#include <utility>

/// Lets the user stop scripts that run for long.
///
/// Scripts run on the GUI thread. When one has kept it from the event loop for a second, a thread of this class has the
/// languages ask now and then whether the user wants them to stop. The Escape key stops them, too, also where a script
/// leaves its language no moment to ask.
class SCRIPTOBJECTS_EXPORT ScriptWatch
{
public:
    /// A script engine. Its functions are called on the watching thread.
    class SCRIPTOBJECTS_EXPORT Engine
    {
    public:
        Engine() = default;
        /// Subclasses call enter() last in their constructors, and leave() first in their destructors.
        virtual ~Engine() = default;
        Engine(const Engine&) = delete;
        Engine& operator=(const Engine&) = delete;

        /// If a script runs here, it should soon call isStopAsked().
        virtual void askSoon() = 0;
        /// If a script runs here, it should end with an error.
        virtual void interrupt() = 0;

    protected:
        void enter();
        void leave();
    };

    /// Around every script.
    class Run
    {
    public:
        Run() : _outer(std::exchange(_innermostRun, ++_lastRun))
        {
            if (_depth++ == 0) {
                begin();
            }
        }
        ~Run()
        {
            if (_cleaningRun == _innermostRun) {
                _cleaningRun = 0;
            }
            _innermostRun = _outer;
            if (--_depth == 0) {
                _current.store(0, std::memory_order_relaxed);
            }
        }
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

    private:
        const quint64 _outer;
    };

    /// True also while a script waits for a dialog.
    static bool isRunning() { return _depth > 0; }
    /// Runs are numbered as they begin: the latest one, and the one that is at work now (0 for none).
    static quint64 lastRun() { return _lastRun; }
    static quint64 innermostRun() { return _innermostRun; }

    /// Changes whenever the event loop rests, since a script may wait for a dialog; 0 when none runs. Any thread.
    static quint64 current() { return _current.load(std::memory_order_relaxed); }

    /// How the application looks for the user's wish. It may process events.
    static void setStopCheck(bool (*isStopAsked)());
    static bool isStopAsked();
    /// Stops all running scripts. Any thread.
    static void stop();

    /// Lets the GUI thread run scripts while the result lives. A compiled module that one has called, like PyQt5, may
    /// wait for events without its language.
    static std::shared_ptr<void> (*holdLanguage)();

    /// After the running script was told to end: neither it nor what it calls is stopped again for some seconds.
    static void letCleanUp();
    /// Any thread.
    static bool isCleaningUp();

private:
    static void begin();
    static void followEventLoop();

    static int _depth;
    static quint64 _lastRun;
    static quint64 _innermostRun;
    static std::atomic<quint64> _cleaningRun;
    /// Of the outermost script since the event loop last rested; 0 when none runs.
    static std::atomic<quint64> _current;
};
