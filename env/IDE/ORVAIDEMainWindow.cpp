#include "ORVAIDEMainWindow.h"

#include "ORVACoreServices.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAGLNetworkView.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAHelpWindow.h"
#include "ORVAMacroModule.h"
#include "ORVAMain.h"
#include "ORVAMenuCreator.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleTexts.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"
#include "ORVANetworkView.h"
#include "ORVANetworkWindow.h"
#include "ORVAPanelManager.h"
#include "ORVAPanelTools.h"
#include "ORVAPrefs.h"
#include "ORVAQuickSearch.h"
#include "ORVAReference.h"
#include "ORVAScreenshotGallery.h"
#include "ORVASecureTimer.h"
#include "ORVAStatusBar.h"
#include "ORVATabbedWorkspace.h"
#include "ORVATextEditor.h"
#include "ORVAUndoManager.h"
#include "ORVAUtils.h"
#include "ORVAWelcomePage.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QDockWidget>
#include <QFileDialog>
#include <QFileInfo>
#include <QLocale>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QScreen>
#include <QSettings>
#include <QToolBar>

namespace {

constexpr int maximumRecentFiles = 15;
constexpr int shortMessage = 2000; // ms
const QString recentSetting = QStringLiteral("RecentNetworks");
const QString recentModulesSetting = QStringLiteral("RecentModules");
const QString debugWidgetsSetting = QStringLiteral("DebugWidgets");
const QString geometrySetting = QStringLiteral("MainWindow/geometry");
const QString stateSetting = QStringLiteral("MainWindow/state");

const struct
{
    const char* action;
    bool isOnAtFirst;
    void (ORVANetworkPrefs::*set)(bool);
} viewSwitches[] = {
    {"showImagePreview", true, &ORVANetworkPrefs::setShowConnectorImagePreview},
    {"showConnectorDetails", false, &ORVANetworkPrefs::setShowConnectorDetailInfo},
    {"showDevelopmentState", false, &ORVANetworkPrefs::setModuleShowDevelopmentStateAlways},
};

QString viewSetting(const char* action)
{
    return QLatin1String("NetworkView/") + QLatin1String(action);
}

ORVATree* globalEntry(const char* name)
{
    return orvaPrefs->globalTree()->findLocal(QString::fromLatin1(name));
}

QString withoutMnemonic(QString text)
{
    return text.replace(QLatin1Char('&'), QLatin1String("&&"));
}

} // namespace

ORVAIDEMainWindow::ORVAIDEMainWindow()
    : _workspace(new ORVATabbedWorkspace(nullptr, this)), _quickSearch(new ORVAQuickSearch(this)),
      _messages(new QDockWidget(tr("Messages"), this)), _statusBar(new ORVAStatusBar(this))
{
    setWindowTitle(QStringLiteral("Orvane"));
    setAcceptDrops(true);
    setCentralWidget(_workspace);
    _workspace->setTabBarVisible(true);
    _messages->setObjectName(QStringLiteral("Messages"));
    _messages->setWidget(new ORVADiagnosisConsole(_messages, true));
    addDockWidget(Qt::BottomDockWidgetArea, _messages);
    _messages->hide();
    setStatusBar(_statusBar);
    setContextMenuPolicy(Qt::NoContextMenu);
    createMenus();

    connect(_workspace, &ORVATabbedWorkspace::windowActivated, this, &ORVAIDEMainWindow::windowActivated);
    connect(_quickSearch, &ORVAQuickSearch::moduleChosen, this, &ORVAIDEMainWindow::addModule);
    connect(_quickSearch, &ORVAQuickSearch::cancelled, this, [this] {
        if (QWidget* window = _workspace->activeWindow()) {
            window->setFocus();
        }
    });
    connect(_statusBar, &ORVAStatusBar::messagesWanted, this, [this] { showMessages(true); });
    connect(_messages, &QDockWidget::visibilityChanged, this, &ORVAIDEMainWindow::messagesToggled);
    connect(orvaPrefs, &ORVAPrefs::requestLoadNetworkDocument, this, &ORVAIDEMainWindow::openNetworkFile);
    connect(
        ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::saveKeyPressed, this,
        &ORVAIDEMainWindow::saveDocumentOf);
    connect(
        ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::reloadKeyPressed, this,
        &ORVAIDEMainWindow::reloadDefinitions);
    connect(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message, this, [this](const QString& text) {
        showStatus(text, shortMessage);
    });

    resize(QSize(1280, 860).boundedTo(screen()->availableSize() * 0.9));
    const QSettings settings;
    restoreGeometry(settings.value(geometrySetting).toByteArray());
    restoreState(settings.value(stateSetting).toByteArray());
    ORVAModuleDatabase::self()->setRecentModules(settings.value(recentModulesSetting).toStringList());
    for (const auto& entry : viewSwitches) {
        if (QAction* toggle = action(QLatin1String(entry.action))) {
            const QSignalBlocker blocker(toggle);
            toggle->setChecked(settings.value(viewSetting(entry.action), entry.isOnAtFirst).toBool());
        }
    }
    applyViewSwitches();
    if (QAction* toggle = action(QStringLiteral("debugWidgets"))) {
        toggle->setChecked(settings.value(debugWidgetsSetting).toBool());
    }
    if (QAction* toggle = action(QStringLiteral("independentPanels"))) {
        const QSignalBlocker blocker(toggle);
        toggle->setChecked(ORVAPanelManager::self()->currentGlobalWindowMode() == ORVAModule::WindowIsMainWindow);
    }
    updateActions();
}

