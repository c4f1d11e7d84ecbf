#pragma once

#include "ORVACommandLine.h"
#include "ORVAGlobalModules.h"
#include "ORVAIDEExport.h"
#include "ORVAIDEMainWindow.h"
#include "ORVANetwork.h"
#include "ORVAQApplication.h"
#include "ORVASingleInstance.h"
#include "ORVASplashScreen.h"

#include <memory>
#include <QObject>
#include <QPointer>
#include <QStringList>

class ORVAMacroModule;

/// The application object: brings the environment up in its fixed order, runs it and takes it down again.
///
/// The main program calls create(), commonStartup() (or commonApplicationStartup()), runIDE(), mainLoop() and, after
/// the loop, commonCleanup().
class ORVAIDE_EXPORT ORVAMain : public QObject
{
    Q_OBJECT
public:
    /// goOn is false when another instance took over and this one shall end.
    static ORVAMain* create(int& argc, char** argv, bool& goOn);
    static ORVAMain* self() { return _self; }

    /// False when the program shall end at once; exitCode() says how.
    bool commonStartup();
    void runIDE();
    /// Returns the exit code.
    int mainLoop();
    static void commonCleanup();

    int exitCode() const { return _exitCode; }
    const ORVACommandLine& commandLine() const { return _commandLine; }
    /// Null without an IDE.
    ORVAIDEMainWindow* mainWindow() const { return _mainWindow; }
    void showMainWindow();
    /// Runs an application macro's command and, where wanted, shows its window. False after a failure, whose reason is
    /// printed.
    bool startApplication(const QString& name, const QStringList& arguments, bool withWindow);

public slots:
    /// Ends the main loop in order.
    void exitApplication(int exitCode = 0);

private slots:
    void runLater();
    void lastWindowClosed();
    void receivedMessage(const QByteArray& message);

private:
    ORVAMain(
        std::unique_ptr<ORVAQApplication> application, std::unique_ptr<ORVASingleInstance> instance,
        const ORVACommandLine& commandLine);
    ~ORVAMain() override;

    void createSingletons();
    void setupPreferences();
    void loadDefinitions();
    void setupScripting();
    void openStartNetworks();
    void runApplication();
    void runMacro();
    ORVAMacroModule* createMacro(const QString& name);
    /// Fails the run when the macro's definition has no such command.
    bool checkCommand(const ORVAMacroModule* macro, const char* tag);
    /// Prints the reason; without an IDE the program ends with a failing exit code.
    bool failRun(const QString& reason);

    static ORVAMain* _self;
    std::unique_ptr<ORVAQApplication> _application;
    std::unique_ptr<ORVASingleInstance> _instance;
    ORVACommandLine _commandLine;
    std::unique_ptr<ORVAGlobalModules> _globalModules;
    /// Holds the applications and macros that run outside of networks.
    std::unique_ptr<ORVANetwork> _runNetwork;
    QPointer<ORVAIDEMainWindow> _mainWindow;
    QPointer<ORVASplashScreen> _splashScreen;
    bool _startupFinished = false;
    int _exitCode = 0;
};
