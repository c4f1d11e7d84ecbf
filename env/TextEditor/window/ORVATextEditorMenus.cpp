#include "ORVADarkColors.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAGlobalResources.h"
#include "ORVAIncrementalFindTool.h"
#include "ORVATabbedWorkspace.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextDocumentView.h"
#include "ORVATextEditBase.h"
#include "ORVATextEditor.h"
#include "ORVATextEditorFindReplaceDialog.h"

#include <QDockWidget>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QShortcut>
#include <QToolBar>

// The editor's menus, docks and tool bars, and the entries that only pass a command on.

namespace {

struct MenuEntry
{
    const char* text;
    QKeySequence shortcut = {};
    const char* statusTip = "";
    const char* icon = nullptr;
};

QKeySequence keys(const char* text)
{
    return QKeySequence(QLatin1String(text));
}

template <class Receiver, class Slot>
QAction* addEntry(QMenu* menu, const MenuEntry& entry, Receiver* receiver, Slot slot)
{
    QAction* const action = menu->addAction(ORVATextEditor::tr(entry.text), receiver, slot, entry.shortcut);
    action->setStatusTip(ORVATextEditor::tr(entry.statusTip));
    if (entry.icon) {
        action->setIcon(orvaIcon(ORVAGlobalResources::pixmap(QLatin1String(entry.icon))));
    }
    return action;
}

template <class Command> void tellEdit(ORVATextEditBase* edit, Command command)
{
    if (edit) {
        (edit->*command)();
    }
}

} // namespace

void ORVATextEditor::createFileMenu()
{
    QMenu* const menu = menuBar()->addMenu(tr("&File"));
    addEntry(menu, {"&New", keys("Ctrl+N"), "Create a new file", "filenew.png"}, this, &ORVATextEditor::newFile);
    addEntry(
        menu, {"&Open...", keys("Ctrl+O"), "Open an existing file", "fileopen.png"}, this,
        qOverload<>(&ORVATextEditor::open));
    _closeAction = addEntry(
        menu, {"C&lose", {}, "Close the active document"}, _workspace, &ORVATabbedWorkspace::closeActiveWindow);
    _documentActions += _closeAction;
    menu->addSeparator();
    _documentActions += addEntry(
        menu, {"&Save", keys("Ctrl+S"), "Save the document to disk", "filesave.png"}, this, &ORVATextEditor::save);
    _documentActions +=
        addEntry(menu, {"Save &As...", {}, "Save the document under a new name"}, this, &ORVATextEditor::saveAs);
    menu->addSeparator();
    _recentMenu = menu->addMenu(tr("Recent &Files"));
    connect(_recentMenu, &QMenu::aboutToShow, this, &ORVATextEditor::setupRecentlyFilesMenu);
    connect(_recentMenu, &QMenu::triggered, this, &ORVATextEditor::recentlyFilesMenuActivated);
    menu->addSeparator();
    addEntry(menu, {"&Quit"}, this, &QWidget::close);
}

void ORVATextEditor::createEditMenu()
{
    QMenu* const menu = menuBar()->addMenu(tr("&Edit"));
    const auto add = [&](const MenuEntry& entry, void (ORVATextEditor::*slot)()) {
        return addEntry(menu, entry, this, slot);
    };
    _undoAction = add({"&Undo", QKeySequence::Undo, "Undo last action", "undo.png"}, &ORVATextEditor::undo);
    _redoAction = add({"&Redo", {}, "Redo last action", "redo.png"}, &ORVATextEditor::redo);
    _redoAction->setShortcuts({keys("Ctrl+Y"), keys("Ctrl+Shift+Z")});
    menu->addSeparator();
    _cutAction =
        add({"Cu&t", keys("Ctrl+X"), "Cut the current selection's contents to the clipboard", "editcut.png"},
            &ORVATextEditor::cut);
    _copyAction =
        add({"&Copy", keys("Ctrl+C"), "Copy the current selection's contents to the clipboard", "editcopy.png"},
            &ORVATextEditor::copy);
    _documentActions +=
        add({"&Paste", keys("Ctrl+V"), "Paste the clipboard's contents into the current selection", "editpaste.png"},
            &ORVATextEditor::paste);
    menu->addSeparator();
    add({"Incremental Find", keys("CTRL+I")}, &ORVATextEditor::incrementalFind);
    add({"Find...", keys("CTRL+F")}, &ORVATextEditor::find);
    add({"Find Next", keys("F3")}, &ORVATextEditor::findNext);
    add({"Find Previous", keys("SHIFT+F3")}, &ORVATextEditor::findPrev);
    add({"Find and Replace...", keys("CTRL+H")}, &ORVATextEditor::replace);
    menu->addSeparator();
    add({"Auto Indent Selection"}, &ORVATextEditor::autoIndentSelection);
    add({"Shift Left Selection", keys("SHIFT+TAB")}, &ORVATextEditor::dedentSelection);
    add({"Shift Right Selection"}, &ORVATextEditor::indentSelection);
    menu->addSeparator();
    add({"Preferences...", keys("CTRL+P")}, &ORVATextEditor::showPreferences);
}