ORVAIDEMainWindow::~ORVAIDEMainWindow()
{
    // Networks go while this is whole: their modules ask for it. Documents take their inner networks along.
    _workspace->disconnect(this);
    _messages->disconnect(this);
    for (ORVANetworkWindow* window : networkWindows()) {
        window->disconnect(this);
        window->network()->disconnect(this);
        window->abandon();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

// --- menus -----------------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::createMenus()
{
    _receivers.insert(QStringLiteral("mainWindow"), this);
    if (ORVATree* actions = globalEntry("OrvaneActions")) {
        ORVAMenuCreator::createActions(actions, this, &_receivers, &_actions);
        addActions(_actions.values());
    }
    if (ORVATree* bar = globalEntry("OrvaneMenuBar")) {
        ORVAMenuCreator::createMenuBar(menuBar(), bar, this, this, &_receivers, &_actions, &_namedItems);
    }
    if (ORVATree* bars = globalEntry("OrvaneToolBars")) {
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
        }
    }
    QToolBar* const searchBar = addToolBar(tr("Quick Search"));
    searchBar->setObjectName(QStringLiteral("QuickSearch"));
    searchBar->setMovable(false);
    searchBar->addWidget(_quickSearch);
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
            QAction* const item = menu->addAction(withoutMnemonic(name), this, [this, name] { addModule(name); });
            item->setToolTip(orvaModuleText(child, "comment"));
            menu->setToolTipsVisible(true);
        } else if (child->count() > 0) {
            const QString title = orvaModuleText(child, "title");
            auto* const subMenu = new QMenu(title.isEmpty() ? child->getValue() : title, menu);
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
    qDeleteAll(menu->findChildren<QMenu*>(QString(), Qt::FindDirectChildrenOnly));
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
        const QString name = withoutMnemonic(QFileInfo(file).fileName());
        menu->addAction(name, this, [this, file] { openNetworkFile(file); })->setToolTip(file);
    }
    menu->setToolTipsVisible(true);
    if (files.isEmpty()) {
        menu->addAction(tr("None yet"))->setEnabled(false);
    }
}

void ORVAIDEMainWindow::showNetworkMenu()
{
    if (ORVATree* definition = globalEntry("OrvaneNetworkContextMenu")) {
        QMenu* const menu = ORVAMenuCreator::createMenu(definition, this, this, &_receivers, &_actions);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(QCursor::pos());
    }
}

void ORVAIDEMainWindow::adaptModuleMenu(QMenu* menu, ORVAModule* module) const
{
    if (!module->isSelected() || module->owner() != activeNetwork()) {
        for (const char* name : {"cut", "copy", "removeSelection"}) {
            menu->removeAction(action(QLatin1String(name)));
        }
    }
}

