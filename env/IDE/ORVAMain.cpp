#include "ORVAMain.h"

#include "kxCAPI.h"
#include "kxUtilsAPI.h"
#include "ORVAApplicationManager.h"
#include "ORVAAutoSave.h"
#include "ORVABasics.h"
#include "ORVAControls.h"
#include "ORVAControlsServiceImpl.h"
#include "ORVACoreServices.h"
#include "ORVADiagnosis.h"
#include "ORVADiagnosisConsole.h"
#include "ORVADicomHierarchyManager.h"
#include "ORVAException.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldMonitor.h"
#include "ORVAFile.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAGlobalModules.h"
#include "ORVAGlobalResources.h"
#include "ORVAGlobalScriptAccess.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAIDEServiceImpl.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVAMovieCreationHandler.h"
#include "ORVANetworkPrefs.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"
#include "ORVAQApplication.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAQtScriptContext.h"
#include "ORVAReference.h"
#include "ORVAReferenceSources.h"
#include "ORVAScriptConsoleControl.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"
#include "ORVASecureTimer.h"
#include "ORVASharedGLWidget.h"
#include "ORVASharedTextures.h"
#include "ORVASingleInstance.h"
#include "ORVASplashScreen.h"
#include "ORVAStatusBar.h"
#include "ORVATextEditor.h"
#include "ORVATreeValidator.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWindowControl.h"
#include "sceneBridgeGUI.h"
#include "TagwoodUtils.h"

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <QDir>
#include <QMainWindow>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QProcess>
#include <QSessionManager>
#include <QSurfaceFormat>
#include <QSysInfo>
#include <QToolButton>
#include <xcb/xcb.h>

ORVAMain* ORVAMain::_self = nullptr;

namespace {

const char* const mainClass = "ORVAMain";
const QByteArray activateMessage = QByteArrayLiteral("activateMainWidgetMessage");
const QByteArray openMessage = QByteArrayLiteral("open:");
const char* const platformVariable = "QT_QPA_PLATFORM";
const char* const openGLVariable = "QT_XCB_GL_INTEGRATION";
const char* const resolutionVariable = "QT_FONT_DPI";
constexpr int messageTimeout = 5000; // ms
constexpr int runLaterDelay = 10;    // ms

/// Scene viewers, the network view and the rendering libraries draw with the fixed-function pipeline, which a request
/// for a newer version would lose.
void requestOpenGL()
{
    QSurfaceFormat format;
    format.setProfile(QSurfaceFormat::CompatibilityProfile);
    format.setVersion(2, 1);
    format.setDepthBufferSize(24);
    format.setStencilBufferSize(8);
    QSurfaceFormat::setDefaultFormat(format);
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
}

bool hasOpenGL()
{
    const QOpenGLContext* const context = QOpenGLContext::globalShareContext();
    return context && context->isValid();
}

/// Over a network GLX often has no context to give where EGL has.
std::unique_ptr<QApplication> createApplication(int& argc, char** argv)
{
    if (qgetenv(openGLVariable) == "none") { // set for another program; all views would be black
        qunsetenv(openGLVariable);
    }
    // The toolkit takes its own options away.
    const std::vector<char*> arguments(argv, argv + argc);
    auto result = std::make_unique<ORVAQApplication>(argc, argv);
    if (!hasOpenGL() && QGuiApplication::platformName() == QLatin1String("xcb") &&
        qEnvironmentVariableIsEmpty(openGLVariable)) {
        result.reset();
        qputenv(openGLVariable, "xcb_egl");
        argc = int(arguments.size());
        std::copy(arguments.begin(), arguments.end(), argv);
        result = std::make_unique<ORVAQApplication>(argc, argv);
    }
    return result;
}

QStringList argumentList(int argc, char** argv)
{
    QStringList result;
    for (int i = 1; i < argc; ++i) {
        result += QString::fromLocal8Bit(argv[i]);
    }
    return result;
}

/// Finds the display that the toolkit is to use. Without one it would abort the program.
///
/// The connection is held while this lives, since a server may start anew when its last client leaves.
class DisplayProbe
{
public:
    /// Chooses X11 where it can be had, since the scene viewers and the network view stay black under Wayland. A batch
    /// never gets that: it would end with its session, or fail with the variable of one that is over.
    bool findsDisplay(bool isNeeded)
    {
        const QByteArray platform = qgetenv(platformVariable);
        if (!platform.isEmpty() && platform != "xcb") {
            return true;
        }
        _connection.reset(xcb_connect(nullptr, nullptr));
        if (!xcb_connection_has_error(_connection.get())) {
            qputenv(platformVariable, "xcb");
            chooseScale();
            return true;
        }
        return isNeeded && platform.isEmpty() && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
    }

private:
    /// The toolkit would measure the screen, whose millimetres are whole numbers, and come to 1.0008 where 1 is meant.
    /// Edges would lie between the pixels.
    void chooseScale()
    {
        const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(_connection.get())).data;
        const auto manager =
            take(xcb_get_selection_owner_reply, xcb_get_selection_owner(_connection.get(), atom("_XSETTINGS_S0")));
        if (qEnvironmentVariableIsSet(resolutionVariable) || screen->width_in_millimeters == 0 ||
            property(screen->root, "RESOURCE_MANAGER").contains("Xft.dpi") ||
            (manager && manager->owner && property(manager->owner, "_XSETTINGS_SETTINGS").contains("Xft/DPI"))) {
            return;
        }
        constexpr int step = 24; // a quarter of the common 96 dots per inch
        const double measured = screen->width_in_pixels * 25.4 / screen->width_in_millimeters;
        const int meant = qRound(measured / step) * step;
        if (qAbs(measured - meant) < 1) {
            qputenv(resolutionVariable, QByteArray::number(meant));
        }
    }

