#include "ORVAIDEMainWindow.h"

#include "kxCAPI.h"
#include "ORVAAutoSave.h"
#include "ORVADiagnosisDock.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAGlobalResources.h"
#include "ORVAGLNetworkView.h"
#include "ORVAMacroModule.h"
#include "ORVAMain.h"
#include "ORVAMenuCreator.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVANetworkView.h"
#include "ORVANetworkWindow.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"
#include "ORVAQuickSearch.h"
#include "ORVATabbedWorkspace.h"
#include "ORVAUndoManager.h"
#include "ORVAUtils.h"
#include "ORVAWelcomePage.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QSettings>
#include <QStatusBar>
#include <QToolBar>

namespace {

constexpr int maximumRecentFiles = 15;
constexpr int shortMessage = 2000; // ms
const QString recentSetting = QStringLiteral("RecentNetworks");
const QString geometrySetting = QStringLiteral("MainWindow/geometry");
const QString stateSetting = QStringLiteral("MainWindow/state");

} // namespace

ORVAIDEMainWindow::ORVAIDEMainWindow() :
    _workspace(new ORVATabbedWorkspace(nullptr, this)), _quickSearch(new ORVAQuickSearch(this)),
    _messages(new ORVADiagnosisDock(this)), _cacheStatus(new QLabel(this))
{
    setWindowTitle(QStringLiteral("Orvane"));
    setWindowIcon(ORVAGlobalResources::pixmap(QStringLiteral("orvane.png")));
    setAcceptDrops(true);
    setCentralWidget(_workspace);
    _workspace->setTabBarVisible(true);
    addDockWidget(Qt::BottomDockWidgetArea, _messages);
    _messages->hide();
    statusBar()->addPermanentWidget(_cacheStatus);
    createMenus();

    connect(_workspace, &ORVATabbedWorkspace::windowActivated, this, &ORVAIDEMainWindow::windowActivated);
    connect(_quickSearch, &ORVAQuickSearch::moduleChosen, this, &ORVAIDEMainWindow::addModule);
    connect(orvaPrefs, &ORVAPrefs::requestLoadNetworkDocument, this, &ORVAIDEMainWindow::openNetworkFile);
    connect(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message, this, [this](const QString& text) {
        showStatus(text, shortMessage);
    });

    resize(1280, 860);
    const QSettings settings;
    restoreGeometry(settings.value(geometrySetting).toByteArray());
    restoreState(settings.value(stateSetting).toByteArray());
    updateActions();
}

ORVAIDEMainWindow::~ORVAIDEMainWindow() = default;

// --- menus -----------------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::createMenus()
{
    _receivers.insert(QStringLiteral("mainWindow"), this);
    ORVATree* const definitions = orvaPrefs->globalTree();
    const auto entry = [definitions](const char* name) {
        return definitions ? definitions->findLocal(QString::fromLatin1(name)) : nullptr;
    };
    if (ORVATree* actions = entry("OrvaneActions")) {
        ORVAMenuCreator::createActions(actions, this, &_receivers, &_actions);
        addActions(_actions.values());
    }
    if (ORVATree* bar = entry("OrvaneMenuBar")) {
        ORVAMenuCreator::createMenuBar(menuBar(), bar, this, this, &_receivers, &_actions, &_namedItems);
    }
    if (ORVATree* bars = entry("OrvaneToolBars")) {
        for (ORVATree* definition : bars->children()) {
            QToolBar* const bar = addToolBar(definition->getValue());
            bar->setObjectName(definition->getValue());
            bar->setMovable(false);
            bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            for (ORVATree* item : definition->children()) {
                if (item->getName() == QLatin1String("Separator")) {
                    bar->addSeparator();
                } else if (QAction* found = _actions.value(item->getValue())) {
                    bar->addAction(found);
                }
            }
            bar->addSeparator();
            bar->addWidget(_quickSearch);
        }
    }
    const auto fillOnDemand = [this](const char* name, void (ORVAIDEMainWindow::*fill)()) {
        QAction* const item = _namedItems.value(QString::fromLatin1(name));
        if (item && item->menu()) {
            connect(item->menu(), &QMenu::aboutToShow, this, fill);
        }
    };
    fillOnDemand("modules", &ORVAIDEMainWindow::fillModulesMenu);
    fillOnDemand("recentNetworks", &ORVAIDEMainWindow::fillRecentMenu);
}