void ORVAIDEMainWindow::updateActions()
{
    ORVANetwork* const network = activeNetwork();
    _statusBar->showHintFor(network);
    // The workspace appends the name of a document when that changes, but not when another one comes to the front.
    const QWidget* const document = activeNetworkWindow();
    setWindowTitle(document ? tr("%1 - Orvane").arg(document->windowTitle()) : QStringLiteral("Orvane"));
    const ORVAUndoManager* const undo = network ? network->undoManager() : nullptr;
    const QHash<QString, bool> available = {
        {QStringLiteral("network"), network != nullptr},
        {QStringLiteral("selection"), network && network->hasSelection()},
        {QStringLiteral("undo"), undo && undo->canUndo()},
        {QStringLiteral("redo"), undo && undo->canRedo()}};
    const ORVATree* const actions = globalEntry("OrvaneActions");
    for (int i = 0; actions && i < actions->count(); ++i) {
        QAction* const found = _actions.value(actions->getChild(i)->getValue());
        const ORVATree* const need = actions->getChild(i)->findLocal(QStringLiteral("needs"));
        if (found && need) {
            found->setEnabled(available.value(need->getValue()));
        }
    }
}

// --- windows ---------------------------------------------------------------------------------------------------------

ORVANetworkWindow* ORVAIDEMainWindow::activeNetworkWindow() const
{
    auto* const window = qobject_cast<ORVANetworkWindow*>(_workspace->activeWindow());
    return window && !window->isClosing() ? window : nullptr;
}