    template <class Reply, class Cookie>
    std::unique_ptr<Reply, decltype(&std::free)>
    take(Reply* (*reply)(xcb_connection_t*, Cookie, xcb_generic_error_t**), Cookie cookie) const
    {
        return {reply(_connection.get(), cookie, nullptr), std::free};
    }

    xcb_atom_t atom(const char* name) const
    {
        const auto reply =
            take(xcb_intern_atom_reply, xcb_intern_atom(_connection.get(), 0, uint16_t(qstrlen(name)), name));
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }

    QByteArray property(xcb_window_t window, const char* name) const
    {
        constexpr uint32_t most = 1 << 16;
        const auto reply = take(
            xcb_get_property_reply,
            xcb_get_property(_connection.get(), 0, window, atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, most));
        return reply ? QByteArray(
                           static_cast<const char*>(xcb_get_property_value(reply.get())),
                           xcb_get_property_value_length(reply.get()))
                     : QByteArray();
    }

    std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> _connection{nullptr, xcb_disconnect};
};

/// Empty when it fits.
QString startKernel()
{
    const bool fits = KXInit(1, 8, 23);
    KXSendMessagesToCout(0);
    if (fits) {
        return {};
    }
    int parts[5] = {};
    const char* version = "";
    KXGetVersion(&parts[0], &parts[1], &parts[2], &parts[3], &parts[4], &version);
    return QStringLiteral("The kernel's version %1 does not fit").arg(QString::fromLatin1(version));
}

void logSystemInformation()
{
    const QString system = QStringLiteral("%1, Qt %2, ").arg(QSysInfo::prettyProductName(), QLatin1String(qVersion()));
    QOffscreenSurface surface;
    surface.create();
    QOpenGLContext context;
    if (!context.create() || !context.makeCurrent(&surface)) {
        orvaWarning(mainClass).escaped(
            system + QStringLiteral("no OpenGL: this display can show neither networks nor scenes."));
        return;
    }
    const auto text = [&context](GLenum name) {
        return QString::fromLatin1(reinterpret_cast<const char*>(context.functions()->glGetString(name)));
    };
    orvaInfo().escaped(
        QStringLiteral("%1OpenGL %2 (%3 / %4)").arg(system, text(GL_VERSION), text(GL_VENDOR), text(GL_RENDERER)));
    context.doneCurrent();
}

