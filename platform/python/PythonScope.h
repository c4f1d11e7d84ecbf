#pragma once

#include "PythonCAPI.h"
#include "ScriptWatch.h"

#include <atomic>
#include <memory>
#include <QSet>
#include <QThread>

class PythonRelay;

/// The global names of one module's scripts, and the signals that they listen to.
class PythonScope : public std::enable_shared_from_this<PythonScope>
{
public:
    explicit PythonScope(PythonReference module) : _module(std::move(module)) {}
    ~PythonScope();

    /// Its scripts hear no signals any more.
    void retire();

    /// Borrowed.
    PyObject* names() const { return PyModule_GetDict(_module.get()); }
    PyObject* module() const { return _module.get(); }

    /// What a name leads to, also through objects; null without an error when there is nothing.
    PythonReference find(const QString& name) const;

    void addRelay(PythonRelay* relay) { _relays.insert(relay); }
    void removeRelay(PythonRelay* relay) { _relays.remove(relay); }

    /// Makes a scope the running one, to which new connections belong, and keeps it meanwhile.
    class Run
    {
    public:
        explicit Run(std::shared_ptr<PythonScope> scope)
            : _scope(std::move(scope)), _outer(std::exchange(_innermost, this))
        {
            changeDepth(1);
        }
        ~Run()
        {
            changeDepth(-1);
            _innermost = _outer;
        }
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

        PythonScope* scope() const { return _scope.get(); }

    private:
        // First: also for the end of the scope. PyQt5 emits signals without it.
        const std::shared_ptr<void> _language = ScriptWatch::holdLanguage();
        std::shared_ptr<PythonScope> _scope;
        Run* _outer;
        int _eventLoops = QThread::currentThread()->loopLevel();
        bool _isStopped = false;
        ScriptWatch::Run _watched;

        friend class PythonScope;
    };

    static std::shared_ptr<PythonScope> running() { return _innermost ? _innermost->_scope : nullptr; }

    /// After the running script was stopped: one that waits for it, and not just for a dialog that it belongs to, must
    /// not go on with what it has left undone.
    static void stopCaller()
    {
        Run* const outer = _innermost ? _innermost->_outer : nullptr;
        if (outer && outer->_eventLoops == _innermost->_eventLoops) {
            outer->_isStopped = true;
        }
    }
    /// Whether the running script is such a caller. Tells it once.
    static bool takeStop() { return _innermost && std::exchange(_innermost->_isStopped, false); }

    /// Any thread.
    static bool isRunning() { return _depth > 0; }

private:
    /// Only one thread writes.
    static void changeDepth(int change)
    {
        _depth.store(_depth.load(std::memory_order_relaxed) + change, std::memory_order_relaxed);
    }

    static Run* _innermost;
    static std::atomic<int> _depth;

    PythonReference _module;
    QSet<PythonRelay*> _relays;
};