QList<ORVANetworkWindow*> ORVAIDEMainWindow::networkWindows() const
{
    QList<ORVANetworkWindow*> result;
    const auto windows = _workspace->windowList();
    for (QWidget* window : windows) {
        auto* const network = qobject_cast<ORVANetworkWindow*>(window);
        if (network && !network->isClosing()) {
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

ORVANetworkWindow* ORVAIDEMainWindow::windowOfFile(const QString& path) const
{
    const auto windows = networkWindows();
    for (ORVANetworkWindow* window : windows) {
        const QString file = window->network()->filename();
        if (!window->macro() && !file.isEmpty() && QFileInfo(file) == QFileInfo(path)) {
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
    QWidget* const frame = _workspace->addWindow(window, Qt::FramelessWindowHint);
    const auto updateTab = [this, window] {
        _workspace->windowTitleChanged(window, withoutMnemonic(window->windowTitle()), window->network()->filename());
        updateActions();
    };
    connect(window, &ORVANetworkWindow::changed, this, updateTab);
    connect(window, &ORVANetworkWindow::saved, this, [this](const QString& file) {
        addRecentFile(file);
        showStatus(tr("Saved %1").arg(file), shortMessage);
    });
    connect(window->network(), &ORVANetwork::selectionChanged, this, &ORVAIDEMainWindow::updateActions);
    if (const ORVAUndoManager* undo = window->network()->undoManager()) {
        connect(undo, &ORVAUndoManager::undoRedoChanged, this, &ORVAIDEMainWindow::updateActions);
    }
    connect(
        window->view()->glView(), &ORVAGLNetworkView::showNetworkContextMenuRequest, this,
        &ORVAIDEMainWindow::showNetworkMenu);
    frame->showMaximized();
    window->setFocus();
    updateTab();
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
    auto* const window = new ORVANetworkWindow(macro);
    addWindow(window);
    window->view()->showAll();
}

void ORVAIDEMainWindow::windowActivated(QWidget*)
{
    const ORVANetworkWindow* const active = activeNetworkWindow();
    const auto windows = networkWindows();
    for (ORVANetworkWindow* window : windows) {
        window->network()->setVisibleToUserHint(false);
    }
    // A macro's panel stays while its inside is looked at, but not without the tab of the network around.
    for (ORVANetwork* network = active ? active->network() : nullptr; network;) {
        network->setVisibleToUserHint(windowOfNetwork(network));
        network = network->owner() ? network->owner()->owner() : nullptr;
    }
    ORVAPanelManager::self()->showAllOpenPanelsForVisibleNetworks();
    updateActions();
}

// --- files -----------------------------------------------------------------------------------------------------------

QStringList ORVAIDEMainWindow::recentFiles() const
{
    // Nobody asks here whether they exist: a network drive that doesn't answer would keep the program waiting.
    return QSettings().value(recentSetting).toStringList();
}

void ORVAIDEMainWindow::addRecentFile(const QString& file)
{
    QStringList files = recentFiles();
    files.removeAll(file);
    files.prepend(file);
    QSettings().setValue(recentSetting, QStringList(files.mid(0, maximumRecentFiles)));
    emit recentFilesChanged();
}

void ORVAIDEMainWindow::newNetwork()
{
    addWindow(new ORVANetworkWindow);
}

void ORVAIDEMainWindow::openNetwork()
{
    const ORVANetworkWindow* const window = activeNetworkWindow();
    const QStringList files = QFileDialog::getOpenFileNames(
        this, tr("Open Networks"), window ? window->directory() : ORVANetworkWindow::projectsFolder(),
        tr("Networks (*.orva)"));
    for (const QString& file : files) {
        openNetworkFile(file);
    }
}

bool ORVAIDEMainWindow::openDocument(const std::function<bool(ORVANetworkWindow*)>& fill)
{
    ORVANetworkWindow* window = activeNetworkWindow();
    const bool isNew = !window || !window->isUnused();
    if (isNew) {
        // Shown first: panels that the modules open belong to a visible network.
        newNetwork();
        window = networkWindows().constLast();
    }
    const bool isFilled = fill(window);
    if (isNew && window->isUnused()) {
        window->closeNow();
        return isFilled;
    }
    window->view()->showAll();
    window->network()->reshowClosedWindows();
    updateActions();
    return isFilled;
}

void ORVAIDEMainWindow::recover(const ORVAAutoSave::LostDocument& lost)
{
    if (!openDocument([&lost](ORVANetworkWindow* window) { return window->recover(lost); })) {
        showMessages(true);
    }
}

bool ORVAIDEMainWindow::openNetworkFile(const QString& file)
{
    const QString path = QFileInfo(file).absoluteFilePath();
    if (!QFileInfo::exists(path)) {
        (orvaError(metaObject()->className()) << "File does not exist: ").escaped(path);
        showStatus(tr("File does not exist: %1").arg(path));
        QStringList files = recentFiles();
        // Where its folder is missing or empty, the drive may be out.
        if (!QFileInfo(path).dir().isEmpty() && files.removeAll(path) > 0) {
            QSettings().setValue(recentSetting, files);
            emit recentFilesChanged();
        }
        return false;
    }
    if (ORVANetworkWindow* window = windowOfFile(path)) {
        showNetworkWindow(window);
        if (window->network()->hasFileChanged()) {
            showStatus(
                tr("Saved from somewhere else since it was opened here. To see that, close and open it again."),
                5 * shortMessage);
        } else {
            showStatus(tr("Already loaded."), shortMessage);
        }
        return true;
    }
    if (offerLostDocuments(path)) {
        return true;
    }
    if (!openDocument([&path](ORVANetworkWindow* window) { return window->load(path); })) {
        showStatus(tr("%1 could not be read whole").arg(path));
        showMessages(true);
        return false;
    }
    addRecentFile(path);
    return true;
}

bool ORVAIDEMainWindow::offerLostDocuments(const QString& file)
{
    QList<ORVAAutoSave::LostDocument> documents = ORVAAutoSave::lostDocuments();
    const auto isOther = [&file](const ORVAAutoSave::LostDocument& lost) {
        return !file.isEmpty() && QFileInfo(lost.networkFile) != QFileInfo(file);
    };
    documents.erase(std::remove_if(documents.begin(), documents.end(), isOther), documents.end());
    if (documents.isEmpty()) {
        return false;
    }
    QStringList lines;
    for (const ORVAAutoSave::LostDocument& lost : documents) {
        const QString line = lost.hasFileChanged() ? tr("%1, from %2; the file was saved since") : tr("%1, from %2");
        lines += line.arg(
            lost.networkFile.isEmpty() ? tr("An unnamed network") : QFileInfo(lost.networkFile).fileName(),
            locale().toString(QFileInfo(lost.copy).lastModified(), QLocale::ShortFormat));
    }
    QMessageBox box(
        QMessageBox::Question, QStringLiteral("Orvane"),
        tr("Orvane ended before this work was saved:\n\n%1").arg(lines.join(QLatin1Char('\n'))), QMessageBox::Discard,
        this);
    box.setTextFormat(Qt::PlainText);
    box.button(QMessageBox::Discard)->setText(tr("&Discard"));
    // The box may open under the hands of somebody who types.
    box.button(QMessageBox::Discard)->setFocusPolicy(Qt::NoFocus);
    QPushButton* const restore = box.addButton(tr("Restore"), QMessageBox::AcceptRole);
    box.setDefaultButton(restore);
    box.setEscapeButton(box.addButton(tr("Ask Next Time"), QMessageBox::RejectRole));
    box.exec();
    for (const ORVAAutoSave::LostDocument& lost : documents) {
        if (box.clickedButton() == restore) {
            recover(lost);
        } else if (box.clickedButton() == box.button(QMessageBox::Discard)) {
            QFile::remove(lost.copy);
        }
    }
    return box.clickedButton() == restore;
}

void ORVAIDEMainWindow::saveNetwork()
{
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->save();
    }
}

void ORVAIDEMainWindow::saveDocumentOf(ORVAModule* module)
{
    // The module that stands for a document is in no network.
    for (ORVANetwork* network = module->owner() ? module->owner() : module->network(); network;
         network = network->owner() ? network->owner()->owner() : nullptr) {
        if (ORVANetworkWindow* window = windowOfNetwork(network)) {
            window->save();
            return;
        }
    }
}

void ORVAIDEMainWindow::saveNetworkAs()
{
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->saveAs();
    }
}

void ORVAIDEMainWindow::closeNetwork()
{
    _workspace->closeActiveWindow();
}

void ORVAIDEMainWindow::restart()
{
    ORVACoreServices::IDE()->restartWithOpenNetworks();
}

void ORVAIDEMainWindow::quit()
{
    close();
}

bool ORVAIDEMainWindow::askToSave(const QList<QPointer<ORVANetworkWindow>>& windows)
{
    for (const auto& window : windows) {
        if (window && !window->isClosing() && window->hasChanged()) {
            showNetworkWindow(window);
            if (!window->askToSave()) {
                return false;
            }
        }
    }
    return true;
}

bool ORVAIDEMainWindow::closeAllDocuments(QStringList* files)
{
    const auto open = networkWindows();
    if (!askToSave({open.begin(), open.end()}) || !ORVATextEditor::self()->close()) {
        return false;
    }
    for (ORVANetworkWindow* window : networkWindows()) {
        if (files && !window->macro() && !window->network()->filename().isEmpty()) {
            *files += window->network()->filename();
        }
        window->closeNow();
    }
    return true;
}

bool ORVAIDEMainWindow::closeChangedNetworksInside(const ORVAMacroModule* module)
{
    const auto isInside = [module](const ORVAMacroModule* macro) {
        while (macro && macro != module) {
            macro = macro->parent();
        }
        return macro == module;
    };
    QList<QPointer<ORVANetworkWindow>> changed;
    for (ORVANetworkWindow* window : networkWindows()) {
        if (window->macro() && isInside(window->macro()) && window->hasChanged()) {
            changed += window;
        }
    }
    if (!askToSave(changed)) {
        return false;
    }
    for (const auto& window : qAsConst(changed)) {
        if (window) {
            window->closeNow();
        }
    }
    return true;
}

void ORVAIDEMainWindow::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange && isMinimized()) {
        // Qt gave the window an earlier title back.
        updateActions();
    }
}

void ORVAIDEMainWindow::closeEvent(QCloseEvent* event)
{
    if (!closeAllDocuments()) {
        event->ignore();
        return;
    }
    orvaPrefs->writeRegistry();
    QSettings settings;
    settings.setValue(geometrySetting, saveGeometry());
    settings.setValue(stateSetting, saveState());
    settings.setValue(recentModulesSetting, ORVAModuleDatabase::self()->recentModules());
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
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->paste();
    }
}

