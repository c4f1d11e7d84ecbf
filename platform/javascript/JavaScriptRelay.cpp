#include "JavaScriptRelay.h"

JavaScriptRelay::JavaScriptRelay(
    QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
    const JavaScriptEngine::Callable& callable, const QJSValue& function)
    : ScriptRelay(sender, signal), _engine(engine), _callable(std::make_shared<JavaScriptEngine::Callable>(callable)),
      _function(function)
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
    const std::shared_ptr<JavaScriptEngine> living = _engine.lock();
    if (!living) {
        return;
    }
    const JavaScriptEngine::Run engine(living);
    QJSValueList values;
    values.reserve(count);
    for (int i = 0; i < count; ++i) {
        values.append(engine->objects().toScript(arguments[i]));
    }
    // The script may delete the sender, and with it this relay.
    const std::shared_ptr<JavaScriptEngine::Callable> callable = _callable;
    engine->call(*callable, values);
}
