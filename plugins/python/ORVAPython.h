#pragma once

#include "ORVAAbstractScriptContext.h"

#include <memory>

class PythonModule;

/// The Python of one module: a Python module of its own that knows the module as "ctx" and "context".
class ORVAPython : public ORVAAbstractScriptContext
{
    Q_OBJECT

public:
    ORVAPython(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths);
    ~ORVAPython() override;

    QVariant evaluate(const QString& script, const QString& file, int line) override;
    bool evaluateFile(const QString& file) override;
    QVariant call(const QString& function, const QList<QVariant>& arguments) override;
    bool addSignalHandler(QObject* sender, const char* signal, const QString& function) override;
    /// Nothing runs here afterwards.
    void clear() override;
    QVariant variable(const QString& name) override;
    bool setVariable(const QString& name, const QVariant& value) override;
    QStringList introspection(const QString& name, ObjectType type) override;
    bool hasFunction(const QString& function) override;
    bool isRunning() override;
    bool supports(const QString& extension) override;
    QString language() override;
    QString getObjectSourceFileAndLine(const QString& name) override;

private:
    std::unique_ptr<PythonModule> _module;
};