void ORVAIDEMainWindow::duplicate()
{
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->duplicate();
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
    if (activeNetworkWindow()->addModule(name)) {
        ORVAModuleDatabase::self()->addRecentModule(name);
    } else {
        showStatus(tr("%1 could not be created").arg(name));
        showMessages(true);
    }
    if (ORVANetworkWindow* window = activeNetworkWindow()) {
        window->setFocus();
    }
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

void ORVAIDEMainWindow::applyViewSwitches()
{
    QSettings settings;
    for (const auto& entry : viewSwitches) {
        if (const QAction* toggle = action(QLatin1String(entry.action))) {
            (ORVANetworkPrefs::self()->*entry.set)(toggle->isChecked());
            settings.setValue(viewSetting(entry.action), toggle->isChecked());
        }
    }
    for (const ORVANetworkWindow* window : networkWindows()) {
        window->view()->glView()->updateView();
    }
}

// --- panels ----------------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::setDebugWidgets(bool on)
{
    ORVAGlobalEventFilter::self()->setDebugWidgets(on);
    QSettings().setValue(debugWidgetsSetting, on);
    // Before the window is shown, the message would be drawn over the hint.
    if (on && isVisible()) {
        showStatus(tr("Ctrl+click in a panel shows the definition; Ctrl+right click offers help"));
    }
}

void ORVAIDEMainWindow::showWidgetExplorer()
{
    ORVAPanelTools::showWidgetExplorer();
}

void ORVAIDEMainWindow::setPanelsIndependent(bool on)
{
    const int mode = on ? ORVAModule::WindowIsMainWindow : ORVAModule::WindowHasParent;
    ORVAPanelManager::self()->setCurrentGlobalWindowMode(mode);
    ORVAPanelManager::self()->applyWindowMode(mode);
}

// --- the program -----------------------------------------------------------------------------------------------------

void ORVAIDEMainWindow::showMessages(bool visible)
{
    _messages->setVisible(visible);
}

void ORVAIDEMainWindow::messagesToggled()
{
    // Not what the dock signals: it is invisible in a minimised window, too.
    const bool visible = !_messages->isHidden();
    _statusBar->setMessagesVisible(visible);
    if (QAction* toggle = action(QStringLiteral("showMessages"))) {
        toggle->setChecked(visible);
    }
}

void ORVAIDEMainWindow::showTextEditor()
{
    ORVATextEditor::self()->showNormalOrMaximized();
}

void ORVAIDEMainWindow::openTextFile()
{
    showTextEditor();
    ORVATextEditor::self()->open();
}

void ORVAIDEMainWindow::showScreenshotGallery()
{
    if (!_gallery) {
        auto* const gallery = new ORVAScreenshotGallery(this);
        gallery->setWindowFlag(Qt::Window);
        gallery->setAttribute(Qt::WA_DeleteOnClose);
        gallery->setWindowTitle(tr("Screenshot Gallery"));
        gallery->resize(760, 600);
        gallery->loadAllScreenshots();
        _gallery = gallery;
    }
    _gallery->show();
    _gallery->raise();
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
    const QString index = orvaPrefs->createHtmlForInternalModules();
    if (!index.isEmpty()) {
        orvaPrefs->openFileAtPath(index);
    }
}

void ORVAIDEMainWindow::showUserDocumentation()
{
    orvaPrefs->createAndShowHtmlForUserModules();
}

void ORVAIDEMainWindow::showLanguageReference()
{
    orvaPrefs->openFileAtPath(ORVAReference::languageIndex());
}

void ORVAIDEMainWindow::showScriptingReference()
{
    orvaPrefs->showScriptingHelp(QString());
}

bool ORVAIDEMainWindow::showHelpPage(const QUrl& page)
{
    if (!QFileInfo::exists(page.toLocalFile())) {
        showStatus(tr("File does not exist: %1").arg(page.toLocalFile()));
        return false;
    }
    if (!_help) {
        _help = new ORVAHelpWindow(this);
    }
    _help->showPage(page);
    return true;
}

void ORVAIDEMainWindow::reloadDefinitions()
{
    if (!closeChangedNetworksInside(nullptr)) {
        return;
    }
    orvaPrefs->reloadGlobalTree();
    // The modules reload from the event loop and show their panels again, also those of the documents behind.
    ORVASecureTimer::singleShot(0, ORVAPanelManager::self(), &ORVAPanelManager::showAllOpenPanelsForVisibleNetworks);
    showStatus(tr("Module definitions were read again"), shortMessage);
}

void ORVAIDEMainWindow::findModule()
{
    _quickSearch->setFocus(Qt::ShortcutFocusReason);
    _quickSearch->selectAll();
}

void ORVAIDEMainWindow::about()
{
    QString version;
    QString info;
    orvaPrefs->getSplashStrings(version, info);
    QMessageBox::about(
        this, QStringLiteral("Orvane"),
        tr("<h3>Orvane</h3>Medical image applications, built by drawing them.<p>%1").arg(version.toHtmlEscaped()));
}

void ORVAIDEMainWindow::showStatus(const QString& text, int milliseconds)
{
    _statusBar->showMessage(text, milliseconds);
}

#include "moc_ORVAIDEMainWindow.cpp"
