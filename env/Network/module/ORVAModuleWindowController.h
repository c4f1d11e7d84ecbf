#pragma once

class ORVATree;
class ORVAWidgetControl;
class ORVAWindowControl;
class QString;
class QWidget;

/// The windows and named panel controls of one module.
///
/// The control framework supplies it through ORVAModule::setModuleCreateWindowControllerCB; the module owns it.
/// Window ids are positive, one per built window; 0 means no window.
class ORVAModuleWindowController
{
public:
    virtual ~ORVAModuleWindowController() = default;

    virtual int windowIdForWidgetControl(ORVAWidgetControl* control) = 0;
    /// A control of that name in any window.
    virtual ORVAWidgetControl* controlDebug(const QString& name) = 0;
    virtual ORVAWidgetControl* controlForWindowID(const QString& name, int windowId) = 0;
    virtual void registerControl(const QString& name, ORVAWidgetControl* control, int windowId) = 0;
    virtual void deregisterControl(const QString& name, ORVAWidgetControl* control, int windowId) = 0;
    virtual int currentWindowID() = 0;
    /// Returns the previous id.
    virtual int setCurrentWindowID(int windowId) = 0;
    virtual bool isOpen(int windowId) = 0;
    virtual int newWindowID() = 0;
    virtual void deleteWindowID(int windowId) = 0;
    virtual void closeAllWindows() = 0;
    virtual void reshowClosedWindows() = 0;
    virtual ORVAWindowControl*
    showWindowForTree(const QString& name, ORVATree* tree, int windowFlags, QWidget* parent) = 0;
    virtual ORVAWindowControl*
    createWindowForTree(const QString& name, ORVATree* tree, bool& newlyBuilt, int windowFlags, QWidget* parent) = 0;
    virtual QWidget* widgetForWidgetControl(ORVAWidgetControl* control) = 0;
    virtual QWidget* widgetForWindowControl(ORVAWindowControl* window) = 0;
    virtual void restoreWindowInfos(ORVATree* tree) = 0;
    virtual void storeWindowInfos(ORVATree* tree) = 0;
    virtual void clearWindowInfos() = 0;
    virtual void windowClosing(ORVAWindowControl* window) = 0;
    virtual int execModalDialog(ORVAWindowControl* window, const QString& title) = 0;
    virtual void closeWindow(ORVAWindowControl* window) = 0;
    virtual ORVAWindowControl* currentWindow() = 0;
    /// Panels can have a control with that tag.
    virtual bool knowsControl(const QString& tag) = 0;
};
