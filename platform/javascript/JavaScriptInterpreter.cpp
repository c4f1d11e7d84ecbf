/*
 * Hands the application's requests to the JavaScriptEngine behind _engine and gives script values
 * back as QVariants. What may run script code does so within a Run, which holds the engine by a
 * pointer of its own: when a script calls clear() or deletes the interpreter, the engine of that
 * call stays whole until the Run ends. isRunning() and stackTrace() merely read and need none.
 */
#include "JavaScriptInterpreter.h"

#include "JavaScriptEngine.h"
#include "JavaScriptRelay.h"

JavaScriptInterpreter::JavaScriptInterpreter(QObject* parent)
    : QObject(parent), _engine(std::make_shared<JavaScriptEngine>(this))
{
}

JavaScriptInterpreter::~JavaScriptInterpreter()
{
    _engine->retire();
}

QVariant JavaScriptInterpreter::evaluate(const QString& code, const QString& scriptName)
{
    const JavaScriptEngine::Run engine(_engine);
    const QJSValue value = engine->evaluate(code, scriptName);
    const QVariant result = engine->objects().resultFromScript(value);
    // A function may come back as a JavaScriptValue; any other value that does is reported and
    // becomes an invalid QVariant.
    if (result.userType() == qMetaTypeId<JavaScriptValue>() && !value.isCallable()) {
        engine->reportEndless();
        return {};
    }
    return result;
}

void JavaScriptInterpreter::run(const QString& code, const QString& scriptName)
{
    const JavaScriptEngine::Run engine(_engine);
    engine->evaluate(code, scriptName);
}

QVariant JavaScriptInterpreter::call(const QString& function, const QList<QVariant>& arguments)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->invoke(engine->callable(function, arguments.size()), arguments);
}

bool JavaScriptInterpreter::hasFunction(const QString& name)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->hasFunction(name);
}

bool JavaScriptInterpreter::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    const ScriptMethod* const found = ScriptClass::of(sender).findSignal(signal);
    if (!found) {
        return false;
    }
    const JavaScriptEngine::Run engine(_engine);
    new JavaScriptRelay(sender, *found, _engine, engine->callable(function, int(found->parameters.size())), QJSValue());
    return true;
}

QVariant JavaScriptInterpreter::variable(const QString& name)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->objects().resultFromScript(engine->value(name));
}

void JavaScriptInterpreter::setVariable(const QString& name, const QVariant& value)
{
    const JavaScriptEngine::Run engine(_engine);
    engine->setValue(name, value);
}

void JavaScriptInterpreter::clear()
{
    // Retired first, as a script may still be running in the old engine. Afterwards isRunning()
    // and stackTrace() speak of the new one.
    _engine->retire();
    _engine = std::make_shared<JavaScriptEngine>(this);
}

bool JavaScriptInterpreter::isRunning() const
{
    return _engine->isRunning();
}

QStringList JavaScriptInterpreter::names(const QString& object, const QString& kind)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->names(object, kind);
}

// The list belongs to the current engine, so the reference must not be kept beyond clear().
const QList<JavaScriptInterpreter::Frame>& JavaScriptInterpreter::stackTrace() const
{
    return _engine->stackTrace();
}

#include "moc_JavaScriptInterpreter.cpp"