void ORVAIDEMainWindow::addGenres(QMenu* menu, ORVATree* genres)
{
    for (ORVATree* child : genres->children()) {
        if (child->isModule()) {
            const QString name = child->getValue();
            menu->addAction(name, this, [this, name] { addModule(name); });
        } else if (child->count() > 0) {
            const ORVATree* const title = child->findLocalNoCase(QStringLiteral("title"));
            auto* const subMenu = new QMenu(title ? title->getValue() : child->getValue(), menu);
            addGenres(subMenu, child);
            if (subMenu->isEmpty()) {
                delete subMenu;
            } else {
                menu->addMenu(subMenu);
            }
        }
    }
}

void ORVAIDEMainWindow::fillModulesMenu()
{
    QMenu* const menu = _namedItems.value(QStringLiteral("modules"))->menu();
    menu->clear();
    if (ORVATree* genres = orvaPrefs->getGenreScopes()) {
        addGenres(menu, genres);
    }
}

void ORVAIDEMainWindow::fillRecentMenu()
{
    QMenu* const menu = _namedItems.value(QStringLiteral("recentNetworks"))->menu();
    menu->clear();
    const QStringList files = recentFiles();
    for (const QString& file : files) {
        menu->addAction(QFileInfo(file).fileName(), this, [this, file] { openNetworkFile(file); })->setToolTip(file);
    }
    menu->setToolTipsVisible(true);
    if (files.isEmpty()) {
        menu->addAction(tr("None yet"))->setEnabled(false);
    }
}

void ORVAIDEMainWindow::updateActions()
{
    ORVANetwork* const network = activeNetwork();
    const ORVAUndoManager* const undo = network ? network->undoManager() : nullptr;
    const bool hasSelection = network && network->hasSelection();
    const auto enable = [this](const char* name, bool on) {
        if (QAction* found = _actions.value(QString::fromLatin1(name))) {
            found->setEnabled(on);
        }
    };
    for (const char* name : {"saveNetwork", "saveNetworkAs", "closeNetwork", "paste", "selectAll", "invertSelection",
                             "zoomIn", "zoomOut", "zoomNormal", "showAll", "runNetworkScript"}) {
        enable(name, network != nullptr);
    }
    for (const char* name : {"cut", "copy", "duplicate", "removeSelection", "showSelection", "showModuleHelp"}) {
        enable(name, hasSelection);
    }
    enable("undo", undo && undo->canUndo());
    enable("redo", undo && undo->canRedo());
}

// --- windows ---------------------------------------------------------------------------------------------------------

ORVANetworkWindow* ORVAIDEMainWindow::activeNetworkWindow() const
{
    return qobject_cast<ORVANetworkWindow*>(_workspace->activeWindow());
}

QList<ORVANetworkWindow*> ORVAIDEMainWindow::networkWindows() const
{
    QList<ORVANetworkWindow*> result;
    const auto windows = _workspace->windowList();
    for (QWidget* window : windows) {
        if (auto* network = qobject_cast<ORVANetworkWindow*>(window)) {
            result += network;
        }
    }
    return result;
}

ORVANetworkWindow* ORVAIDEMainWindow::windowOfNetwork(const ORVANetwork* network) const
{
    const auto windows = networkWindows();
    for (ORVANetworkWindow* window : windows) {
        if (window->network() == network) {
            return window;
        }
    }
    return nullptr;
}