/// Files bend the rules all the time, so the library's mere warnings would bury what matters.
void showDicomMessage(std::string message, int level)
{
    constexpr int errorLevel = 2;
    if (level >= errorLevel) {
        orvaWarning("DICOM").escaped(QString::fromStdString(message));
    }
}

void printToStandardError(const QString& line)
{
    std::fprintf(stderr, "%s\n", qPrintable(line));
}

} // namespace

// --- start-up --------------------------------------------------------------------------------------------------------

ORVAMain* ORVAMain::create(int& argc, char** argv, bool& goOn)
{
    goOn = true;
    if (_self) {
        orvaError(mainClass) << "Creating ORVAMain is allowed only once!";
        return _self;
    }
    // Taken before the toolkit removes its own options.
    const QStringList arguments = argumentList(argc, argv);
    DisplayProbe probe;
    const QByteArray chosenPlatform = qgetenv(platformVariable);
    const bool hasResolution = qEnvironmentVariableIsSet(resolutionVariable);
    const bool hasDisplay = qApp || probe.findsDisplay(ORVACommandLine(arguments).needsDisplay());
    std::unique_ptr<QApplication> application;
    if (!qApp) {
        if (!hasDisplay) {
            qputenv(platformVariable, "offscreen");
        }
        requestOpenGL();
        QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
        QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
        QCoreApplication::setApplicationName(QStringLiteral("Orvane"));
        application = createApplication(argc, argv);
        if (hasDisplay && chosenPlatform.isEmpty()) {
            // Programs that this one starts choose for themselves.
            qunsetenv(platformVariable);
        }
        if (!hasResolution) {
            qunsetenv(resolutionVariable);
        }
    }
    // The toolkit switches to the user's locale, in which numbers in files would lose their decimal point.
    std::setlocale(LC_NUMERIC, "C");
    QApplication::setQuitOnLastWindowClosed(false);
    _self = new ORVAMain(std::move(application), arguments, hasDisplay);
    if (!_self->_commandLine.hasStyle) {
        QApplication::setStyle(QStringLiteral("Windows"));
    }
    if (_self->_commandLine.run == ORVACommandLine::Run::Application) {
        // A desktop that starts its programs again would start the editor in place of the application. It may start
        // them in another folder, where relative paths lead nowhere.
        const QString folder = QDir::currentPath();
        connect(qApp, &QGuiApplication::saveStateRequest, _self, [folder, arguments](QSessionManager& manager) {
            const QString program = QCoreApplication::applicationFilePath();
            manager.setRestartCommand(
                QStringList{QStringLiteral("env"), QStringLiteral("-C"), folder, program} + arguments);
        });
    }
    goOn = _self->claimInstance();
    return _self;
}

ORVAMain::ORVAMain(std::unique_ptr<QApplication> application, const QStringList& arguments, bool hasDisplay)
    : _application(std::move(application)), _arguments(arguments), _commandLine(arguments), _hasDisplay(hasDisplay)
{
}

ORVAMain::~ORVAMain() = default;

bool ORVAMain::claimInstance()
{
    _instance = std::make_unique<ORVASingleInstance>(
        _commandLine.singleInstance ? QStringLiteral("Orvane_SingleApplication")
                                    : QStringLiteral("Orvane_MultiApplication"));
    if (!_commandLine.singleInstance || !_instance->isRunning()) {
        return true;
    }
    bool isDelivered = _instance->sendMessage(activateMessage, messageTimeout);
    for (const QString& file : qAsConst(_commandLine.networks)) {
        isDelivered = isDelivered && _instance->sendMessage(openMessage + file.toUtf8(), messageTimeout);
    }
    if (!isDelivered) {
        printToStandardError(QStringLiteral("Orvane is running already, but does not answer."));
        _exitCode = 1;
    }
    return false;
}

