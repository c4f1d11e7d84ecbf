#pragma once

#include "ORVAAutoSave.h"
#include "ORVAIDEExport.h"

#include <functional>
#include <QHash>
#include <QMainWindow>
#include <QPointer>

class ORVAGLNetworkView;
class ORVAHelpWindow;
class ORVAMacroModule;
class ORVAModule;
class ORVANetwork;
class ORVANetworkWindow;
class ORVAQuickSearch;
class ORVAStatusBar;
class ORVATabbedWorkspace;
class ORVATree;
class QDockWidget;
class QMenu;
class QUrl;

/// The window of the network editor. Menus, tool bars and their actions come from the global definition tree; the
/// actions call the slots here.
class ORVAIDE_EXPORT ORVAIDEMainWindow : public QMainWindow
{
    Q_OBJECT
public:
    ORVAIDEMainWindow();
    ~ORVAIDEMainWindow() override;

    /// Null when no network is open.
    ORVANetworkWindow* activeNetworkWindow() const;
    QList<ORVANetworkWindow*> networkWindows() const;
    ORVANetworkWindow* windowOfNetwork(const ORVANetwork* network) const;
    void showNetworkWindow(ORVANetworkWindow* window);
    void openInnerNetwork(ORVAMacroModule* macro);

    QStringList recentFiles() const;
    /// Toggle actions by the names that the definition gives them.
    QAction* action(const QString& name) const { return _actions.value(name); }
    ORVAQuickSearch* quickSearch() const { return _quickSearch; }
    /// What the menus' definitions can name as receivers.
    const QHash<QString, QObject*>& receivers() const { return _receivers; }
    const QHash<QString, QAction*>& actions() const { return _actions; }

    /// Offers what a program that did not end in order left behind, of all networks or of one file. False unless the
    /// user takes it.
    bool offerLostDocuments(const QString& file = QString());
    /// Asks about each changed network and text, and closes them all unless the user cancels. Names the networks'
    /// files.
    bool closeAllDocuments(QStringList* files = nullptr);
    /// Asks about each changed inner network of the macro module, or of all, and closes them unless the user cancels.
    bool closeChangedNetworksInside(const ORVAMacroModule* module);
    /// Takes the entries that work on the selection out of a module's menu, unless the module is part of that.
    void adaptModuleMenu(QMenu* menu, ORVAModule* module) const;
    /// False, with a message, when there is no such page.
    bool showHelpPage(const QUrl& page);

signals:
    void recentFilesChanged();

public slots:
    // --- files ---
    void newNetwork();
    void openNetwork();
    /// False, with a message, when the file is missing or damaged.
    bool openNetworkFile(const QString& file);
    void saveNetwork();
    void saveNetworkAs();
    void closeNetwork();
    void restart();
    void quit();

    // --- editing the active network ---
    void undo();
    void redo();
    void cut();
    void copy();
    void paste();
    void duplicate();
    void removeSelection();
    void selectAll();
    void invertSelection();
    void addModule(const QString& name);
    void runNetworkScript();

    // --- the view ---
    void zoomIn();
    void zoomOut();
    void zoomNormal();
    void showAll();
    void showSelection();
    /// Hands what the view menu has ticked to all network views, and remembers it.
    void applyViewSwitches();

    // --- panels ---
    void setDebugWidgets(bool on);
    void showWidgetExplorer();
    /// Open panels, too, become windows of their own, or children of this one again.
    void setPanelsIndependent(bool on);

    // --- the program ---
    void showMessages(bool visible);
    void showTextEditor();
    void openTextFile();
    void showScreenshotGallery();
    void showWelcome();
    void showModuleHelp();
    void showDocumentation();
    void showUserDocumentation();
    void showLanguageReference();
    void showScriptingReference();
    void reloadDefinitions();
    void findModule();
    void about();
    void showStatus(const QString& text, int milliseconds = 0);

protected:
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void createMenus();
    void fillModulesMenu();
    void fillRecentMenu();
    void addGenres(QMenu* menu, ORVATree* genres);
    void addWindow(ORVANetworkWindow* window);
    void windowActivated(QWidget* window);
    void updateActions();
    void showNetworkMenu();
    void messagesToggled();
    /// Null unless the file is open as a document.
    ORVANetworkWindow* windowOfFile(const QString& path) const;
    /// Fills an unused window, or a new one, which is shown when something has come of it. Returns what `fill` did.
    bool openDocument(const std::function<bool(ORVANetworkWindow*)>& fill);
    void recover(const ORVAAutoSave::LostDocument& lost);
    /// Asks about each that was changed, and closes none: whoever cancels at the last loses nothing of the first.
    bool askToSave(const QList<QPointer<ORVANetworkWindow>>& windows);
    void addRecentFile(const QString& file);
    /// The innermost open network that the module is part of.
    void saveDocumentOf(ORVAModule* module);
    ORVAGLNetworkView* activeView() const;
    ORVANetwork* activeNetwork() const;

    ORVATabbedWorkspace* _workspace;
    ORVAQuickSearch* _quickSearch;
    QDockWidget* _messages;
    ORVAStatusBar* _statusBar;
    QHash<QString, QObject*> _receivers;
    QHash<QString, QAction*> _actions;
    QHash<QString, QAction*> _namedItems;
    QPointer<QWidget> _welcome;
    QPointer<ORVAHelpWindow> _help;
    QPointer<QWidget> _gallery;
};