void ORVATextEditor::createWindowMenu()
{
    _windowMenu = menuBar()->addMenu(tr("&Window"));
    const auto add = [this](const char* text, const char* statusTip, void (ORVATabbedWorkspace::*slot)()) {
        _documentActions += addEntry(_windowMenu, {text, {}, statusTip}, _workspace, slot);
    };
    _windowMenu->addAction(_closeAction);
    add("Close &All", "Close all windows", &ORVATabbedWorkspace::closeAllWindows);
    _windowMenu->addSeparator();
    add("&Tile", "Tile the windows", &ORVATabbedWorkspace::tile);
    add("&Cascade", "Cascade the windows", &ORVATabbedWorkspace::cascade);
    add("Arrange &icons", "Arrange the icons", &ORVATabbedWorkspace::arrangeIcons);
    _windowMenu->addSeparator();
    add("Ne&xt", "Move the focus to the next window", &ORVATabbedWorkspace::activateNextWindow);
    add("Pre&vious", "Move the focus to the previous window", &ORVATabbedWorkspace::activatePreviousWindow);
    _windowSeparator = _windowMenu->addSeparator();
    connect(_windowMenu, &QMenu::aboutToShow, this, &ORVATextEditor::updateWindowMenu);
}

void ORVATextEditor::createExtrasMenu()
{
    QMenu* const menu = menuBar()->addMenu(tr("E&xtras"));
    _moduleMenu = menu->addMenu(tr("Attached Module..."));
    _createAction = addEntry(_moduleMenu, {"Create"}, this, &ORVATextEditor::createAttachedModule);
    _gotoAction = addEntry(_moduleMenu, {"Goto"}, this, &ORVATextEditor::gotoAttachedModule);
    _reloadAction = addEntry(_moduleMenu, {"Reload"}, this, &ORVATextEditor::reloadAttachedModule);
    _runAction = addEntry(_moduleMenu, {"Run"}, this, &ORVATextEditor::runNetworkScriptOnAttachedModule);
    _moduleWindowsMenu = _moduleMenu->addMenu(tr("Windows..."));
    connect(_moduleWindowsMenu->menuAction(), &QAction::triggered, this, &ORVATextEditor::showAttachedModulePanel);
    connect(_moduleWindowsMenu, &QMenu::aboutToShow, this, &ORVATextEditor::updateAttachedModuleWindowsMenu);
    _moduleFilesMenu = _moduleMenu->addMenu(tr("Files..."));
    connect(_moduleFilesMenu, &QMenu::aboutToShow, this, &ORVATextEditor::updateAttachedModuleRelatedFilesMenu);
    menu->addSeparator();
    _validateAction = addEntry(menu, {"Validate"}, this, &ORVATextEditor::validateDefinitionFile);
    menu->addSeparator();
    addEntry(menu, {"Open File In External Editor"}, this, &ORVATextEditor::openFileInExternalEditor);
    addEntry(menu, {"Open All Files In External Editor"}, this, &ORVATextEditor::openAllFilesInExternalEditor);
    addEntry(menu, {"Explore File Directory"}, this, &ORVATextEditor::exploreFileDirectory);
    connect(new QShortcut(keys("CTRL+R"), this), &QShortcut::activated, this, &ORVATextEditor::handleCtrlR);
}

void ORVATextEditor::createDocksAndToolBars()
{
    // The stored state knows them by their object names.
    const auto addDock = [this](const QString& text, const char* name, QWidget* content, Qt::DockWidgetArea area) {
        auto* const dock = new QDockWidget(text, this);
        dock->setObjectName(QLatin1String(name));
        dock->setWidget(content);
        addDockWidget(area, dock);
        return dock;
    };
    resizeDocks({addDock(tr("Outline"), "Outline", _outline, Qt::LeftDockWidgetArea)}, {160}, Qt::Horizontal);
    resizeDocks(
        {addDock(tr("Debug Output"), "DebugOutput", _debugOutput, Qt::BottomDockWidgetArea)}, {90}, Qt::Vertical);

    _findBar = new QToolBar(tr("Find"), this);
    _findBar->setObjectName(QStringLiteral("Find"));
    _findBar->addWidget(_findTool);
    addToolBar(Qt::BottomToolBarArea, _findBar);
    _findBar->hide();

    _moduleBar = addToolBar(tr("Attached Module: -"));
    _moduleBar->setObjectName(QStringLiteral("AttachedModule"));
    _moduleLabel = new QLabel(_moduleBar);
    QFont bold = _moduleLabel->font();
    bold.setBold(true);
    _moduleLabel->setFont(bold);
    _moduleLabel->setMargin(4);
    _moduleBar->addWidget(_moduleLabel);
    _moduleBar->addSeparator();
    _moduleBar->addActions(
        {_createAction, _reloadAction, _runAction, _gotoAction, _moduleWindowsMenu->menuAction(),
         _moduleFilesMenu->menuAction()});
    connect(
        _moduleFilesMenu->menuAction(), &QAction::triggered, this, [this] { _moduleFilesMenu->popup(QCursor::pos()); });
}