bool ORVAMain::checkCommandLine()
{
    if (_commandLine.help) {
        std::fputs(qPrintable(_commandLine.usage()), stdout);
        return false;
    }
    if (!_commandLine.errors.isEmpty()) {
        printToStandardError(_commandLine.errors.join(QLatin1Char('\n')) + QLatin1Char('\n') + _commandLine.usage());
        _exitCode = 1;
        return false;
    }
    if (!_hasDisplay && _commandLine.needsDisplay()) {
        printToStandardError(QStringLiteral(
            "Orvane needs a display to show its windows; -runappbatch NAME runs an application without one."));
        _exitCode = 1;
        return false;
    }
    if (_commandLine.isStandalone && _commandLine.runName.isEmpty()) {
        orvaFatalMessage(QStringLiteral("No application given in command line"));
    }
    return true;
}

bool ORVAMain::commonStartup(bool showSplash, bool standalone)
{
    _commandLine = ORVACommandLine(_arguments, standalone);
    if (!checkCommandLine()) {
        return false;
    }
    orvaInitGlobalDebug();
    if (standalone) {
        orvaSetStandaloneApplication(_commandLine.runName);
    }
    const QString kernelError = startKernel();
    InvInitToolkit();
    QCoreApplication::addLibraryPath(orvaExecutablePath() + QStringLiteral("/plugins"));
    orvaSetIgnoreUserPrefsFiles(_commandLine.ignorePreferences);
    orvaSetUserPrefsFile(_commandLine.preferencesFile);

    createSingletons();
    if (_commandLine.diagnosis) {
        showDiagnosisConsole();
    }
    if (_commandLine.needsDisplay()) {
        logSystemInformation();
    }
    for (const QString& message : qAsConst(_commandLine.logMessages)) {
        orvaInfo().escaped(message);
    }
    if (!_application) {
        orvaError(mainClass) << "qApp was already set, this will cause problems, fix it!";
    }
    if (!kernelError.isEmpty()) {
        orvaError(mainClass).escaped(kernelError);
    }
    setupPreferences();
    if (showSplash && _commandLine.showSplash && _commandLine.showIDE && !_commandLine.install) {
        showSplashScreen();
    }
    loadDefinitions();
    if (_commandLine.install) {
        // Those who use the installation may not be allowed to write into it.
        setupScripting();
        ORVAReference::update();
        return false;
    }
    QApplication::setWindowIcon(ORVAGlobalResources::pixmap(QStringLiteral("orvane.png")));
    setupScripting();
    _globalModules = std::make_unique<ORVAGlobalModules>();
    orvaPrefs->emitSettingsChanged();
    connect(_instance.get(), &ORVASingleInstance::messageReceived, this, &ORVAMain::receivedMessage);
    // The end may wait for a movie or a script's thread, and what another start opens here would be lost.
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        _instance.reset();
        emit ORVAScriptContextFactory::self() -> scriptsEnding();
    });
    connect(ORVAApplicationManager::self(), &ORVAApplicationManager::failed, this, &ORVAMain::runFailed);
    return true;
}

void ORVAMain::createSingletons()
{
    ORVAUtils::init();
    ORVAFile::init();
    ORVADiagnosis::init();
    ORVADiagnosis::self()->enableConsoleOutput(
        _commandLine.console || !ORVAUtils::getEnv(QStringLiteral("ORVANE_CONSOLE")).isEmpty());
    ORVADiagnosis::self()->enableErrorOutput(!_commandLine.showIDE);
    Tagwood_Utils::setLoggingHandler(showDicomMessage);
    ORVAFieldMonitor::init();
    ORVATreeValidator::init();
    ORVAGlobalEventFilter::init();
    ORVAApplicationManager::init();
    ORVAPrefs::init();
    ORVAFieldFactory::init();
    ORVAModuleVisualImpl::init();
    ORVAModuleDatabase::init();
    ORVAGlobalResources::init();
    ORVADicomHierarchyManager::init();
    ORVASharedGLWidget::init();
    ORVAPanelManager::init();
    ORVAScriptContext::init();
    ORVAControlsServiceImpl::init();
    ORVACoreServices::installIDEService(new ORVAIDEServiceImpl);
}

