#pragma once

#include "ORVAAbstractScriptContext.h"
#include "ORVANetworkExport.h"
#include "ORVATree.h"

#include <QHash>
#include <QList>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QVariant>

class ORVAModule;

/// One running script command.
struct ORVAScriptStackFrame
{
    QPointer<ORVAModule> module;
    /// The definition node whose value is the command.
    ORVATreePtr command;
    /// The definition around it; may be null.
    ORVATreePtr scope;
    int windowId = 0;
};

/// The scripts of one module in all languages that it uses.
///
/// It owns one language context per language, made on first use, and is a child of the module. A function name may
/// begin with a language's extension and a colon ("py:update"); without it every language is asked, newest first.
class ORVANETWORK_EXPORT ORVAScriptContext : public QObject
{
    Q_OBJECT

public:
    explicit ORVAScriptContext(QObject* parent);
    ~ORVAScriptContext() override;

    static void init();
    static void cleanup();

    QVariant evaluate(const QString& language, const QString& script, const QString& file, int line);
    bool evaluateFile(const QString& language, const QString& file);
    QVariant call(const QString& function, const QList<QVariant>& arguments);
    bool hasFunction(const QString& function);
    /// `signal` is a signature with Qt's signal code prefix, as SIGNAL() makes it.
    bool addSignalHandler(QObject* sender, const char* signal, const QString& function);
    QObject* commandHandler(const QString& name);
    bool createCommandHandler(ORVATree* tree);
    /// Drops all language contexts.
    void clear();
    bool isRunning();
    QStringList activeLanguages();
    /// These ask existing language contexts only.
    QVariant variable(const QString& language, const QString& name);
    QStringList introspection(const QString& language, const QString& name, ORVAAbstractScriptContext::ObjectType type);
    QString getObjectSourceFileAndLine(const QString& language, const QString& name);
    /// For language contexts that are made from now on.
    void setImportPaths(const QStringList& paths);

    void enterCommand(ORVAModule* module, ORVATree* command, ORVATree* scope, int windowId);
    void leaveCommand();

    /// The number of script commands now running in the process.
    static int commandDepth() { return _commandDepth; }
    /// Also true for scripts that are no commands: timers, handlers of signals, the console.
    static bool isAnyRunning();
    static void printCommandStack();
    static bool hasScriptLanguage(const QString& extension);
    /// The language prefix of a function name; empty when it has none.
    static QString extensionForFunction(const QString& function);
    static QString extensionForFunction(const QString& function, QString& name);
    /// Inline code becomes a function once, not at every run: its name by language, place and code; empty when new.
    QString temporaryFunction(const QString& key) const;
    void setTemporaryFunction(const QString& key, const QString& name);

    static QString valueToString(const QVariant& value);
    /// Splits "file$line" and adds the offset to the line.
    static QString getFileAndLine(const QString& location, int lineOffset, int& line);
    /// The line of a function's definition, counted from 1; -1 when it is not found.
    static int findFunctionInFile(const QString& file, const QString& function, const QString& className);

private:
    ORVAAbstractScriptContext* context(const QString& extension);
    ORVAAbstractScriptContext* contextForLanguage(const QString& language);

    static int _commandDepth;
    static QList<ORVAScriptStackFrame> _commandStack;

    QObject* _owner;
    QStringList _importPaths;
    int _runningDepth = 0;
    int _enteredCommands = 0;
    QList<ORVAAbstractScriptContext*> _contexts;
    QHash<QString, QString> _temporaryFunctions;
};
