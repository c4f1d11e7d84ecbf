#pragma once

#include "ORVACommandLine.h"
#include "ORVAIDEExport.h"

#include <memory>
#include <optional>
#include <QObject>
#include <QStringList>

class ORVAGlobalModules;
class ORVAIDEMainWindow;
class ORVASingleInstance;
class ORVASplashScreen;
class QApplication;
class QMainWindow;
class QWidget;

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
    bool commonStartup(bool showSplash = true, bool standalone = false);
    /// The same for a program that is one application, with preference files and settings under that one's name.
    bool commonApplicationStartup() { return commonStartup(false, true); }
    void runIDE();
    /// Returns the exit code.
    int mainLoop();
    static void commonCleanup();

    int exitCode() const { return _exitCode; }
    /// Null without an IDE.
    ORVAIDEMainWindow* mainWindow() const { return _mainWindow.get(); }
    void showMainWindow();
    /// commonCleanup() ends by starting the program anew, with the same preferences and these networks.
    void restartAfterExit(const QStringList& networks);

public slots:
    /// Ends the main loop in order.
    void exitApplication(int exitCode = 0);

private:
    ORVAMain(std::unique_ptr<QApplication> application, const QStringList& arguments, bool hasDisplay);
    ~ORVAMain() override;

    /// False when another instance has taken the request over.
    bool claimInstance();
    /// False, with a text for the user, when there is nothing to start.
    bool checkCommandLine();
    void createSingletons();
    void showDiagnosisConsole();
    void setupPreferences();
    void showSplashScreen();
    void loadDefinitions();
    void setupScripting();
    void runLater();
    void openStartNetworks();
    void runFromCommandLine();
    void runFailed(const QString& reason);
    void announceErrors(QMainWindow* window);
    void receivedMessage(const QByteArray& message);

    static ORVAMain* _self;
    /// Null when the host had made one.
    std::unique_ptr<QApplication> _application;
    QStringList _arguments;
    ORVACommandLine _commandLine;
    bool _hasDisplay;
    std::unique_ptr<ORVASingleInstance> _instance;
    std::unique_ptr<ORVAGlobalModules> _globalModules;
    std::unique_ptr<ORVAIDEMainWindow> _mainWindow;
    std::unique_ptr<QWidget> _diagnosisConsole;
    std::unique_ptr<ORVASplashScreen> _splashScreen;
    std::optional<QStringList> _restartArguments;
    int _exitCode = 0;
    bool _isExiting = false;
};
