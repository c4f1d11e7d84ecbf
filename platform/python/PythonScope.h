#pragma once

#include "PythonCAPI.h"
#include "ScriptWatch.h"

#include <atomic>
#include <memory>
#include <QSet>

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
            : _scope(std::move(scope)), _outer(std::exchange(_running, _scope.get()))
        {
            changeDepth(1);
        }
        ~Run()
        {
            changeDepth(-1);
            _running = _outer;
        }
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

        PythonScope* scope() const { return _scope.get(); }

    private:
        std::shared_ptr<PythonScope> _scope;
        PythonScope* _outer;
        ScriptWatch::Run _watched;
    };

    static std::shared_ptr<PythonScope> running() { return _running ? _running->shared_from_this() : nullptr; }

    /// Any thread.
    static bool isRunning() { return _depth > 0; }

private:
    /// Only one thread writes.
    static void changeDepth(int change)
    {
        _depth.store(_depth.load(std::memory_order_relaxed) + change, std::memory_order_relaxed);
    }

    static PythonScope* _running;
    static std::atomic<int> _depth;

    PythonReference _module;
    QSet<PythonRelay*> _relays;
};
