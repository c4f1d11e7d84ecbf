#pragma once

#include "JavaScriptInterpreterExport.h"

#include <QList>
#include <QObject>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>

class JavaScriptEngine;

/// Runs JavaScript in an engine of its own and shows it any QObject as ScriptClass describes it.
///
/// Scripts may delete the interpreter that runs them; the engine behind it then goes when they have ended. GUI thread
/// only.
class JAVASCRIPTINTERPRETER_EXPORT JavaScriptInterpreter : public QObject
{
    Q_OBJECT

public:
    struct Frame
    {
        QString function;
        /// As given to evaluate().
        QString scriptName;
        int line;
    };

    explicit JavaScriptInterpreter(QObject* parent = nullptr);
    ~JavaScriptInterpreter() override;

    /// The value of the last statement.
    QVariant evaluate(const QString& code, const QString& scriptName);
    /// For files, whose last statement may have any value, such as an object that contains itself.
    void run(const QString& code, const QString& scriptName);
    /// The name may lead through objects, like "viewer.update".
    QVariant call(const QString& function, const QList<QVariant>& arguments);
    bool hasFunction(const QString& name);
    /// Calls the global function of that name, as it is then, at every signal.
    bool addSignalHandler(QObject* sender, const char* signal, const QString& function);
    QVariant variable(const QString& name);
    void setVariable(const QString& name, const QVariant& value);
    /// Starts with an empty scope.
    void clear();
    bool isRunning() const;

    /// The names in an object, or in the global scope; kind is "class", "function" or "variable".
    QStringList names(const QString& object, const QString& kind);

    /// Of the error that is being reported, the innermost call first.
    const QList<Frame>& stackTrace() const;

signals:
    void error(const QString& message, const QString& scriptName, int line);
    /// What scripts write with print() and console.log().
    void printed(const QString& text);

private:
    std::shared_ptr<JavaScriptEngine> _engine;
};
