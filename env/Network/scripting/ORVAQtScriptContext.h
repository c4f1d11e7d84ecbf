#pragma once

#include "ORVAAbstractScriptContext.h"
#include "ORVAQtCommandHandler.h"

#include <QPointer>

/// The script language "qt": its functions are the slots of command handlers, named "handler.slot".
class ORVANETWORK_EXPORT ORVAQtScriptContext : public ORVAAbstractScriptContext
{
    Q_OBJECT

public:
    ORVAQtScriptContext(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths);
    ~ORVAQtScriptContext() override;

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
    bool createCommandHandler(
        const QString& className, const QString& name, const QMap<QString, QString>& properties) override;
    QObject* commandHandler(const QString& name) override;

signals:
    void callSignal();

private:
    QObject* findNamedObject(const QString& path, QString& rest) const;

    /// In the order of their creation. They are the module's children, too, so either may delete them.
    QList<QPointer<ORVAQtCommandHandler>> _handlers;
};