ORVAGLNetworkView* ORVAIDEMainWindow::activeView() const
{
    const ORVANetworkWindow* const window = activeNetworkWindow();
    return window ? window->view()->glView() : nullptr;
}

ORVANetwork* ORVAIDEMainWindow::activeNetwork() const
{
    const ORVANetworkWindow* const window = activeNetworkWindow();
    return window ? window->network() : nullptr;
}

void ORVAIDEMainWindow::addWindow(ORVANetworkWindow* window)
{
    const QPointer<QWidget> frame = _workspace->addWindow(window, Qt::FramelessWindowHint);
    connect(window, &ORVANetworkWindow::titleChanged, this, [this, window] {
        _workspace->windowTitleChanged(window, window->windowTitle(), window->network()->filename());
        updateActions();
    });
    connect(window->network(), &ORVANetwork::selectionChanged, this, &ORVAIDEMainWindow::updateActions);
    if (ORVAUndoManager* undo = window->network()->undoManager()) {
        connect(undo, &ORVAUndoManager::undoRedoChanged, this, &ORVAIDEMainWindow::updateActions);
    }
    frame->showMaximized();
    window->setFocus();
}

void ORVAIDEMainWindow::showNetworkWindow(ORVANetworkWindow* window)
{
    _workspace->setActiveWindow(window);
    window->parentWidget()->showMaximized();
    window->setFocus();
}

void ORVAIDEMainWindow::openInnerNetwork(ORVAMacroModule* macro)
{
    if (ORVANetworkWindow* window = windowOfNetwork(macro->network())) {
        showNetworkWindow(window);
        showStatus(tr("Already opened."), shortMessage);
        return;
    }
    auto* const window = new ORVANetworkWindow(macro, nullptr);
    addWindow(window);
    window->view()->showAll();
}

void ORVAIDEMainWindow::windowActivated(QWidget*)
{
    const ORVANetworkWindow* const active = activeNetworkWindow();
    const auto windows = networkWindows();
    for (ORVANetworkWindow* window : windows) {
        window->network()->setVisibleToUserHint(window == active);
    }
    ORVAPanelManager::self()->showAllOpenPanelsForVisibleNetworks();
    updateActions();
}

// --- files -----------------------------------------------------------------------------------------------------------

QStringList ORVAIDEMainWindow::recentFiles() const
{
    QStringList files = QSettings().value(recentSetting).toStringList();
    files.erase(
        std::remove_if(files.begin(), files.end(), [](const QString& file) { return !QFileInfo::exists(file); }),
        files.end());
    return files;
}

void ORVAIDEMainWindow::addRecentFile(const QString& file)
{
    QStringList files = recentFiles();
    files.removeAll(file);
    files.prepend(file);
    QSettings().setValue(recentSetting, QStringList(files.mid(0, maximumRecentFiles)));
}

void ORVAIDEMainWindow::newNetwork()
{
    addWindow(new ORVANetworkWindow(nullptr));
}

void ORVAIDEMainWindow::openNetwork()
{
    const ORVANetwork* const network = activeNetwork();
    const QString directory = network && !network->filename().isEmpty()
        ? QFileInfo(network->filename()).absolutePath()
        : ORVANetworkWindow::projectsFolder();
    const QStringList files =
        QFileDialog::getOpenFileNames(this, tr("Open Networks"), directory, tr("Networks (*.orva)"));
    for (const QString& file : files) {
        openNetworkFile(file);
    }
}

