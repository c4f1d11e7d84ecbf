/*
 * Lets many interpreters share one QV4 engine by exchanging its global object and root context.
 * script() and evaluate() take compiled code from a cache, and run() executes it in whatever scope
 * the innermost Run has entered. Runs nest as scripts do, and each puts back the scope of the one
 * around it. Promise callbacks arrive later as events; they are counted per scope when a Run
 * begins or ends, so that eventFilter() can open a Run for the right one. Requests to stop count
 * only while a script runs.
 */
#include "JavaScriptMachine.h"

#include <private/qobject_p.h>
#include <private/qv4context_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4mm_p.h>
#include <private/qv4object_p.h>
#include <private/qv4promiseobject_p.h>
#include <private/qv4script_p.h>
#include <QEvent>
#include <QRegularExpression>

namespace {

/// In characters.
constexpr int mostCachedText = 500000;
/// Short code takes memory, too.
constexpr int leastCachedText = 1000;

std::weak_ptr<JavaScriptMachine> commonMachine;

} // namespace

struct JavaScriptMachine::Code
{
    Code(QV4::ExecutionEngine* engine, const QString& text, int number, int firstLine)
        : script(
              engine->rootContext(), QV4::Compiler::ContextType::Global, text, QStringLiteral("file:%1").arg(number),
              firstLine)
    {
        script.inheritContext = true;
    }

    QV4::Script script;
    QVector<JavaScriptSource::Declaration> declarations;
};

JavaScriptMachine::JavaScriptMachine() : _codes(mostCachedText)
{
    // Its private classes may differ from one release to the next.
    if (qstrcmp(qVersion(), QT_VERSION_STR) != 0) {
        qFatal(
            "This program was built with Qt %s and can't run with Qt %s. Build it again.", QT_VERSION_STR, qVersion());
    }
    _engine.installExtensions(QJSEngine::GarbageCollectionExtension);
    // Held here because enter() puts other objects in the engine's place for it, and the garbage
    // collector could take it then.
    _original.set(_engine.handle(), *_engine.handle()->globalObject);
    _engine.evaluate(QStringLiteral("new Promise(() => {})"));
    _promises = _engine.handle()->getPromiseReactionHandler();
    _promises->installEventFilter(this);
}

JavaScriptMachine::~JavaScriptMachine()
{
    leave();
}

std::shared_ptr<JavaScriptMachine> JavaScriptMachine::common()
{
    std::shared_ptr<JavaScriptMachine> machine = commonMachine.lock();
    if (!machine) {
        machine = std::make_shared<JavaScriptMachine>();
        commonMachine = machine;
    }
    return machine;
}

// Functions that are only borrowed, as in Array.prototype.slice.call(arguments), change nothing. RegExp keeps the last
// match, as RegExp.$1 and RegExp.lastMatch.
bool JavaScriptMachine::isForItself(const QString& code)
{
    // Searches the plain text, so a mention in a comment counts, too. "Array.prototype.last = f",
    // "Object.freeze(Math)" and "extend(Array, more)" match; "Math.PI == x" does not, as the "="
    // must not be followed by another.
    static const QRegularExpression touch(
        QStringLiteral("\\b(%1)\\s*\\.\\s*prototype\\b(?!\\s*\\.\\s*\\w+\\s*\\.\\s*(apply|bind|call)\\b)"
                       "|\\b(%1)\\s*(\\.\\s*\\w+|\\[[^\\]]*\\])\\s*=(?!=)"
                       "|\\.\\s*(define\\w+|assign|setPrototypeOf|freeze|seal|preventExtensions)\\s*\\(\\s*(%1)\\b"
                       "|\\(\\s*(%1)\\s*,|\\b__proto__\\b|\\bRegExp\\s*\\.\\s*([$]|input|last|left|right)")
            .arg(QStringLiteral("Array|Boolean|Date|Error|Function|JSON|Map|Math|Number|Object|Promise|Reflect|RegExp|"
                                "Set|String|Symbol")));
    return code.contains(touch);
}

// --- scopes ----------------------------------------------------------------------------------------------------------

// The engine looks names up from its root context, whose variables are the members of its global object.

