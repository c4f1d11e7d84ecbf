#include "ORVATextEditor.h"

#include "ORVABasics.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAFile.h"
#include "ORVAFlagGuard.h"
#include "ORVAIncrementalFindTool.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVATabbedWorkspace.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextDocumentView.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditorFindReplaceDialog.h"
#include "ORVATextEditorPreferences.h"
#include "ORVATextEditorPreferencesDialog.h"
#include "ORVAUtils.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileDialog>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QSettings>
#include <QStatusBar>

// The window's life, its documents and its settings. Menus and attached modules have files of their own.

ORVATextEditor* ORVATextEditor::_self = nullptr;

const QString ORVATextEditor::fileFilters = QStringLiteral(
    "Known Files (*.py *.js *.script *.def *.prefs *.orva *.dat);;Python Files (*.py);;JavaScript Files (*.js);;"
    "ODL Files (*.script *.def *.prefs *.dat);;Orvane Networks Files (*.orva);;All Files (*)");

namespace {

constexpr int maximumRecentFiles = 20;
const auto recentFilesKey = QStringLiteral("TextEdit/RecentlyOpenedFiles");
const auto windowGeometryKey = QStringLiteral("TextEdit/MainWindow");
const auto dockStateKey = QStringLiteral("TextEdit/DockWindowsState");
const auto findDialogGroup = QStringLiteral("TextEdit/FindReplace");

void openInExternalEditor(const ORVATextDocumentView* document)
{
    if (document && !document->isUntitled()) {
        const int line = document->editor()->textCursor().blockNumber() + 1;
        orvaPrefs->runCommandOnFile(QStringLiteral("edit"), document->currentFile(), line, nullptr, true);
    }
}

} // namespace

void ORVATextEditor::init()
{
    if (_self) {
        return;
    }
    _self = new ORVATextEditor;
    _self->resize(640, 500);
    // The preferences have announced theirs long ago.
    QSettings settings;
    _self->readSettings(&settings);
}

void ORVATextEditor::cleanup()
{
    delete _self;
    _self = nullptr;
}

ORVATextEditor::ORVATextEditor()
    : _workspace(new ORVATabbedWorkspace(nullptr, this)), _network(new ORVANetwork(this)),
      _outline(new ORVATextDocumentOutline(this)), _findTool(new ORVAIncrementalFindTool(this)),
      _findDialog(new ORVATextEditorFindReplaceDialog(this)), _debugOutput(new ORVADiagnosisConsole(this, false))
{
    setWindowTitle(title());
    setAcceptDrops(true);
    _workspace->setTabBarVisible(true);
    _workspace->setShowIcons(true);
    setCentralWidget(_workspace);
    _debugOutput->enableOutput(false);

    createFileMenu();
    createEditMenu();
    _viewMenu = menuBar()->addMenu(tr("View"));
    connect(_viewMenu, &QMenu::aboutToShow, this, &ORVATextEditor::updateViewMenu);
    createWindowMenu();
    createExtrasMenu();
    menuBar()
        ->addMenu(tr("&Help"))
        ->addAction(tr("Show Context Help"), this, &ORVATextEditor::showContextHelp, QKeySequence(Qt::Key_F1));
    createDocksAndToolBars();

    _outlineTimer.setSingleShot(true);
    _outlineTimer.setInterval(1000);
    connect(&_outlineTimer, &QTimer::timeout, this, &ORVATextEditor::updateOutline);
    connect(&_diskCheckTimer, &QTimer::timeout, this, &ORVATextEditor::checkChangedOnDisk);
    _diskCheckTimer.setInterval(2000);

    connect(_workspace, &ORVATabbedWorkspace::windowActivated, this, &ORVATextEditor::slotWindowActivated);
    connect(orvaPrefs, &ORVAPrefs::writeCustomSettings, this, &ORVATextEditor::writeSettings);
    connect(orvaPrefs, &ORVAPrefs::readCustomSettings, this, &ORVATextEditor::readSettings);
    connect(orvaPrefs, &ORVAPrefs::globalTreeReloaded, this, &ORVATextEditor::globalTreeReloaded);
    connect(_findTool, &ORVAIncrementalFindTool::hideRequest, this, &ORVATextEditor::hideFindTool);
    connect(_findTool, &ORVAIncrementalFindTool::showRequest, this, &ORVATextEditor::showFindTool);
    connect(_findDialog, &ORVATextEditorFindReplaceDialog::message, statusBar(), &QStatusBar::showMessage);
    updateMenus();
    statusBar()->showMessage(tr("Ready."));
}

ORVATextEditor::~ORVATextEditor()
{
    // Modules and documents still talk to the window while they go.
    orvaPrefs->disconnect(this);
    delete _network;
    _workspace->disconnect(this);
    delete _workspace;
}

