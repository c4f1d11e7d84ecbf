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

QVariant JavaScriptInterpreter::evaluate(const QString& code, const QString& scriptName, int firstLine)
{
    const std::shared_ptr<JavaScriptEngine> engine = _engine;
    return engine->objects().fromScript(engine->evaluate(code, scriptName, firstLine));
}

void JavaScriptInterpreter::run(const QString& code, const QString& scriptName)
{
    const std::shared_ptr<JavaScriptEngine> engine = _engine;
    engine->evaluate(code, scriptName, 1);
}

QVariant JavaScriptInterpreter::call(const QString& function, const QList<QVariant>& arguments)
{
    const std::shared_ptr<JavaScriptEngine> engine = _engine;
    QJSValueList values;
    for (const QVariant& argument : arguments) {
        values.append(engine->objects().toScript(argument));
    }
    JavaScriptEngine::Callable callable = engine->callable(function, values.size());
    return engine->objects().fromScript(engine->call(callable, values));
}

bool JavaScriptInterpreter::hasFunction(const QString& name)
{
    return _engine->hasFunction(name);
}

bool JavaScriptInterpreter::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    const ScriptMethod* const found = ScriptClass::of(sender).findSignal(signal);
    if (!found) {
        return false;
    }
    new JavaScriptRelay(
        sender, *found, _engine, _engine->callable(function, int(found->parameters.size())), QJSValue());
    return true;
}

QVariant JavaScriptInterpreter::variable(const QString& name)
{
    const std::shared_ptr<JavaScriptEngine> engine = _engine;
    return engine->objects().fromScript(engine->value(name));
}

void JavaScriptInterpreter::setVariable(const QString& name, const QVariant& value)
{
    _engine->engine().globalObject().setProperty(name, _engine->objects().toScript(value));
}

void JavaScriptInterpreter::clear()
{
    _engine->retire();
    _engine = std::make_shared<JavaScriptEngine>(this);
}

bool JavaScriptInterpreter::isRunning() const
{
    return _engine->isRunning();
}

QStringList JavaScriptInterpreter::classes(const QString& object)
{
    return _engine->names(object, QStringLiteral("class"));
}

QStringList JavaScriptInterpreter::functions(const QString& object)
{
    return _engine->names(object, QStringLiteral("function"));
}

QStringList JavaScriptInterpreter::variables(const QString& object)
{
    return _engine->names(object, QStringLiteral("variable"));
}

const QList<JavaScriptInterpreter::Frame>& JavaScriptInterpreter::stackTrace() const
{
    return _engine->stackTrace();
}

#include "moc_JavaScriptInterpreter.cpp"