void ORVAMain::showDiagnosisConsole()
{
    _diagnosisConsole = std::make_unique<ORVADiagnosisConsole>(nullptr, true);
    _diagnosisConsole->setWindowTitle(QStringLiteral("Orvane Diagnosis Console"));
    _diagnosisConsole->resize(400, 400);
    _diagnosisConsole->show();
}

void ORVAMain::setupPreferences()
{
    orvaPrefs->initializeQSettings();
    orvaPrefs->readPrefs();
    orvaPrefs->readRegistry();
    orvaPrefs->setupFromPrefs();
    ORVAPanelManager::self()->setupFromPrefs();
}

void ORVAMain::showSplashScreen()
{
    _splashScreen =
        std::make_unique<ORVASplashScreen>(nullptr, ORVAGlobalResources::pixmap(QStringLiteral("splash.png")));
    QString version;
    QString info;
    orvaPrefs->getSplashStrings(version, info);
    _splashScreen->setVersionString(version);
    _splashScreen->setInfoString(info);
    connect(
        orvaPrefs, &ORVAPrefs::splashMessageChanged, _splashScreen.get(),
        QOverload<const QString&, float>::of(&ORVASplashScreen::showMessage));
    orvaSetSplashScreen(_splashScreen.get());
    _splashScreen->show();
}

void ORVAMain::loadDefinitions()
{
    // The modules that came with the program don't change between two starts, so their cache is trusted.
    const QString ownModules = ORVAUtils::cleanupPath(orvaExecutablePath() + QStringLiteral("/../OrvaModules"));
    const QString modulePath = ORVAUtils::cleanupPath(orvaPrefs->variable(QStringLiteral("ModulePath")));
    const bool isInstalled = modulePath.compare(ownModules, Qt::CaseInsensitive) == 0;
    const bool scan = _commandLine.scan == ORVACommandLine::Scan::AsNeeded
                          ? !isInstalled
                          : _commandLine.scan == ORVACommandLine::Scan::Always;
    orvaPrefs->setScanFiles(scan || _commandLine.install);
    if (isInstalled && !_commandLine.isStandalone) {
        orvaPrefs->setVariable(QStringLiteral("ORVANE_SDK"), ORVAPrefs::VALUE_TRUE);
    }
    orvaPrefs->reloadGlobalTree();
}

void ORVAMain::setupScripting()
{
    ORVANetworkPrefs::init();
    ORVAScriptContextFactory* const factory = ORVAScriptContextFactory::self();
    factory->addGlobalObject(new ORVAGlobalScriptAccess(this));
    ORVAScriptContextFactory::addScriptableMetaObject(&ORVAGlobalScriptAccess::staticMetaObject);
    factory->addScriptLanguagesFromGlobalTree();
    factory->addScriptExtensionsFromGlobalTree();
    ORVAQtCommandHandlerFactory::init();
    factory->addScriptLanguage(QStringLiteral("qt"), new ORVAScriptContextCreator<ORVAQtScriptContext>);
    ORVAWidgetControlFactory::init();
    ORVAControls::init();
    ORVAWidgetControlFactory::addWidgetControlCreator(
        QStringLiteral("ScriptConsole"), new ORVAWidgetControlCreator<ORVAScriptConsoleControl>);
    orvaInstallReferenceSources();
}

// --- running ---------------------------------------------------------------------------------------------------------