bool ORVAIDEMainWindow::openNetworkFile(const QString& file)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    if (!QFileInfo::exists(path)) {
        (orvaError(metaObject()->className()) << "File does not exist: ").escaped(path);
        showStatus(tr("File does not exist: %1").arg(path));
        return false;
    }
    const auto windows = networkWindows();
    for (ORVANetworkWindow* window : windows) {
        if (!window->macro() && window->network()->filename() == path) {
            showNetworkWindow(window);
            showStatus(tr("Already loaded."), shortMessage);
            return true;
        }
    }

    bool recover = false;
    if (ORVAAutoSave::isNewer(path)) {
        const auto answer = QMessageBox::question(
            this, QStringLiteral("Orvane"),
            tr("There is a newer, auto-saved copy of %1, which the program could not save in order.\n"
               "Open that copy?")
                .arg(QFileInfo(path).fileName()));
        recover = answer == QMessageBox::Yes;
    }
    ORVANetworkWindow* window = activeNetworkWindow();
    const bool isNew = !window || !window->isUnused();
    if (isNew) {
        window = new ORVANetworkWindow(nullptr);
    }
    if (!(recover ? window->recover(ORVAAutoSave::copyOf(path), path) : window->load(path))) {
        if (isNew) {
            delete window;
        }
        QMessageBox::warning(
            this, QStringLiteral("Orvane"), tr("%1 could not be read. The messages say why.").arg(path));
        showMessages(true);
        return false;
    }
    if (isNew) {
        addWindow(window);
        window->view()->showAll();
    }
    window->network()->reshowClosedWindows();
    addRecentFile(path);
    updateActions();
    return true;
}

void ORVAIDEMainWindow::offerLostDocuments()
{
    const QStringList unnamed = ORVAAutoSave::lostDocuments();
    QStringList named;
    for (const QString& file : recentFiles()) {
        if (ORVAAutoSave::isNewer(file)) {
            named += file;
        }
    }
    if (unnamed.isEmpty() && named.isEmpty()) {
        return;
    }
    const auto answer = QMessageBox::question(
        this, QStringLiteral("Orvane"),
        tr("%n network(s) were not saved when the program ended. Restore them?", nullptr,
           unnamed.size() + named.size()));
    for (const QString& copy : unnamed) {
        if (answer != QMessageBox::Yes) {
            QFile::remove(copy);
            continue;
        }
        auto* const window = new ORVANetworkWindow(nullptr);
        if (window->recover(copy, QString())) {
            addWindow(window);
            window->view()->showAll();
        } else {
            delete window;
        }
    }
    for (const QString& file : qAsConst(named)) {
        if (answer != QMessageBox::Yes) {
            QFile::remove(ORVAAutoSave::copyOf(file));
            continue;
        }
        auto* const window = new ORVANetworkWindow(nullptr);
        if (window->recover(ORVAAutoSave::copyOf(file), file)) {
            addWindow(window);
            window->view()->showAll();
        } else {
            delete window;
        }
    }
}

void ORVAIDEMainWindow::saveNetwork()
{
    ORVANetworkWindow* const window = activeNetworkWindow();
    if (window && window->save()) {
        addRecentFile(window->network()->filename());
        showStatus(tr("Saved %1").arg(window->network()->filename()), shortMessage);
    }
}

void ORVAIDEMainWindow::saveNetworkAs()
{
    ORVANetworkWindow* const window = activeNetworkWindow();
    if (window && window->saveAs()) {
        addRecentFile(window->network()->filename());
    }
}

void ORVAIDEMainWindow::closeNetwork()
{
    _workspace->closeActiveWindow();
}

void ORVAIDEMainWindow::quit()
{
    close();
}

void ORVAIDEMainWindow::closeEvent(QCloseEvent* event)
{
    _workspace->closeAllWindows();
    if (!networkWindows().isEmpty()) {
        event->ignore();
        return;
    }
    QSettings settings;
    settings.setValue(geometrySetting, saveGeometry());
    settings.setValue(stateSetting, saveState());
    event->accept();
    ORVAMain::self()->exitApplication(0);
}

void ORVAIDEMainWindow::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls()) {
        event->acceptProposedAction();
    }
}

