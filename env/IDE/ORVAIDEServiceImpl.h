#pragma once

#include "ORVAIDEExport.h"
#include "ORVAIDEService.h"

/// What the libraries below the IDE ask of it.
class ORVAIDE_EXPORT ORVAIDEServiceImpl : public ORVAIDEService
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