void ORVAMain::showMainWindow()
{
    if (!_mainWindow) {
        _mainWindow = std::make_unique<ORVAIDEMainWindow>();
        ORVATextEditor::init();
    }
    if (_mainWindow->isMinimized()) {
        _mainWindow->showNormal();
    }
    _mainWindow->show();
    _mainWindow->raise();
    _mainWindow->activateWindow();
}

void ORVAMain::runIDE()
{
    if (_commandLine.showIDE) {
        showMainWindow();
        if (_application && !hasOpenGL()) {
            // Else nobody would learn why the networks are missing.
            _mainWindow->showMessages(true);
        }
    }
}

int ORVAMain::mainLoop()
{
    connect(qApp, &QGuiApplication::lastWindowClosed, this, [this] { exitApplication(_exitCode); });
    ORVASecureTimer::singleShot(runLaterDelay, this, &ORVAMain::runLater);
    // A script may have asked for the end before there was a loop to leave.
    if (!_isExiting) {
        InvRunMainLoop();
    }
    return _exitCode;
}

void ORVAMain::runLater()
{
    // It would lie over the questions that may follow.
    _splashScreen.reset();
    if (_mainWindow) {
        openStartNetworks();
    }
    runFromCommandLine();
}

void ORVAMain::openStartNetworks()
{
    const bool isWelcomeHidden = orvaPrefs->variableIsTrue(QStringLiteral("hideWelcomeAtStartup"));
    if (_commandLine.showWelcome && !isWelcomeHidden && _commandLine.networks.isEmpty()) {
        _mainWindow->showWelcome();
    } else {
        _mainWindow->newNetwork();
    }
    const int recentCount = orvaPrefs->variableToInt(QStringLiteral("AutoLoadRecentFiles"));
    QStringList files;
    for (const QString& file : _mainWindow->recentFiles()) {
        if (files.size() < recentCount && QFileInfo::exists(file)) {
            files += file;
        }
    }
    files += _commandLine.networks;
    _mainWindow->offerLostDocuments();
    // Whoever wants to be asked next time isn't asked again for the same start.
    const QList<ORVAAutoSave::LostDocument> putOff = ORVAAutoSave::lostDocuments();
    for (const QString& file : qAsConst(files)) {
        _mainWindow->openNetworkFile(file);
    }
}

void ORVAMain::runFromCommandLine()
{
    using Run = ORVACommandLine::Run;
    if (_commandLine.run == Run::Nothing) {
        return;
    }

    ORVAApplicationManager* const manager = ORVAApplicationManager::self();
    const QString& name = _commandLine.runName;
    ORVAWindowControl* window = nullptr;
    bool isGood = false;
    if (_commandLine.run == Run::Application) {
        window = manager->runApplication(name, _commandLine.runArguments);
        isGood = window != nullptr;
    } else if (_commandLine.run == Run::ApplicationCommand) {
        isGood = manager->runApplicationCommand(name, _commandLine.runArguments);
    } else {
        isGood = manager->runConsoleCommand(name, _commandLine.runArguments);
    }

    if (window && !_mainWindow) {
        announceErrors(qobject_cast<QMainWindow*>(window->widget()));
    }
    if (window && _commandLine.fullScreen) {
        window->showFullscreen();
    } else if (window && _commandLine.maximized) {
        window->showMaximized();
    }
    if (_mainWindow) {
        return;
    }
    if (!isGood) {
        _exitCode = _exitCode ? _exitCode : 1;
    }
    if (!window && !_diagnosisConsole) {
        exitApplication(_exitCode);
    }
}

void ORVAMain::runFailed(const QString& reason)
{
    orvaError(mainClass).escaped(reason);
    if (_mainWindow) {
        _mainWindow->showMessages(true);
    } else if (_commandLine.run == ORVACommandLine::Run::Application) {
        showDiagnosisConsole();
    }
}

