#pragma once

#include "JavaScriptInterpreter.h"
#include "JavaScriptMachine.h"
#include "JavaScriptObjects.h"

#include <memory>
#include <QHash>
#include <QJSEngine>
#include <QPointer>
#include <QSet>
#include <vector>

class JavaScriptRelay;

/// A global scope with all that belongs to it, behind an interpreter.
///
/// Everything from outside happens in a Run.
class JavaScriptEngine : public std::enable_shared_from_this<JavaScriptEngine>
{
public:
    JavaScriptEngine(JavaScriptInterpreter* owner, const std::shared_ptr<JavaScriptMachine>& machine);
    ~JavaScriptEngine();

    /// Scripts have this engine's scope meanwhile, and may end their own interpreter.
    class Run
    {
    public:
        explicit Run(const std::shared_ptr<JavaScriptEngine>& engine);
        ~Run();
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

        JavaScriptEngine* operator->() const { return _engine.get(); }

    private:
        const std::shared_ptr<JavaScriptEngine> _engine;
        const JavaScriptMachine::Run _run;
    };

    JavaScriptMachine& machine() { return *_machine; }
    QJSEngine& engine() { return _machine->engine(); }
    JavaScriptObjects& objects() { return _objects; }
    bool isRunning() const { return _depth > 0; }
    /// Calls a function of our own, given as its text.
    QJSValue callOwn(const QString& function, const QJSValueList& arguments = {});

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
    void setValue(const QString& name, const QVariant& value);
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

private:
    /// Ways to a global function by its name; the engine's own code finds it faster than QJSValue::property().
    struct Function
    {
        QJSValue exists;
        std::vector<QJSValue> calls;
    };

    Function* function(const QString& name);
    QJSValue guardedCall(const QString& callee, const QJSValue& function, int argumentCount);
    QList<JavaScriptInterpreter::Frame> readFrames(const QString& stack) const;
    void findPlace(const QJSValue& thrown, const QString& function);
    void tellOwner(const QJSValue& thrown);

    QPointer<JavaScriptInterpreter> _owner;
    int _depth = 0;
    const std::shared_ptr<JavaScriptMachine> _machine;
    const JavaScriptMachine::Scope _scope;
    JavaScriptObjects _objects;
    QJSValue _caught;
    QHash<QString, Function> _functions;
    /// Where global functions were declared.
    QHash<QString, JavaScriptInterpreter::Frame> _declarations;
    QSet<JavaScriptRelay*> _relays;
    QList<JavaScriptInterpreter::Frame> _frames;
    QString _lastThrow;
    bool _hasEnded = false;
};
