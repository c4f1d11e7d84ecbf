#pragma once

#include "ORVANetworkExport.h"
#include "ORVATree.h"

#include <QMap>
#include <QObject>
#include <QPoint>
#include <QPointer>
#include <QStringList>
#include <QVariant>

class ORVAField;
class ORVAModule;
class ORVAScriptListViewItem;
class ORVAScriptProcess;
class ORVAWidgetControl;

/// Binds a signal of some object to a script command of a module.
///
/// The command is the value of a definition node: a function name, or inline code after "js:" or "py:". The handler is
/// a child of the object that sends the signal. It can take signals with one of the parameter lists of its slots.
class ORVANETWORK_EXPORT ORVAScriptSignalHandler : public QObject
{
    Q_OBJECT

public:
    ORVAScriptSignalHandler(
        QObject* parent, QObject* sender, const QString& signalSignature, ORVATree* command, ORVAModule* module,
        int windowId, ORVATree* scope);
    ~ORVAScriptSignalHandler() override;

    /// The tag of the node that holds the command.
    QString commandTag() const { return _commandTree->getName(); }

    /// False when the binding failed, which is reported at the command node.
    static bool setupSignalHandler(
        QObject* sender, ORVAModule* module, int windowId, const QString& signalSignature, ORVATree* command,
        ORVATree* scope);
    /// Binds every child of the node whose tag is in the table, which maps tags to signal signatures.
    static void setupSignalHandlers(
        ORVATree* tree, QObject* sender, ORVAModule* module, int windowId, const QMap<QString, QString>& signalsByTag);
    /// Runs the node's command once.
    static void callScript(ORVATree* command, ORVATree* scope, ORVAModule* module, int windowId);
    /// These define a function with the given code and return its name.
    static QString addTmpJavaScriptMethod(ORVATree* command, const QString& code, ORVAModule* module, int windowId);
    static QString addTmpPythonMethod(ORVATree* command, const QString& code, ORVAModule* module, int windowId);
    /// The first signal of the object whose signature begins with the name.
    static bool findCompleteSignal(QObject* object, const QString& name, QString& signature, int& argumentCount);

signals:
    void signal();
    void signal(int s);
    void signal(const QString& s);
    void signal(QObject* obj);
    void signal(ORVAField* field);
    void signal(ORVAScriptListViewItem* item);
    void signal(ORVAScriptListViewItem* item, int v);
    void signal(int button, ORVAScriptListViewItem* item, const QPoint& position, int column);
    void signal(ORVAScriptListViewItem* item, int v, const QString& s);
    void signal(const QStringList& l);
    void signal(const QVariant& l);
    void signal(const QStringList& l, const QString& s);
    void signal(int idx, const QString& s);
    void signal(ORVAScriptProcess* item);
    void signal(ORVAWidgetControl* item);

public slots:
    void slot();
    void slot(int s);
    void slot(const QString& s);
    void slot(QObject* obj);
    void slot(ORVAField* field);
    void slot(ORVAScriptListViewItem* item);
    void slot(ORVAScriptListViewItem* item, int v);
    void slot(int button, ORVAScriptListViewItem* item, const QPoint& position, int column);
    void slot(ORVAScriptListViewItem* item, int v, const QString& s);
    void slot(const QStringList& l);
    void slot(const QVariant& v);
    void slot(const QStringList& l, const QString& s);
    void slot(int idx, const QString& s);
    void slot(ORVAScriptProcess* item);
    void slot(ORVAWidgetControl*);

private:
    bool initSignalHandler(QObject* sender, const QString& signalSignature);

    class Bracket;

    QPointer<ORVAModule> _module;
    int _windowId;
    bool _isBound = false;
    QString _command;
    ORVATreePtr _commandTree;
    ORVATreePtr _scopeTree;
};