void ORVATextEditor::showNormalOrMaximized()
{
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

void ORVATextEditor::showEvent(QShowEvent* event)
{
    _debugOutput->enableOutput(true);
    _diskCheckTimer.start();
    QMainWindow::showEvent(event);
}

void ORVATextEditor::hideEvent(QHideEvent* event)
{
    _debugOutput->enableOutput(false);
    _diskCheckTimer.stop();
    QMainWindow::hideEvent(event);
}

void ORVATextEditor::closeEvent(QCloseEvent* event)
{
    const QList<QPointer<ORVATextDocumentView>> documents = documentViews();
    for (const auto& document : documents) {
        if (document && !document->maybeSave()) {
            event->ignore();
            return;
        }
    }
    for (const auto& document : documents) {
        if (document) {
            document->closeNow();
        }
    }
    _findDialog->hide();
    if (isVisible()) {
        _geometryWhenClosed = saveGeometry();
        orvaPrefs->writeRegistry();
    }
    event->accept();
}

void ORVATextEditor::saveOrDiscardAll()
{
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        if (document) {
            document->maybeSave(false);
        }
    }
    if (isVisible()) {
        orvaPrefs->writeRegistry();
    }
}

// --- documents -------------------------------------------------------------------------------------------------------

QList<QPointer<ORVATextDocumentView>> ORVATextEditor::documentViews() const
{
    QList<QPointer<ORVATextDocumentView>> documents;
    for (QWidget* window : _workspace->windowList()) {
        if (auto* document = qobject_cast<ORVATextDocumentView*>(window); document && !document->isClosed()) {
            documents += document;
        }
    }
    return documents;
}

ORVATextDocumentView* ORVATextEditor::activeDocumentView() const
{
    auto* const document = qobject_cast<ORVATextDocumentView*>(_workspace->activeWindow());
    return document && document->view() && !document->isClosed() ? document : nullptr;
}

ORVATextEditBase* ORVATextEditor::activeEdit() const
{
    const ORVATextDocumentView* const document = activeDocumentView();
    return document ? document->editor() : nullptr;
}

ORVATextDocumentView* ORVATextEditor::createDocumentView()
{
    auto* const document = new ORVATextDocumentView;
    addDocument(document);
    return document;
}

void ORVATextEditor::addDocument(ORVATextDocumentView* document)
{
    _workspace->addWindow(document)->resize(500, 500);
    // The menus show the active document, whichever one has changed.
    for (const auto signal :
         {&ORVATextDocumentView::undoAvailable, &ORVATextDocumentView::redoAvailable,
          &ORVATextDocumentView::copyAvailable}) {
        connect(document, signal, this, &ORVATextEditor::updateMenus);
    }
    connect(document, &ORVATextDocumentView::associatedModuleChanged, this, &ORVATextEditor::updateMenus);
    connect(document, &ORVATextDocumentView::windowTitleChanged, _workspace, &ORVATabbedWorkspace::windowTitleChanged);
}

void ORVATextEditor::showDocument(ORVATextDocumentView* document)
{
    QWidget* const frame = document->parentWidget();
    frame->setWindowIcon(document->windowIcon());
    documentViews().size() == 1 ? frame->showMaximized() : frame->show();
    _workspace->setActiveWindow(document);
    document->setFocus();
}

void ORVATextEditor::newFile()
{
    ORVATextDocumentView* const document = createDocumentView();
    document->newFile();
    showDocument(document);
}

ORVATextDocumentView* ORVATextEditor::documentForFile(const QString& file)
{
    const QString canonical = QFileInfo(file).canonicalFilePath();
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        if (!document->isUntitled() && (document->currentFile() == canonical || document->currentFile() == file)) {
            _workspace->setActiveWindow(document);
            return document;
        }
    }
    auto document = std::make_unique<ORVATextDocumentView>();
    if (!document->loadFile(file)) {
        return nullptr;
    }
    addDocument(document.get());
    document->emitWindowTitleChanged();
    showDocument(document.get());
    return document.release();
}

void ORVATextEditor::open(const QString& fileSpec, ORVAModule* module)
{
    int line = -1;
    const QPointer<ORVAModule> attached(module);
    ORVATextDocumentView* const document = documentForFile(ORVAFile::splitOffLine(fileSpec, line));
    if (!document) {
        return;
    }
    if (line >= 0) {
        // Only a view that has its size can bring the line to its middle.
        document->gotoLine(line);
        if (!isVisible()) {
            QTimer::singleShot(0, document, [document] {
                document->editor()->setCursorPosition(document->editor()->textCursor().position());
            });
        }
    }
    if (attached) {
        document->view()->setAssociatedModule(attached);
    }
    raise();
    activateWindow();
    document->setFocus();
}

void ORVATextEditor::open(const QString& fileSpec)
{
    open(fileSpec, nullptr);
}

void ORVATextEditor::open()
{
    const ORVATextDocumentView* const document = activeDocumentView();
    const QString start = document && !document->isUntitled() ? document->currentFile() : recentFilePath();
    for (const QString& file : QFileDialog::getOpenFileNames(this, QString(), start, fileFilters)) {
        open(file);
    }
}

