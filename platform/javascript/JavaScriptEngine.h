#pragma once

#include "JavaScriptInterpreter.h"
#include "JavaScriptObjects.h"

#include <QHash>
#include <QJSEngine>
#include <QPointer>
#include <QSet>

#include <memory>
#include <vector>

class JavaScriptRelay;

/// The engine of an interpreter with all that belongs to one global scope.
///
/// Whoever runs a script holds a shared pointer meanwhile, so that it may end its own interpreter.
class JavaScriptEngine : public std::enable_shared_from_this<JavaScriptEngine>
{
public:
    explicit JavaScriptEngine(JavaScriptInterpreter* owner);
    ~JavaScriptEngine();

    QJSEngine& engine() { return _engine; }
    JavaScriptObjects& objects() { return _objects; }
    bool isRunning() const { return _depth > 0; }

    QJSValue evaluate(const QString& code, const QString& scriptName, int firstLine);
    /// Calls what the name means now. Errors are reported and give undefined.
    QJSValue call(const QString& name, const QJSValueList& arguments);
    QJSValue call(const QJSValue& function, const QJSValueList& arguments);
    bool hasFunction(const QString& name);
    QJSValue value(const QString& name);
    /// The names in an object, or in the global scope; kind is "class", "function" or "variable".
    QStringList names(const QString& object, const QString& kind);

    /// Relays call functions of this engine, so they end with it.
    void addRelay(JavaScriptRelay* relay) { _relays.insert(relay); }
    void removeRelay(JavaScriptRelay* relay) { _relays.remove(relay); }
    /// True when the function was connected to the signal.
    bool disconnect(const QObject* sender, const ScriptMethod& signal, const QJSValue& function);

    /// Tells of what a script threw.
    void report(const QJSValue& thrown);
    void print(const QString& text);
    const QList<JavaScriptInterpreter::Frame>& stackTrace() const { return _frames; }

private:
    class Run;
    /// Ways to a global function by its name; the engine's own code finds it faster than QJSValue::property().
    struct Function
    {
        QJSValue exists;
        std::vector<QJSValue> calls;
    };

    Function* function(const QString& name);
    /// Calls `callee` with so many arguments and reports what it throws.
    QJSValue guardedCall(const QString& callee, const QString& firstParameter, int count);
    QString codeName(const QString& scriptName);
    QList<JavaScriptInterpreter::Frame> readFrames(const QString& stack) const;

    QPointer<JavaScriptInterpreter> _owner;
    int _depth = 0;
    QJSEngine _engine;
    JavaScriptObjects _objects;
    QJSValue _caught;
    std::vector<QJSValue> _valueCalls;
    QHash<QString, Function> _functions;
    /// The engine mangles script names, so it gets their numbers here; 0 is code of our own.
    QStringList _scripts{QString()};
    QHash<QString, int> _scriptNumbers;
    QSet<JavaScriptRelay*> _relays;
    QList<JavaScriptInterpreter::Frame> _frames;
};
