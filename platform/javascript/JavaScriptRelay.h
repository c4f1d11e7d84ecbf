#pragma once

#include "JavaScriptEngine.h"
#include "ScriptRelay.h"

/// Calls a JavaScript function at every signal, or the global function of a name.
class JavaScriptRelay : public ScriptRelay
{
public:
    JavaScriptRelay(QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
                    const QJSValue& function);
    JavaScriptRelay(QObject* sender, const ScriptMethod& signal, const std::shared_ptr<JavaScriptEngine>& engine,
                    const QString& name);
    ~JavaScriptRelay() override;

    const QJSValue& function() const { return _function; }

protected:
    void receive(const QVariant* arguments, int count) override;

private:
    /// The relay does not keep the engine: that would keep the scripts of a deleted module.
    std::weak_ptr<JavaScriptEngine> _engine;
    QJSValue _function;
    QString _name;
};