void ORVATextEditor::save()
{
    if (ORVATextDocumentView* document = activeDocumentView()) {
        document->save();
    }
}

void ORVATextEditor::saveAs()
{
    if (ORVATextDocumentView* document = activeDocumentView()) {
        document->saveAs();
    }
}

void ORVATextEditor::checkChangedOnDisk()
{
    if (_checkingDisk || !isActiveWindow() || QApplication::activeModalWidget()) {
        return;
    }
    const ORVAFlagGuard checking(this, _checkingDisk);
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        if (document && document->hasChangedOnDisk()) {
            document->askToReload();
        }
    }
}

void ORVATextEditor::slotWindowActivated()
{
    updateMenus();
    updateOutline();
    _findTool->setTextEdit(activeEdit());
    _findDialog->setTextEdit(activeEdit());
}

void ORVATextEditor::updateOutline()
{
    _outlineTimer.stop();
    if (ORVATextDocumentView* document = activeDocumentView()) {
        document->updateOutline();
    } else {
        _outline->clear();
    }
}

void ORVATextEditor::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls()) {
        event->acceptProposedAction();
    }
}

void ORVATextEditor::dropEvent(QDropEvent* event)
{
    for (const QString& file : ORVAUtils::getLocalFilesFromUrls(event->mimeData()->urls())) {
        open(file);
    }
    event->acceptProposedAction();
}

// --- other programs --------------------------------------------------------------------------------------------------

void ORVATextEditor::openFileInExternalEditor()
{
    openInExternalEditor(activeDocumentView());
}

void ORVATextEditor::openAllFilesInExternalEditor()
{
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        openInExternalEditor(document);
    }
}

void ORVATextEditor::exploreFileDirectory()
{
    if (const ORVATextDocumentView* document = activeDocumentView(); document && !document->isUntitled()) {
        orvaPrefs->runCommandOnFile(
            QStringLiteral("explore"), orvaStringRemoveLastPathComponent(document->currentFile()), -1, nullptr, true);
    }
}

// --- recent files and settings ---------------------------------------------------------------------------------------

void ORVATextEditor::addRecentlyOpened(const QString& fileName)
{
    const QString path = QDir::cleanPath(QFileInfo(fileName).absoluteFilePath());
    QSettings settings;
    // Another running program may have added some.
    _recentFiles = settings.value(recentFilesKey).toStringList();
    _recentFiles.removeAll(path);
    _recentFiles = QStringList(path) + _recentFiles.mid(0, maximumRecentFiles - 1);
    settings.setValue(recentFilesKey, _recentFiles);
    orvaPrefs->writeRegistry();
}

void ORVATextEditor::setupRecentlyFilesMenu()
{
    _recentFiles = QSettings().value(recentFilesKey).toStringList();
    _recentMenu->clear();
    for (const QString& file : qAsConst(_recentFiles)) {
        _recentMenu->addAction(QString(file).replace(QLatin1Char('&'), QLatin1String("&&")))->setData(file);
    }
}

void ORVATextEditor::recentlyFilesMenuActivated(QAction* action)
{
    const QString file = action->data().toString();
    if (ORVAFile::exists(file)) {
        open(file);
        return;
    }
    _recentFiles.removeAll(file);
    QSettings().setValue(recentFilesKey, _recentFiles);
    QMessageBox::warning(this, tr("Open File"), tr("Could not open %1. File does not exist.").arg(file));
}

void ORVATextEditor::writeSettings(QSettings* settings)
{
    // A window that was never shown has nothing new to say.
    if (isVisible() || !_geometryWhenClosed.isEmpty()) {
        settings->setValue(windowGeometryKey, isVisible() ? saveGeometry() : _geometryWhenClosed);
        settings->setValue(dockStateKey, saveState());
    }
    settings->beginGroup(findDialogGroup);
    _findDialog->storeToSettings(settings);
    settings->endGroup();
}

void ORVATextEditor::readSettings(QSettings* settings)
{
    _recentFiles = settings->value(recentFilesKey).toStringList();
    if (!isVisible()) {
        restoreGeometry(settings->value(windowGeometryKey).toByteArray());
        restoreState(settings->value(dockStateKey).toByteArray());
    }
    ORVATextEditorPreferences::current().readSettings(settings);
    settings->beginGroup(findDialogGroup);
    _findDialog->restoreFromSettings(settings);
    settings->endGroup();
}

void ORVATextEditor::showPreferences()
{
    if (!_preferencesDialog) {
        _preferencesDialog = new ORVATextEditorPreferencesDialog(this);
    }
    _preferencesDialog->show();
    _preferencesDialog->raise();
}

void ORVATextEditor::preferencesChanged()
{
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        if (document->view()) {
            document->view()->applyPreferences();
        }
    }
}

#include "moc_ORVATextEditor.cpp"