// --- keeping them up to date -----------------------------------------------------------------------------------------

void ORVATextEditor::updateMenus()
{
    const ORVATextDocumentView* const document = activeDocumentView();
    for (QAction* action : qAsConst(_documentActions)) {
        action->setEnabled(document);
    }
    _windowSeparator->setVisible(document);
    _cutAction->setEnabled(document && document->hasSelection());
    _copyAction->setEnabled(document && document->hasSelection());
    _undoAction->setEnabled(document && document->isUndoAvailable());
    _redoAction->setEnabled(document && document->isRedoAvailable());
    _validateAction->setEnabled(document && document->type() == ORVATextDocumentView::Definition);
    associatedModuleChanged(attachedModule());
}

void ORVATextEditor::updateViewMenu()
{
    _viewMenu->clear();
    const std::unique_ptr<QMenu> toggles(createPopupMenu());
    _viewMenu->addActions(toggles->actions());
}

void ORVATextEditor::updateWindowMenu()
{
    const QList<QAction*> actions = _windowMenu->actions();
    qDeleteAll(actions.mid(actions.indexOf(_windowSeparator) + 1));
    int number = 0;
    for (const QPointer<ORVATextDocumentView>& document : documentViews()) {
        const QString name = document->titleText(false).replace(QLatin1Char('&'), QLatin1String("&&"));
        ++number;
        const QString text = (number <= 9 ? tr("&%1 %2") : tr("%1 %2")).arg(number).arg(name);
        QAction* const action =
            _windowMenu->addAction(text, document.data(), [this, document] { _workspace->setActiveWindow(document); });
        action->setCheckable(true);
        action->setChecked(document == activeDocumentView());
    }
}

// --- editing and searching -------------------------------------------------------------------------------------------

void ORVATextEditor::undo()
{
    tellEdit(activeEdit(), &QTextEdit::undo);
}

void ORVATextEditor::redo()
{
    tellEdit(activeEdit(), &QTextEdit::redo);
}

void ORVATextEditor::cut()
{
    tellEdit(activeEdit(), &QTextEdit::cut);
}

void ORVATextEditor::copy()
{
    tellEdit(activeEdit(), &QTextEdit::copy);
}

void ORVATextEditor::paste()
{
    tellEdit(activeEdit(), &QTextEdit::paste);
}

void ORVATextEditor::autoIndentSelection()
{
    tellEdit(activeEdit(), &ORVATextEditBase::autoIndentSelection);
}

void ORVATextEditor::indentSelection()
{
    tellEdit(activeEdit(), &ORVATextEditBase::indentSelection);
}

void ORVATextEditor::dedentSelection()
{
    tellEdit(activeEdit(), &ORVATextEditBase::dedentSelection);
}

void ORVATextEditor::showContextHelp()
{
    tellEdit(activeEdit(), &ORVATextEditBase::showContextHelp);
}

void ORVATextEditor::showFindDialog(bool replaceMode)
{
    _findDialog->setReplaceMode(replaceMode);
    _findDialog->showNormal();
    _findDialog->raise();
    _findDialog->activateWindow();
    _findDialog->lineEdit()->setFocus();
    if (const ORVATextEditBase* edit = activeEdit(); edit && edit->textCursor().hasSelection()) {
        _findDialog->lineEdit()->setText(edit->textCursor().selectedText());
    }
    _findDialog->selectAll();
}

void ORVATextEditor::find()
{
    showFindDialog(false);
}

void ORVATextEditor::replace()
{
    showFindDialog(true);
}

void ORVATextEditor::findNext()
{
    _findDialog->findNext();
}

void ORVATextEditor::findPrev()
{
    _findDialog->findPrev();
}

void ORVATextEditor::incrementalFind()
{
    showFindTool();
    _findTool->lineEdit()->setFocus(Qt::ShortcutFocusReason);
    _findTool->selectAll();
}

void ORVATextEditor::showFindTool()
{
    _findBar->show();
}

void ORVATextEditor::hideFindTool()
{
    _findBar->hide();
}