/// Whoever started the application by an icon sees no terminal.
void ORVAMain::announceErrors(QMainWindow* window)
{
    if (!window) {
        return;
    }
    const auto announce = [this, window] {
        if (!ORVADiagnosis::self()->hadError() || window->findChild<QStatusBar*>()) {
            return;
        }
        QToolButton* const button = ORVAStatusBar::makeErrorButton(window);
        window->statusBar()->addPermanentWidget(button);
        connect(button, &QToolButton::clicked, this, [this, window] {
            window->setStatusBar(nullptr);
            ORVADiagnosis::self()->clearErrorState();
            showDiagnosisConsole();
        });
    };
    connect(ORVADiagnosis::self(), &ORVADiagnosis::message, window, announce);
    announce();
}

void ORVAMain::receivedMessage(const QByteArray& message)
{
    if (!_mainWindow) {
        // An application has the process for itself.
        const QWidgetList windows = QApplication::topLevelWidgets();
        for (QWidget* window : windows) {
            if (message == activateMessage && window->isVisible()) {
                window->raise();
                window->activateWindow();
            }
        }
    } else if (message == activateMessage) {
        showMainWindow();
    } else if (message.startsWith(openMessage)) {
        _mainWindow->openNetworkFile(QString::fromUtf8(message.mid(openMessage.size())));
    }
}

// --- the end ---------------------------------------------------------------------------------------------------------

void ORVAMain::exitApplication(int exitCode)
{
    if (ORVATextEditor::self() && !_isExiting) {
        ORVATextEditor::self()->saveOrDiscardAll();
    }
    _exitCode = exitCode;
    _isExiting = true;
    QCoreApplication::exit(exitCode);
}

void ORVAMain::restartAfterExit(const QStringList& networks)
{
    QStringList arguments = networks;
    if (!_commandLine.preferencesFile.isEmpty()) {
        arguments += {QStringLiteral("-prefs"), _commandLine.preferencesFile};
    }
    if (_commandLine.ignorePreferences) {
        arguments += QStringLiteral("-ignoreprefs");
    }
    if (_commandLine.console) {
        arguments += QStringLiteral("-console");
    }
    if (_commandLine.singleInstance) {
        arguments += QStringLiteral("-singleinstance");
    }
    _restartArguments = arguments;
}

void ORVAMain::commonCleanup()
{
    if (!_self) {
        return;
    }
    // The application object outlives everything else.
    const std::unique_ptr<QApplication> application = std::move(_self->_application);
    const std::optional<QStringList> restartArguments = _self->_restartArguments;
    // Modules go first: their last scripts still find everything in place.
    ORVATextEditor::cleanup();
    _self->_mainWindow.reset();
    ORVAApplicationManager::cleanup();
    _self->_globalModules.reset();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    delete std::exchange(_self, nullptr);
    // Viewers that recorded may have closed only now.
    while (qApp->findChild<ORVAMovieCreationHandler*>()) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    ORVAGlobalEventFilter::cleanup();
    ORVAPanelManager::cleanup();
    ORVAWidgetControlFactory::cleanup();
    ORVAScriptContext::cleanup();
    ORVAQtCommandHandlerFactory::cleanup();
    ORVADicomHierarchyManager::cleanup();
    ORVATreeValidator::cleanup();
    ORVAFile::cleanup();
    ORVAGlobalResources::cleanup();
    ORVANetworkPrefs::cleanup();
    ORVASharedGLWidget::cleanup();
    ORVASharedTextures::cleanup();
    ORVAFieldMonitor::cleanup();
    ORVAUtils::cleanup();
    Tagwood_Utils::setLoggingHandler(nullptr);
    ORVAUncaughtExceptionsList::self().printUncaughtExceptions();
    ORVADiagnosis::cleanup();
    ORVAModuleDatabase::cleanup();
    ORVAPrefs::cleanup();
    ORVATree::cleanup();
    delete orvaGlobalParent();
    orvaCleanupGlobalDebug();
    KXDestroy();
    if (restartArguments) {
        QProcess::startDetached(QCoreApplication::applicationFilePath(), *restartArguments);
    }
}

#include "moc_ORVAMain.cpp"
