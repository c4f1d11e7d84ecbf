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

/// The engine of an interpreter with all that belongs to it.
///
/// Everything from outside happens in a Run.
class JavaScriptEngine : public std::enable_shared_from_this<JavaScriptEngine>, private ScriptWatch::Engine
{
public:
    explicit JavaScriptEngine(JavaScriptInterpreter* owner);
    ~JavaScriptEngine() override;

    /// Keeps the engine meanwhile, since scripts may end their own interpreter.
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
        const ScriptWatch::Run _watched;
        /// The scripts around it were stopped, but wait for a dialog that this one belongs to.
        const bool _isInDialog;
    };

    QJSEngine& engine() { return _engine; }
    JavaScriptObjects& objects() { return _objects; }
    bool isRunning() const { return _depth > 0; }

    QJSValue evaluate(const QString& code, const QString& scriptName);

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
    /// The same with the values of the application.
    QVariant invoke(Callable callable, const QVariantList& arguments);
    /// Calls a function of our own that runs a promise's callback. The stack is that of the script that gave it.
    void runPromised(const QJSValue& function, const QString& stack);

    bool hasFunction(const QString& name);
    QJSValue value(const QString& name);
    void setValue(const QString& name, const QVariant& value);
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
    void reportEndless();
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
    /// Ways to a global function by its name; the engine's own code finds it faster than QJSValue::property().
    struct Function
    {
        QJSValue exists;
        std::vector<QJSValue> calls;
    };

    void askSoon() override;
    void interrupt() override;
    void askUser();
    void setInterrupted(bool isInterrupted);

    /// Calls a function of our own, given as its text.
    QJSValue callOwn(const QString& function, const QJSValueList& arguments = {});
    Function* function(const QString& name);
    QJSValue guardedCall(const QString& callee, const QJSValue& function, int argumentCount);
    QString codeName(const QString& scriptName);
    QList<JavaScriptInterpreter::Frame> readFrames(const QString& stack) const;
    void findPlace(const QJSValue& thrown, const QString& function);
    void tellOwner(const QJSValue& thrown);

    QPointer<JavaScriptInterpreter> _owner;
    std::atomic<int> _depth{0};
    std::atomic<bool> _isAsked{false};
    /// A stopped script cleans up, and has called this engine for that: the key that stopped it may still be held.
    std::atomic<bool> _isForCleanup{false};
    std::atomic<bool> _isInterrupted{false};
    /// ScriptWatch::current() at that time.
    std::atomic<quint64> _interrupted{0};
    QJSEngine _engine;
    JavaScriptObjects _objects;
    QHash<QString, Function> _functions;
    /// Where functions and variables were declared.
    QHash<QString, JavaScriptInterpreter::Frame> _declarations;
    /// The engine mangles script names, so it gets their numbers here; 0 is code of our own.
    QStringList _scripts{QString()};
    QHash<QString, int> _scriptNumbers;
    QSet<JavaScriptRelay*> _relays;
    QList<JavaScriptInterpreter::Frame> _frames;
    QString _lastThrow;
    bool _hasEnded = false;
};
