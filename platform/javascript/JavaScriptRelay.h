#pragma once

#include "JavaScriptEngine.h"
#include "ScriptRelay.h"

/// Calls a JavaScript function at every signal.
class JavaScriptRelay : public ScriptRelay
{
public:
    /// `callable` is made for that signal by the engine; `function` is what disconnecting it must name.
    JavaScriptRelay(
        QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
        const JavaScriptEngine::Callable& callable, const QJSValue& function);
    ~JavaScriptRelay() override;

    const QJSValue& function() const { return _function; }

protected:
    void receive(const QVariant* arguments, int count) override;

private:
    /// The relay does not keep the engine: that would keep the scripts of a deleted module.
    std::weak_ptr<JavaScriptEngine> _engine;
    std::shared_ptr<JavaScriptEngine::Callable> _callable;
    QJSValue _function;
};