void ORVAIDEMainWindow::dropEvent(QDropEvent* event)
{
    const QStringList files = ORVAUtils::getLocalFilesFromUrls(event->mimeData()->urls());
    for (const QString& file : files) {
        if (file.endsWith(QLatin1String(".orva"), Qt::CaseInsensitive)) {
            openNetworkFile(file);
        }
    }
}

// --- editing ---------------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::undo()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->undo();
    }
}

void ORVAIDEMainWindow::redo()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->redo();
    }
}

void ORVAIDEMainWindow::cut()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->cutSelection();
    }
}

void ORVAIDEMainWindow::copy()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->copySelection();
    }
}

void ORVAIDEMainWindow::paste()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->pasteSelection();
    }
}

void ORVAIDEMainWindow::duplicate()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->cloneSelection();
    }
}

void ORVAIDEMainWindow::removeSelection()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->removeSelection();
    }
}

void ORVAIDEMainWindow::selectAll()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->selectAll();
    }
}

void ORVAIDEMainWindow::invertSelection()
{
    if (ORVANetwork* network = activeNetwork()) {
        network->invertSelection();
    }
}

void ORVAIDEMainWindow::addModule(const QString& name)
{
    if (!activeView()) {
        newNetwork();
    }
    if (activeView()->addModuleAtCenter(name)) {
        ORVAModuleDatabase::self()->addRecentModule(name);
    } else {
        showStatus(tr("%1 could not be created").arg(name));
        showMessages(true);
    }
    activeNetworkWindow()->setFocus();
}

void ORVAIDEMainWindow::runNetworkScript()
{
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->runNetworkScript();
    }
}

// --- the view --------------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::zoomIn()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->zoomIn();
    }
}

void ORVAIDEMainWindow::zoomOut()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->zoomOut();
    }
}

void ORVAIDEMainWindow::zoomNormal()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->zoom100Percent();
    }
}

void ORVAIDEMainWindow::showAll()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->showAllWithTimer();
    }
}

void ORVAIDEMainWindow::showSelection()
{
    if (ORVAGLNetworkView* view = activeView()) {
        view->showSelectionWithTimer();
    }
}

// --- the program -----------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::showMessages(bool visible)
{
    _messages->setVisible(visible);
    if (QAction* toggle = action(QStringLiteral("showMessages"))) {
        toggle->setChecked(visible);
    }
}

void ORVAIDEMainWindow::showWelcome()
{
    if (_welcome) {
        _workspace->setActiveWindow(_welcome);
        return;
    }
    _welcome = new ORVAWelcomePage(this);
    _workspace->addWindow(_welcome, Qt::FramelessWindowHint)->showMaximized();
}

void ORVAIDEMainWindow::showModuleHelp()
{
    const ORVANetwork* const network = activeNetwork();
    if (ORVAModule* module = network ? network->getSingleSelectedModule() : nullptr) {
        module->showHtmlHelp();
    }
}

void ORVAIDEMainWindow::showDocumentation()
{
    orvaPrefs->createAndShowHtmlForUserModules();
}

void ORVAIDEMainWindow::reloadDefinitions()
{
    orvaPrefs->reloadGlobalTree();
    showStatus(tr("Module definitions were read again"), shortMessage);
}

void ORVAIDEMainWindow::findModule()
{
    _quickSearch->setFocus(Qt::ShortcutFocusReason);
    _quickSearch->selectAll();
}

void ORVAIDEMainWindow::about()
{
    QMessageBox::about(
        this, QStringLiteral("Orvane"),
        tr("<h3>Orvane</h3>Medical image applications, built by drawing them.<p>Kernel: %1 MB of %2 MB cache in use")
            .arg(KXCacheGetCurrentSizeKB() / 1024)
            .arg(KXCacheGetMaxSizeKB() / 1024));
}

void ORVAIDEMainWindow::showStatus(const QString& text, int milliseconds)
{
    statusBar()->showMessage(text, milliseconds);
}

#include "moc_ORVAIDEMainWindow.cpp"
