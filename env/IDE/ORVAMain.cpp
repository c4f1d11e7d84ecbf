#include "ORVAMain.h"

#include "kxCAPI.h"
#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVAControls.h"
#include "ORVAControlsServiceImpl.h"
#include "ORVACoreServices.h"
#include "ORVADiagnosis.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldList.h"
#include "ORVAFieldMonitor.h"
#include "ORVAFile.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAGlobalModules.h"
#include "ORVAGlobalResources.h"
#include "ORVAGlobalScript.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAIDEServiceImpl.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"
#include "ORVAQApplication.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAQtScriptContext.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"
#include "ORVASecureTimer.h"
#include "ORVASharedGLWidget.h"
#include "ORVASharedTextures.h"
#include "ORVASplashScreen.h"
#include "ORVATreeValidator.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWindowControl.h"
#include "sceneBridgeGUI.h"

#include <clocale>
#include <cstdio>
#include <QDir>
#include <QSurfaceFormat>
#include <QTextDocumentFragment>

ORVAMain* ORVAMain::_self = nullptr;

namespace {

const char* const mainClass = "ORVAMain";
const QByteArray activateMessage = QByteArrayLiteral("activateMainWidgetMessage");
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

QStringList argumentList(int argc, char** argv)
{
    QStringList result;
    for (int i = 1; i < argc; ++i) {
        result += QString::fromLocal8Bit(argv[i]);
    }
    return result;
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
    const ORVACommandLine commandLine(argumentList(argc, argv));
    requestOpenGL();
    QCoreApplication::setApplicationName(QStringLiteral("Orvane"));
    auto application = std::make_unique<ORVAQApplication>(argc, argv);
    // The toolkit switches to the user's locale, in which numbers in files would lose their decimal point.
    std::setlocale(LC_NUMERIC, "C");
    auto instance = std::make_unique<ORVASingleInstance>(
        commandLine.singleInstance ? QStringLiteral("Orvane_SingleApplication")
                                   : QStringLiteral("Orvane_MultiApplication"));
    if (commandLine.singleInstance && instance->isRunning()) {
        instance->sendMessage(activateMessage, messageTimeout);
        goOn = false;
    }
    if (!commandLine.hasStyle) {
        QApplication::setStyle(QStringLiteral("Windows"));
    }
    QApplication::setQuitOnLastWindowClosed(false);
    _self = new ORVAMain(std::move(application), std::move(instance), commandLine);
    return _self;
}

ORVAMain::ORVAMain(
    std::unique_ptr<ORVAQApplication> application, std::unique_ptr<ORVASingleInstance> instance,
    const ORVACommandLine& commandLine) :
    _application(std::move(application)), _instance(std::move(instance)), _commandLine(commandLine)
{
}

ORVAMain::~ORVAMain() = default;

bool ORVAMain::commonStartup()
{
    if (_commandLine.help || !_commandLine.errors.isEmpty()) {
        for (const QString& error : qAsConst(_commandLine.errors)) {
            std::fprintf(stderr, "%s\n", qPrintable(error));
        }
        std::fputs(qPrintable(ORVACommandLine::usage()), _commandLine.help ? stdout : stderr);
        _exitCode = _commandLine.help ? 0 : 1;
        return false;
    }
    if (!_commandLine.isIDE() && _commandLine.runName.isEmpty()) {
        orvaFatalMessage(QStringLiteral("No application given in command line"));
    }
    orvaInitGlobalDebug();
    if (!_commandLine.isIDE()) {
        orvaSetStandaloneApplication(_commandLine.runName);
    }
    QStringList startErrors;
    if (!KXInit(1, 8, 23)) {
        int parts[5] = {};
        const char* version = "";
        KXGetVersion(&parts[0], &parts[1], &parts[2], &parts[3], &parts[4], &version);
        startErrors += QStringLiteral("The kernel's version %1 does not fit").arg(QString::fromLatin1(version));
    }
    KXSendMessagesToCout(0);
    InvInitToolkit();
    QCoreApplication::addLibraryPath(orvaExecutablePath() + QStringLiteral("/plugins"));
    orvaSetIgnoreUserPrefsFiles(_commandLine.ignorePreferences);
    orvaSetUserPrefsFile(_commandLine.preferencesFile);

    createSingletons();
    for (const QString& error : qAsConst(startErrors)) {
        orvaError(mainClass) << error;
    }
    for (const QString& message : qAsConst(_commandLine.logMessages)) {
        orvaInfo().escaped(message);
    }
    setupPreferences();
    loadDefinitions();
    if (_commandLine.install) {
        return false;
    }
    setupScripting();
    _globalModules = std::make_unique<ORVAGlobalModules>();
    connect(
        ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message, _globalModules.get(),
        &ORVAGlobalModules::showStatus);
    orvaPrefs->emitSettingsChanged();
    connect(_instance.get(), &ORVASingleInstance::messageReceived, this, &ORVAMain::receivedMessage);
    return true;
}

void ORVAMain::createSingletons()
{
    ORVAUtils::init();
    ORVAFile::init();
    ORVADiagnosis::init();
    ORVADiagnosis::self()->enableConsoleOutput(
        _commandLine.console || !ORVAUtils::getEnv(QStringLiteral("ORVANE_CONSOLE")).isEmpty());
    ORVAFieldMonitor::init();
    ORVATreeValidator::init();
    ORVAGlobalEventFilter::init();
    ORVAPrefs::init();
    ORVAFieldFactory::init();
    ORVAModuleVisualImpl::init();
    ORVAModuleDatabase::init();
    ORVAGlobalResources::init();
    ORVASharedGLWidget::init();
    ORVAPanelManager::init();
    ORVAScriptContext::init();
    ORVAControlsServiceImpl::init();
    ORVACoreServices::installIDEService(new ORVAIDEServiceImpl);
}

void ORVAMain::setupPreferences()
{
    orvaPrefs->initializeQSettings();
    orvaPrefs->readPrefs();
    orvaPrefs->readRegistry();
    orvaPrefs->setupFromPrefs();
    ORVAPanelManager::self()->setupFromPrefs();
}

void ORVAMain::loadDefinitions()
{
    if (_commandLine.isIDE() && _commandLine.showSplash && _commandLine.showIDE && !_commandLine.install) {
        const QPixmap picture = ORVAGlobalResources::pixmap(QStringLiteral("splash.png"));
        if (!picture.isNull()) {
            _splashScreen = new ORVASplashScreen(nullptr, picture);
            QString version;
            QString info;
            orvaPrefs->getSplashStrings(version, info);
            _splashScreen->setVersionString(version);
            _splashScreen->setInfoString(info);
            connect(
                orvaPrefs, &ORVAPrefs::splashMessageChanged, _splashScreen.data(),
                QOverload<const QString&, float>::of(&ORVASplashScreen::showMessage));
            orvaSetSplashScreen(_splashScreen);
            _splashScreen->show();
        }
    }

    // The modules that came with the program don't change between two starts, so their cache is trusted.
    const QString ownModules = ORVAUtils::cleanupPath(orvaExecutablePath() + QStringLiteral("/../OrvaModules"));
    const QString modulePath = ORVAUtils::cleanupPath(orvaPrefs->variable(QStringLiteral("ModulePath")));
    const bool isInstalled = modulePath.compare(ownModules, Qt::CaseInsensitive) == 0;
    const bool scan = _commandLine.scan == ORVACommandLine::Scan::AsNeeded
        ? !isInstalled
        : _commandLine.scan == ORVACommandLine::Scan::Always;
    orvaPrefs->setScanFiles(scan || _commandLine.install);
    if (isInstalled && _commandLine.isIDE()) {
        orvaPrefs->setVariable(QStringLiteral("ORVANE_SDK"), ORVAPrefs::VALUE_TRUE);
    }
    orvaPrefs->reloadGlobalTree();
}

void ORVAMain::setupScripting()
{
    ORVANetworkPrefs::init();
    ORVAScriptContextFactory* const factory = ORVAScriptContextFactory::self();
    factory->addGlobalObject(new ORVAGlobalScript(this));
    ORVAScriptContextFactory::addScriptableMetaObject(&ORVAGlobalScript::staticMetaObject);
    factory->addScriptLanguagesFromGlobalTree();
    factory->addScriptExtensionsFromGlobalTree();
    ORVAQtCommandHandlerFactory::init();
    factory->addScriptLanguage(QStringLiteral("qt"), new ORVAScriptContextCreator<ORVAQtScriptContext>);
    ORVAWidgetControlFactory::init();
    ORVAControls::init();
}

// --- running ---------------------------------------------------------------------------------------------------------

void ORVAMain::showMainWindow()
{
    if (!_mainWindow) {
        _mainWindow = new ORVAIDEMainWindow;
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
    if (_commandLine.isIDE() && _commandLine.showIDE) {
        showMainWindow();
    }
}

int ORVAMain::mainLoop()
{
    connect(_application.get(), &QGuiApplication::lastWindowClosed, this, &ORVAMain::lastWindowClosed);
    ORVASecureTimer::singleShot(runLaterDelay, this, SLOT(runLater()));
    InvRunMainLoop();
    return _exitCode;
}

void ORVAMain::openStartNetworks()
{
    _mainWindow->offerLostDocuments();
    const int recentCount = orvaPrefs->variableToInt(QStringLiteral("AutoLoadRecentFiles"), 0);
    const QStringList files = _mainWindow->recentFiles().mid(0, qMax(0, recentCount)) + _commandLine.networks;
    for (const QString& file : files) {
        _mainWindow->openNetworkFile(file);
    }
    const bool isWelcomeHidden = orvaPrefs->variableIsTrue(QStringLiteral("hideWelcomeAtStartup"));
    if (_mainWindow->networkWindows().isEmpty()) {
        if (_commandLine.showWelcome && !isWelcomeHidden) {
            _mainWindow->showWelcome();
        } else {
            _mainWindow->newNetwork();
        }
    }
    if (_commandLine.diagnosis) {
        _mainWindow->showMessages(true);
    }
}

void ORVAMain::runLater()
{
    if (_mainWindow) {
        openStartNetworks();
    }
    _startupFinished = true;
    switch (_commandLine.run) {
    case ORVACommandLine::Run::Application:
    case ORVACommandLine::Run::ApplicationCommand:
        runApplication();
        break;
    case ORVACommandLine::Run::Macro:
        runMacro();
        break;
    case ORVACommandLine::Run::Nothing:
        break;
    }
    delete _splashScreen;
}

bool ORVAMain::failRun(const QString& reason)
{
    const QStringList messages = ORVADiagnosis::self()->messages();
    for (const QString& message : messages) {
        if (message.contains(QLatin1String("Error"))) {
            std::fprintf(stderr, "%s\n", qPrintable(QTextDocumentFragment::fromHtml(message).toPlainText().trimmed()));
        }
    }
    std::fprintf(stderr, "%s\n", qPrintable(reason));
    if (_mainWindow) {
        _mainWindow->showStatus(reason);
        _mainWindow->showMessages(true);
    } else {
        exitApplication(1);
    }
    return false;
}

ORVAMacroModule* ORVAMain::createMacro(const QString& name)
{
    if (!_runNetwork) {
        _runNetwork = std::make_unique<ORVANetwork>();
    }
    ORVADiagnosis::self()->clearErrorState();
    ORVAModule* const module = _runNetwork->createModule(name);
    auto* const macro = qobject_cast<ORVAMacroModule*>(module);
    if (!macro) {
        failRun(
            module ? QStringLiteral("%1 is no macro module").arg(name)
                   : QStringLiteral("There is no application or macro named %1").arg(name));
    } else if (ORVADiagnosis::self()->hadError()) {
        failRun(QStringLiteral("%1 was not loaded without errors").arg(name));
        return nullptr;
    }
    return macro;
}

bool ORVAMain::checkCommand(const ORVAMacroModule* macro, const char* tag)
{
    const ORVATree* const commands = macro->odlTree() ? macro->odlTree()->findLocal(QStringLiteral("Commands")) : nullptr;
    return (commands && commands->findLocal(QString::fromLatin1(tag)))
        || failRun(QStringLiteral("%1 has no %2").arg(macro->type(), QString::fromLatin1(tag)));
}

bool ORVAMain::startApplication(const QString& name, const QStringList& arguments, bool withWindow)
{
    const QPointer<ORVAMacroModule> application = createMacro(name);
    if (!application || (!withWindow && !checkCommand(application, "runApplicationCommand"))) {
        return false;
    }
    application->setRunningApplication(true);
    application->runApplicationCommand(arguments, QDir::currentPath());
    if (ORVADiagnosis::self()->hadError()) {
        return failRun(QStringLiteral("The command of %1 failed").arg(name));
    }
    if (!withWindow) {
        return true;
    }
    ORVAWindowControl* const window = application ? application->showWindow() : nullptr;
    if (!window) {
        return failRun(QStringLiteral("%1 has no window").arg(name));
    }
    if (_commandLine.fullScreen) {
        window->showFullscreen();
    } else if (_commandLine.maximized) {
        window->showMaximized();
    }
    return true;
}

void ORVAMain::runApplication()
{
    const bool withWindow = _commandLine.run == ORVACommandLine::Run::Application;
    const bool isGood = startApplication(_commandLine.runName, _commandLine.runArguments, withWindow);
    if (isGood && !withWindow && !_commandLine.diagnosis) {
        exitApplication(_exitCode);
    }
}

void ORVAMain::runMacro()
{
    const QPointer<ORVAMacroModule> macro = createMacro(_commandLine.runName);
    if (!macro || !checkCommand(macro, "consoleCommand")) {
        return;
    }
    macro->runBatchCommand(_commandLine.runArguments, QDir::currentPath());
    if (ORVADiagnosis::self()->hadError()) {
        failRun(QStringLiteral("The command of %1 failed").arg(_commandLine.runName));
    } else if (!_mainWindow) {
        exitApplication(_exitCode);
    }
}

void ORVAMain::receivedMessage(const QByteArray& message)
{
    if (message == activateMessage) {
        showMainWindow();
    }
}

// --- the end ---------------------------------------------------------------------------------------------------------

void ORVAMain::lastWindowClosed()
{
    if (_startupFinished) {
        exitApplication(_exitCode);
    }
}

void ORVAMain::exitApplication(int exitCode)
{
    _exitCode = exitCode;
    QCoreApplication::exit(exitCode);
}

void ORVAMain::commonCleanup()
{
    if (!_self) {
        return;
    }
    // The application object outlives everything else.
    const std::unique_ptr<ORVAQApplication> application = std::move(_self->_application);
    delete _self->_mainWindow;
    _self->_runNetwork.reset();
    _self->_globalModules.reset();
    delete _self;
    _self = nullptr;

    ORVAGlobalEventFilter::cleanup();
    ORVAPanelManager::cleanup();
    ORVAWidgetControlFactory::cleanup();
    ORVAScriptContext::cleanup();
    ORVAQtCommandHandlerFactory::cleanup();
    ORVATreeValidator::cleanup();
    ORVAFile::cleanup();
    ORVAGlobalResources::cleanup();
    ORVANetworkPrefs::cleanup();
    ORVASharedGLWidget::cleanup();
    ORVASharedTextures::cleanup();
    ORVAFieldMonitor::cleanup();
    ORVAUtils::cleanup();
    ORVADiagnosis::cleanup();
    ORVAModuleDatabase::cleanup();
    ORVAPrefs::cleanup();
    ORVATree::cleanup();
    delete orvaGlobalParent();
    orvaCleanupGlobalDebug();
    KXDestroy();
}

#include "moc_ORVAMain.cpp"
