#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAModuleWindowController.h"
#include "ORVAWidgetControlDict.h"
#include "ORVAWindowInfo.h"

#include <memory>
#include <vector>

class ORVAModule;

/// Builds and shows a module's windows, and knows their named controls.
class ORVAGUICORE_EXPORT ORVAModuleWindowControllerImpl : public ORVAModuleWindowController
{
public:
    explicit ORVAModuleWindowControllerImpl(ORVAModule* module);
    ~ORVAModuleWindowControllerImpl() override;

    int windowIdForWidgetControl(ORVAWidgetControl* control) override;
    ORVAWidgetControl* controlDebug(const QString& name) override;
    ORVAWidgetControl* controlForWindowID(const QString& name, int windowId) override;
    void registerControl(const QString& name, ORVAWidgetControl* control, int windowId) override;
    void deregisterControl(const QString& name, ORVAWidgetControl* control, int windowId) override;
    int currentWindowID() override;
    int setCurrentWindowID(int windowId) override;
    bool isOpen(int windowId) override;
    int newWindowID() override;
    void deleteWindowID(int windowId) override;
    void closeAllWindows() override;
    void reshowClosedWindows() override;
    ORVAWindowControl*
    showWindowForTree(const QString& name, ORVATree* tree, int windowFlags, QWidget* parent) override;
    ORVAWindowControl* createWindowForTree(
        const QString& name, ORVATree* tree, bool& newlyBuilt, int windowFlags, QWidget* parent) override;
    QWidget* widgetForWidgetControl(ORVAWidgetControl* control) override;
    QWidget* widgetForWindowControl(ORVAWindowControl* window) override;
    void restoreWindowInfos(ORVATree* tree) override;
    void storeWindowInfos(ORVATree* tree) override;
    void clearWindowInfos() override;
    void windowClosing(ORVAWindowControl* window) override;
    int execModalDialog(ORVAWindowControl* window, const QString& title) override;
    void closeWindow(ORVAWindowControl* window) override;
    ORVAWindowControl* currentWindow() override;
    bool knowsControl(const QString& tag) override;

    /// One dictionary for each window with named controls.
    const std::vector<ORVAWidgetControlDict>& windowControls() const { return _dictionaries; }

private:
    ORVAWidgetControlDict* dictionary(int windowId);
    ORVAWindowInfo* windowInfo(const QString& name);
    static void showWindow(ORVAWindowControl* window, bool newlyBuilt);

    std::vector<std::shared_ptr<ORVAWindowInfo>> _infos;
    int _currentWindowID = 0;
    int _lastWindowID = 0;
    std::vector<ORVAWidgetControlDict> _dictionaries;
    ORVAModule* _module;
};
