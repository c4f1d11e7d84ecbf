#pragma once

#include "ORVABaseExport.h"

#include <QHash>
#include <QString>
#include <QStringList>

class ORVAField;
class ORVAMacroModule;
class ORVAModule;
class ORVANetwork;
class ORVATree;
class QAction;
class QEvent;
class QMenu;
class QObject;
class QWidget;

/// What the libraries below the IDE ask of it; reached through ORVACoreServices::IDE().
/// Without a main window nothing happens; only showMainWindow() creates one.
class ORVABASE_EXPORT ORVAIDEService
{
public:
    virtual ~ORVAIDEService();

    virtual void processEvents() = 0;
    virtual void refreshGUI() = 0;
    /// Gives the quick-search field the focus and the key event.
    virtual void sendEventToQuickSearch(QEvent* event) = 0;
    /// Opens a window for the macro module's inner network or brings the one it has to front.
    virtual void openNetworkWindow(ORVAMacroModule* module) = 0;
    virtual void closeNetworkWindow(ORVAMacroModule* module) = 0;
    /// Asks about changed networks inside the module, which a reload drops. False when the user wants to keep them.
    virtual bool mayReload(ORVAModule* module) = 0;
    virtual void showNetworkWindow(ORVANetwork* network) = 0;
    /// Restarts the network script of the window that owns this module.
    virtual void activateNetworkWindowOf(ORVAModule* module) = 0;
    /// The first module of this type in an open network or its macros, in the front one if it has any; null without
    /// one.
    virtual ORVAModule* openModule(const QString& type) = 0;
    /// The file may end in "$" and a line number; the module may be null.
    virtual void openInTextEditor(const QString& file, ORVAModule* module) = 0;
    /// In a window of the program's own, for want of a browser. False when nothing is shown.
    virtual bool showHelpPage(const QString& address) = 0;
    virtual QWidget* mainWindow() = 0;
    virtual void restartWithOpenNetworks() = 0;
    virtual bool isActionChecked(const QString& action) = 0;
    virtual void setActionChecked(const QString& action, bool checked) = 0;
    virtual void showMainWindow() = 0;
    /// A popup menu from its definition, owned by the caller; null without an IDE. Actions that were made are entered
    /// into the hash by name, when there is one.
    virtual QMenu* createMenu(
        ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions, ORVAModule* module,
        int id) = 0;
    virtual void fillMenu(
        QMenu* menu, ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions,
        ORVAModule* module, int id) = 0;
    /// The help menu of a panel element, at the mouse.
    virtual void showPopupMenu(ORVATree* element, ORVAModule* module) = 0;
    virtual void runModuleTestWizard(const QStringList& moduleTypes) = 0;
    virtual void showStatusMessage(const QString& text) = 0;
    virtual void showFieldContextMenu(ORVAField* field) = 0;
};

/// Stands in while no IDE is installed: does nothing and returns null or false, and lets every module reload.
class ORVABASE_EXPORT ORVAIDEServiceDefault : public ORVAIDEService
{
public:
    void processEvents() override;
    void refreshGUI() override;
    void sendEventToQuickSearch(QEvent* event) override;
    void openNetworkWindow(ORVAMacroModule* module) override;
    void closeNetworkWindow(ORVAMacroModule* module) override;
    bool mayReload(ORVAModule* module) override;
    void showNetworkWindow(ORVANetwork* network) override;
    void activateNetworkWindowOf(ORVAModule* module) override;
    ORVAModule* openModule(const QString& type) override;
    void openInTextEditor(const QString& file, ORVAModule* module) override;
    bool showHelpPage(const QString& address) override;
    QWidget* mainWindow() override;
    void restartWithOpenNetworks() override;
    bool isActionChecked(const QString& action) override;
    void setActionChecked(const QString& action, bool checked) override;
    void showMainWindow() override;
    QMenu* createMenu(
        ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions, ORVAModule* module,
        int id) override;
    void fillMenu(
        QMenu* menu, ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions,
        ORVAModule* module, int id) override;
    void showPopupMenu(ORVATree* element, ORVAModule* module) override;
    void runModuleTestWizard(const QStringList& moduleTypes) override;
    void showStatusMessage(const QString& text) override;
    void showFieldContextMenu(ORVAField* field) override;
};
