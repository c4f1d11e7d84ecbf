#pragma once

#include "ORVAIDEExport.h"
#include "ORVANetwork.h"

#include <QObject>
#include <QStringList>

class ORVAMacroModule;
class ORVAWindowControl;

/// Runs macro modules outside of the user's networks: as applications and as console commands. It keeps one instance of
/// each until cleanup().
///
/// Whatever fails emits failed(): a macro that is unknown, and any error reported while it loads or its command runs.
class ORVAIDE_EXPORT ORVAApplicationManager : public QObject
{
    Q_OBJECT
public:
    static void init();
    static void cleanup();
    static ORVAApplicationManager* self() { return _self; }

    /// Made on first need. Null after a failure.
    ORVAMacroModule* instance(const QString& name);
    /// Runs the application's command, where it has one, and shows its window. Null after a failure.
    ORVAWindowControl* runApplication(const QString& name, const QStringList& arguments);
    bool runApplicationCommand(const QString& name, const QStringList& arguments);
    bool runConsoleCommand(const QString& name, const QStringList& arguments);

signals:
    void failed(const QString& reason);

private:
    using Command = void (ORVAModule::*)(const QStringList&, const QString&);

    bool hasCommand(const ORVAMacroModule* macro, const char* tag);
    /// `failures` are the sources whose errors count, as ORVADiagnosis names them.
    bool run(ORVAMacroModule* macro, Command command, const QStringList& arguments, int failures);
    bool fail(const QString& reason);

    static ORVAApplicationManager* _self;
    std::unique_ptr<ORVANetwork> _network;
};