JavaScriptMachine::Scope::Scope(JavaScriptMachine& machine)
{
    QV4::ExecutionEngine* const engine = machine._engine.handle();
    const QV4::Scope stack(engine);
    const QV4::ScopedObject original(stack, machine._original.value());
    // With the same internal class, every name has the same place in both objects, so the values
    // can be copied by index. Only the references are copied: Array is the same object in all
    // scopes.
    const QV4::ScopedObject global(stack, engine->newObject(original->internalClass()));
    for (uint i = 0; i < original->internalClass()->size; ++i) {
        global->setProperty(i, *original->propertyData(i));
    }
    const QV4::ScopedContext context(
        stack, engine->memoryManager->alloc<QV4::ExecutionContext>(QV4::Heap::ExecutionContext::Type_GlobalContext));
    context->d()->activation.set(engine, global->d());
    _global = QJSValue(engine, global->asReturnedValue());
    _context.set(engine, context->asReturnedValue());
}

// The root context, the current script context and the global object have to change together, or
// names would be sought in one scope and made in another. The scope before is not remembered here;
// that is up to Run.
void JavaScriptMachine::enter(const Scope& scope)
{
    QV4::ExecutionEngine* const engine = _engine.handle();
    const QV4::Value& context = *scope._context.valueRef();
    engine->jsObjects[QV4::ExecutionEngine::RootContext] = context;
    engine->setScriptContext(context.asReturnedValue());
    *static_cast<QV4::Value*>(engine->globalObject) =
        context.as<QV4::ExecutionContext>()->d()->activation->asReturnedValue();
}

// --- promises --------------------------------------------------------------------------------------------------------

// The engine calls them outside of any script, but names that they make belong to the script that made them wait.

void JavaScriptMachine::notePromises()
{
    // With 5 events posted and 3 of them noted, 2 are new and belong to the running script. This
    // holds only if it is called before _run changes.
    const int count = QObjectPrivate::get(_promises)->postedEvents - _promisedCount;
    if (count > 0 && _run) {
        _promised.enqueue({_run->_scope, count});
        _promisedCount += count;
    }
}

bool JavaScriptMachine::eventFilter(QObject* promises, QEvent* event)
{
    if (event->type() < QEvent::User) {
        return false;
    }
    // This one does not count as posted any more.
    --_promisedCount;
    // The event itself may not be noted yet, when a script waits in an event loop. Then none is
    // posted any more and _promisedCount is -1, which gives 1 for the running scope.
    notePromises();
    if (_promised.isEmpty()) {
        ++_promisedCount;
        return false;
    }
    const std::shared_ptr<const Scope> scope = _promised.head().scope.lock();
    // Settled before the callback runs, which may bring further events here. Events come in the
    // order they were posted, so the head is the one for this event.
    if (--_promised.head().count == 0) {
        _promised.dequeue();
    }
    // Nobody waits when the interpreter has ended. It may also end in here, and this machine with it.
    if (scope) {
        const Run run(*this, scope);
        // Called directly, since sending it would lead through this filter again.
        promises->event(event);
    }
    return true;
}

// --- running ---------------------------------------------------------------------------------------------------------

