#pragma once

#include "ORVAAbstractScriptContext.h"

class JavaScriptInterpreter;

/// The JavaScript of one module: an interpreter of its own that knows the module as "ctx" and "context".
class ORVAQSA : public ORVAAbstractScriptContext
{
    Q_OBJECT

public:
    ORVAQSA(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths);

    QVariant evaluate(const QString& script, const QString& file, int line) override;
    bool evaluateFile(const QString& file) override;
    QVariant call(const QString& function, const QList<QVariant>& arguments) override;
    bool addSignalHandler(QObject* sender, const char* signal, const QString& function) override;
    void clear() override;
    QVariant variable(const QString& name) override;
    bool setVariable(const QString& name, const QVariant& value) override;
    QStringList introspection(const QString& name, ObjectType type) override;
    bool hasFunction(const QString& function) override;
    bool isRunning() override;
    bool supports(const QString& extension) override;
    QString language() override;

private:
    void error(const QString& message, const QString& filename, int linenumber);
    QStringList everythingIn(const QString& name);
    QStringList membersOf(const QString& name);
    QStringList callSignatures(const QString& name);

    JavaScriptInterpreter* _interpreter;
};
