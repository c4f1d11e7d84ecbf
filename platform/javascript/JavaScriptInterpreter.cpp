#include "JavaScriptInterpreter.h"

#include "JavaScriptEngine.h"
#include "JavaScriptRelay.h"

JavaScriptInterpreter::JavaScriptInterpreter(QObject* parent)
    : QObject(parent), _engine(std::make_shared<JavaScriptEngine>(this, JavaScriptMachine::common()))
{
}

JavaScriptInterpreter::~JavaScriptInterpreter()
{
    _engine->retire();
}

void JavaScriptInterpreter::expect(const QString& code)
{
    if (!_isUnused || !JavaScriptMachine::isForItself(code)) {
        return;
    }
    _isUnused = false;
    _engine->retire();
    _engine = std::make_shared<JavaScriptEngine>(this, std::make_shared<JavaScriptMachine>());
    const QVariantMap variables = std::exchange(_variables, {});
    for (auto variable = variables.begin(); variable != variables.end(); ++variable) {
        setVariable(variable.key(), variable.value());
    }
}

void JavaScriptInterpreter::begin(const QString& code)
{
    expect(code);
    _isUnused = false;
    _variables.clear();
}

QVariant JavaScriptInterpreter::evaluate(const QString& code, const QString& scriptName, int firstLine)
{
    begin(code);
    const JavaScriptEngine::Run engine(_engine);
    return engine->objects().fromScript(engine->evaluate(code, scriptName, firstLine));
}

void JavaScriptInterpreter::run(const QString& code, const QString& scriptName)
{
    begin(code);
    const JavaScriptEngine::Run engine(_engine);
    engine->evaluate(code, scriptName, 1);
}

QVariant JavaScriptInterpreter::call(const QString& function, const QList<QVariant>& arguments)
{
    const JavaScriptEngine::Run engine(_engine);
    QJSValueList values;
    for (const QVariant& argument : arguments) {
        values.append(engine->objects().toScript(argument));
    }
    JavaScriptEngine::Callable callable = engine->callable(function, values.size());
    return engine->objects().fromScript(engine->call(callable, values));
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
    return engine->objects().fromScript(engine->value(name));
}

void JavaScriptInterpreter::setVariable(const QString& name, const QVariant& value)
{
    if (_isUnused) {
        _variables.insert(name, value);
    }
    const JavaScriptEngine::Run engine(_engine);
    engine->setValue(name, value);
}

void JavaScriptInterpreter::clear()
{
    _engine->retire();
    _engine = std::make_shared<JavaScriptEngine>(this, JavaScriptMachine::common());
    _variables.clear();
    _isUnused = true;
}

bool JavaScriptInterpreter::isRunning() const
{
    return _engine->isRunning();
}

QStringList JavaScriptInterpreter::classes(const QString& object)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->names(object, QStringLiteral("class"));
}

QStringList JavaScriptInterpreter::functions(const QString& object)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->names(object, QStringLiteral("function"));
}

QStringList JavaScriptInterpreter::variables(const QString& object)
{
    const JavaScriptEngine::Run engine(_engine);
    return engine->names(object, QStringLiteral("variable"));
}

const QList<JavaScriptInterpreter::Frame>& JavaScriptInterpreter::stackTrace() const
{
    return _engine->stackTrace();
}

#include "moc_JavaScriptInterpreter.cpp"
