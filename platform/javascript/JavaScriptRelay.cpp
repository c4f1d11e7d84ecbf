#include "JavaScriptRelay.h"

JavaScriptRelay::JavaScriptRelay(
    QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
    const QJSValue& function) :
    ScriptRelay(sender, signal), _engine(engine), _function(function)
{
    engine->addRelay(this);
}

JavaScriptRelay::JavaScriptRelay(
    QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
    const QString& name) :
    ScriptRelay(sender, signal), _engine(engine), _name(name)
{
    engine->addRelay(this);
}

JavaScriptRelay::~JavaScriptRelay()
{
    if (const std::shared_ptr<JavaScriptEngine> engine = _engine.lock()) {
        engine->removeRelay(this);
    }
}

void JavaScriptRelay::receive(const QVariant* arguments, int count)
{
    const std::shared_ptr<JavaScriptEngine> engine = _engine.lock();
    if (!engine) {
        return;
    }
    // The script may delete the sender, and with it this relay.
    const QJSValue function = _function;
    const QString name = _name;
    QJSValueList values;
    for (int i = 0; i < count; ++i) {
        values.append(engine->objects().toScript(arguments[i]));
    }
    if (name.isEmpty()) {
        engine->call(function, values);
    } else {
        engine->call(name, values);
    }
}