JavaScriptMachine::Run::Run(JavaScriptMachine& machine, const std::shared_ptr<const Scope>& scope)
    : _machine(machine), _scope(scope),
      _isInDialog(machine.isInterrupted() && machine._interrupted != ScriptWatch::current()), _outer(machine._run),
      _stack(machine._engine.handle()), _outerScript(_stack, *_stack.engine->scriptContext())
{
    // First of all, while _run is still the outer one, whose script posted these events.
    _machine.notePromises();
    _machine._run = this;
    _machine.enter(*scope);
    if (_isInDialog) {
        _machine.setInterrupted(false);
    }
    _machine._depth.store(_machine._depth.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
}

JavaScriptMachine::Run::~Run()
{
    const int depth = _machine._depth.load(std::memory_order_relaxed) - 1;
    _machine._depth.store(depth, std::memory_order_relaxed);
    // A Run in a dialog puts the interruption back for the scripts that wait around it. Otherwise
    // it lasts until the outermost Run ends: from depth 2 to 1 it stays, so that the outer script
    // stops as well, and at 0 it is lifted for the next script.
    if (_isInDialog) {
        _machine.setInterrupted(true);
    } else if (depth == 0 && _machine.isInterrupted()) {
        _machine.setInterrupted(false);
    }

    _machine.notePromises();
    _machine._run = _outer;
    if (_outer) {
        _machine.enter(*_outer->_scope);
        // After enter(), which sets the scope's global context: the outer script may be inside a
        // function, with a context of its own.
        _stack.engine->setScriptContext(_outerScript.ptr->asReturnedValue());
    }
}

template <class Prepare>
std::shared_ptr<JavaScriptMachine::Code> JavaScriptMachine::compiled(const Key& key, Prepare prepare)
{
    if (const std::shared_ptr<Code>* known = _codes.object(key)) {
        return *known;
    }
    const std::shared_ptr<Code> code = prepare();
    // A text of 4000 characters costs 5000, so 100 of them fit. QCache deletes at once what
    // exceeds the limit alone, and may drop older entries; callers are not affected, as they share
    // the code.
    _codes.insert(key, new std::shared_ptr<Code>(code), key.text.size() + leastCachedText);
    return code;
}

std::shared_ptr<JavaScriptMachine::Code>
JavaScriptMachine::script(const QString& text, const QString& name, int firstLine)
{
    // A new name starts with 0 here and gets the next index of _names, whose first entry is taken
    // by our own code: the first script is 1, compiled as "file:1".
    int& number = _numbers[name];
    if (number == 0) {
        number = _names.size();
        _names.append(name);
    }
    return compiled({text, number, firstLine}, [&] {
        // Who comes later is not to suffer from it.
        if (isForItself(text) && commonMachine.lock().get() == this) {
            commonMachine.reset();
        }
        const JavaScriptSource source(text);
        auto code = std::make_shared<Code>(_engine.handle(), source.preparedCode(), number, firstLine);
        code->declarations = source.declarations();
        return code;
    });
}

const QVector<JavaScriptSource::Declaration>& JavaScriptMachine::declarations(const Code& code)
{
    return code.declarations;
}

QJSValue JavaScriptMachine::evaluate(const QString& text)
{
    return run(*compiled({text, 0, 1}, [&] { return std::make_shared<Code>(_engine.handle(), text, 0, 1); }));
}

QJSValue JavaScriptMachine::run(Code& code)
{
    QV4::ExecutionEngine* const engine = _engine.handle();
    const QV4::Scope stack(engine);
    QV4::ScopedValue result(stack);
    // Does nothing for code that was parsed before. A syntax error leaves no vmFunction and an
    // exception, which is fetched below.
    code.script.parse();
    if (code.script.vmFunction) {
        result = code.script.run();
    } else {
        // The next one is to hear of the error, too.
        code.script.parsed = false;
    }
    if (engine->hasException) {
        // This also clears the exception, so the engine can go on. After "throw 5" the result is
        // 5, as for the statement "5".
        result = engine->catchException();
    }
    if (_engine.isInterrupted()) {
        result = engine->newErrorObject(QStringLiteral("Interrupted"));
    }
    return QJSValue(engine, result->asReturnedValue());
}

// --- stopping --------------------------------------------------------------------------------------------------------

void JavaScriptMachine::askSoon()
{
    // A request while nothing runs is dropped, so that it does not meet the next script.
    _isAsked = _depth > 0;
}

void JavaScriptMachine::interrupt()
{
    if (_depth > 0) {
        // Set before the flag, since a new Run that finds the flag compares this number.
        _interrupted = ScriptWatch::current();
        setInterrupted(true);
    }
}

void JavaScriptMachine::setInterrupted(bool isInterrupted)
{
    // Run asks the first flag; the second makes the engine stop the script.
    _isInterrupted = isInterrupted;
    _engine.setInterrupted(isInterrupted);
}

void JavaScriptMachine::askUser()
{
    // Cleared before the question, so that a request made meanwhile is kept.
    _isAsked = false;
    if (ScriptWatch::isStopAsked()) {
        interrupt();
    }
}
