#pragma once

#include "JavaScriptInterpreter.h"
#include "JavaScriptObjects.h"
#include "ScriptWatch.h"

#include <atomic>
#include <memory>
#include <QHash>
#include <QJSEngine>
#include <QPointer>
#include <QSet>
#include <vector>

class JavaScriptRelay;

/// The engine of an interpreter with all that belongs to one global scope.
///
/// Whoever runs a script holds a shared pointer meanwhile, so that it may end its own interpreter.
class JavaScriptEngine : public std::enable_shared_from_this<JavaScriptEngine>, private ScriptWatch::Engine
{
public:
    explicit JavaScriptEngine(JavaScriptInterpreter* owner);
    ~JavaScriptEngine() override;

    QJSEngine& engine() { return _engine; }
    JavaScriptObjects& objects() { return _objects; }
    bool isRunning() const { return _depth > 0; }

    QJSValue evaluate(const QString& code, const QString& scriptName, int firstLine);

    /// A function as it is called from outside, with a certain number of arguments.
    struct Callable
    {
        QJSValue function;
        QString name;
    };
    /// Calls what the name means then; nothing when it can't be a function's name.
    Callable callable(const QString& name, int argumentCount);
    Callable callable(const QJSValue& function, int argumentCount);
    /// Errors are reported and give undefined.
    QJSValue call(Callable& callable, const QJSValueList& arguments);

    bool hasFunction(const QString& name);
    QJSValue value(const QString& name);
    /// The names in an object, or in the global scope; kind is "class", "function" or "variable".
    QStringList names(const QString& object, const QString& kind);

    /// Relays call functions of this engine, so they end with it.
    void addRelay(JavaScriptRelay* relay) { _relays.insert(relay); }
    void removeRelay(JavaScriptRelay* relay) { _relays.remove(relay); }
    /// True when the function was connected to the signal.
    bool disconnect(const QObject* sender, const ScriptMethod& signal, const QJSValue& function);
    /// Nobody hears of this engine again, though a script may still run to its end.
    void retire();

    /// Tells of what a script threw; the function that was called serves as its place when it does not know its own.
    void report(const QJSValue& thrown, const QString& function);
    /// The two calls that JavaScriptSource adds to scripts.
    void noteThrow(const QString& stack) { _lastThrow = stack; }
    void noteEnd() { _hasEnded = true; }
    void print(const QString& text);
    const QList<JavaScriptInterpreter::Frame>& stackTrace() const { return _frames; }

    /// Objects call this whenever a script uses them: the moment to ask the user, if it is time.
    void letUserStop()
    {
        if (_isAsked.load(std::memory_order_relaxed)) {
            askUser();
        }
    }

private:
    class Run;
    /// Ways to a global function by its name; the engine's own code finds it faster than QJSValue::property().
    struct Function
    {
        QJSValue exists;
        std::vector<QJSValue> calls;
    };

    void askSoon() override;
    void interrupt() override;
    void askUser();

    Function* function(const QString& name);
    QJSValue guardedCall(const QString& callee, const QJSValue& function, int argumentCount);
    QString codeName(const QString& scriptName);
    QList<JavaScriptInterpreter::Frame> readFrames(const QString& stack) const;
    void findPlace(const QJSValue& thrown, const QString& function);
    void tellOwner(const QJSValue& thrown);

    QPointer<JavaScriptInterpreter> _owner;
    std::atomic<int> _depth{0};
    std::atomic<bool> _isAsked{false};
    std::atomic<bool> _isInterrupted{false};
    QJSEngine _engine;
    JavaScriptObjects _objects;
    QJSValue _caught;
    QHash<QString, Function> _functions;
    /// Where global functions were declared.
    QHash<QString, JavaScriptInterpreter::Frame> _declarations;
    /// The engine mangles script names, so it gets their numbers here; 0 is code of our own.
    QStringList _scripts{QString()};
    QHash<QString, int> _scriptNumbers;
    QSet<JavaScriptRelay*> _relays;
    QList<JavaScriptInterpreter::Frame> _frames;
    QString _lastThrow;
    bool _hasEnded = false;
};
