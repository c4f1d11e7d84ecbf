#pragma once

#include "ORVANetworkExport.h"

#include <QList>
#include <QMap>
#include <QObject>
#include <QStringList>
#include <QVariant>

class ORVAScriptWrapperFactory;

/// One interpreter state of one module in one script language.
///
/// Language plug-ins implement it. It is a child of the module whose scripts run here; ORVAScriptContext may delete it
/// while one of them runs. Global objects and import paths are for the interpreter's set-up.
class ORVANETWORK_EXPORT ORVAAbstractScriptContext : public QObject
{
    Q_OBJECT

public:
    /// What introspection() lists.
    enum ObjectType { ClassNames, FunctionNames, VariableNames, AllNames, CallSignatures };

    ORVAAbstractScriptContext(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths);

    /// `line` is the number of the file's lines before the script's first one.
    virtual QVariant evaluate(const QString& script, const QString& file, int line) = 0;
    virtual bool evaluateFile(const QString& file) = 0;
    virtual QVariant call(const QString& function, const QList<QVariant>& arguments) = 0;
    /// `signal` is a signature with Qt's signal code prefix, as SIGNAL() makes it.
    virtual bool addSignalHandler(QObject* sender, const char* signal, const QString& function) = 0;
    virtual void clear() = 0;
    virtual QVariant variable(const QString& name) = 0;
    virtual bool setVariable(const QString& name, const QVariant& value) = 0;
    virtual QStringList introspection(const QString& name, ObjectType type) = 0;
    virtual bool hasFunction(const QString& function) = 0;
    virtual bool isRunning() = 0;
    virtual bool supports(const QString& extension) = 0;
    /// The language's file extension, like "js".
    virtual QString language() = 0;
    /// "file$line", or empty.
    virtual QString getObjectSourceFileAndLine(const QString& name);
    virtual bool
    createCommandHandler(const QString& className, const QString& name, const QMap<QString, QString>& properties);
    virtual QObject* commandHandler(const QString& name);

    /// The module whose scripts run here.
    QObject* owner() const { return _owner; }

private:
    QObject* _owner;
};
