#pragma once

#include "ORVATextEditorExport.h"

#include <QMainWindow>
#include <QPointer>
#include <QTimer>

class ORVADiagnosisConsole;
class ORVAIncrementalFindTool;
class ORVAModule;
class ORVANetwork;
class ORVATabbedWorkspace;
class ORVATextDocumentOutline;
class ORVATextDocumentView;
class ORVATextEditBase;
class ORVATextEditorFindReplaceDialog;
class QDialog;
class QLabel;
class QSettings;

/// The one window in which definitions and scripts are edited.
///
/// A document can be attached to a living module, for completion and for trying things out. Modules that are created
/// for that lie in a network of the editor's own.
class ORVATEXTEDITOR_EXPORT ORVATextEditor : public QMainWindow
{
    Q_OBJECT
public:
    static const QString fileFilters;

    /// Creates the window, hidden, as the stored settings describe it.
    static void init();
    /// Asks nothing.
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVATextEditor* self() { return _self; }
    static QString title() { return QStringLiteral("Orvane Scribe"); }

    /// These are null without a document.
    ORVATextDocumentView* activeDocumentView() const;
    ORVATextEditBase* activeEdit() const;
    /// In the order of their creation. Questions run event loops, in which documents may go.
    QList<QPointer<ORVATextDocumentView>> documentViews() const;
    ORVATextDocumentOutline* outline() const { return _outline; }
    /// The outline follows when a second has passed without another call.
    void scheduleDelayedUpdate() { _outlineTimer.start(); }
    /// For an end of the program that can't be called off: asks about each modified document, without Cancel.
    void saveOrDiscardAll();

public slots:
    void newFile();
    /// Asks for the files.
    void open();
    void save();
    void saveAs();
    void undo();
    void redo();
    void cut();
    void copy();
    void paste();
    void find();
    void replace();
    void incrementalFind();
    void findNext();
    void findPrev();
    void updateMenus();
    void updateViewMenu();
    void updateOutline();
    void updateWindowMenu();
    void autoIndentSelection();
    void indentSelection();
    void dedentSelection();
    void showContextHelp();
    void openFileInExternalEditor();
    void openAllFilesInExternalEditor();
    void exploreFileDirectory();
    /// Only while this is the active window.
    void checkChangedOnDisk();
    void showFindTool();
    void hideFindTool();
    void createAttachedModule();
    void gotoAttachedModule();
    void reloadAttachedModule();
    void runNetworkScriptOnAttachedModule();
    void validateDefinitionFile();
    void associatedModuleChanged(ORVAModule* module);
    void updateAttachedModuleRelatedFilesMenu();
    void updateAttachedModuleWindowsMenu();
    void showAttachedModulePanel();
    /// Runs the network's script, reloads the module or validates the definitions, whichever the document has.
    void handleCtrlR();
    void showPreferences();
    void slotWindowActivated();
    /// An empty document in the workspace, not yet shown.
    ORVATextDocumentView* createDocumentView();
    /// The file's name may end in "$" and a line number. A hidden window stays hidden.
    void open(const QString& fileSpec, ORVAModule* module);
    void open(const QString& fileSpec);
    /// The module of that type in an open network, or else the editor's own, created when missing; null for an unknown
    /// type.
    ORVAModule* getAssociatedModule(const QString& type);
    void globalTreeReloaded();
    QString recentFilePath() const { return _recentFiles.value(0); }
    void setupRecentlyFilesMenu();
    void recentlyFilesMenuActivated(QAction* action);
    void addRecentlyOpened(const QString& fileName);
    void writeSettings(QSettings* settings);
    void readSettings(QSettings* settings);
    void showNormalOrMaximized();
    void preferencesChanged();

protected:
    void closeEvent(QCloseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    ORVATextEditor();
    ~ORVATextEditor() override;

    void createFileMenu();
    void createEditMenu();
    void createWindowMenu();
    void createExtrasMenu();
    void createDocksAndToolBars();
    void addDocument(ORVATextDocumentView* document);
    void showDocument(ORVATextDocumentView* document);
    /// Opens the file unless a document has it. Null when it can't be read.
    ORVATextDocumentView* documentForFile(const QString& file);
    void showFindDialog(bool replaceMode);
    ORVAModule* attachedModule() const;

    static ORVATextEditor* _self;

    ORVATabbedWorkspace* _workspace;
    ORVANetwork* _network;
    ORVATextDocumentOutline* _outline;
    ORVAIncrementalFindTool* _findTool;
    ORVATextEditorFindReplaceDialog* _findDialog;
    ORVADiagnosisConsole* _debugOutput;
    QPointer<QDialog> _preferencesDialog;
    QTimer _outlineTimer;
    QTimer _diskCheckTimer;
    bool _checkingDisk = false;
    /// Newest first.
    QStringList _recentFiles;
    QByteArray _geometryWhenClosed;

    QToolBar* _findBar = nullptr;
    QToolBar* _moduleBar = nullptr;
    QLabel* _moduleLabel = nullptr;
    QMenu* _recentMenu = nullptr;
    QMenu* _viewMenu = nullptr;
    QMenu* _windowMenu = nullptr;
    QMenu* _moduleMenu = nullptr;
    QMenu* _moduleWindowsMenu = nullptr;
    QMenu* _moduleFilesMenu = nullptr;
    /// Those that need a document.
    QList<QAction*> _documentActions;
    QAction* _undoAction = nullptr;
    QAction* _redoAction = nullptr;
    QAction* _cutAction = nullptr;
    QAction* _copyAction = nullptr;
    QAction* _closeAction = nullptr;
    /// The documents are listed below it.
    QAction* _windowSeparator = nullptr;
    QAction* _createAction = nullptr;
    QAction* _gotoAction = nullptr;
    QAction* _reloadAction = nullptr;
    QAction* _runAction = nullptr;
    QAction* _validateAction = nullptr;
};
