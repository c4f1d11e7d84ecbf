#pragma once

#include "ORVAControlsExport.h"

#include <QHash>
#include <QString>

class ORVAModule;
class ORVAPopupMenuControl;
class ORVATree;
class QAction;
class QMenu;
class QMenuBar;
class QObject;
class QWidget;

/// Makes menus, menu bars and shared actions from their definitions.
///
/// Items call a slot of a receiver, run a script command of the module, or follow one of its fields. With a module
/// every menu also gets a script control. The tables may be null.
class ORVACONTROLS_EXPORT ORVAMenuCreator
{
public:
    using Receivers = QHash<QString, QObject*>;
    using Actions = QHash<QString, QAction*>;

    /// A menu owned by the widget, with its font and palette.
    static QMenu* createMenu(
        ORVATree* tree, QWidget* widget, QObject* receiver, const Receivers* receivers = nullptr,
        const Actions* actions = nullptr, Actions* namedItems = nullptr, ORVAModule* module = nullptr,
        int windowId = 0);
    /// Adds items to an existing menu.
    static void createMenu(
        QMenu* menu, ORVATree* tree, QWidget* widget, QObject* receiver, const Receivers* receivers = nullptr,
        const Actions* actions = nullptr, Actions* namedItems = nullptr, ORVAModule* module = nullptr,
        int windowId = 0);
    static void createMenuBar(
        QMenuBar* menuBar, ORVATree* tree, QWidget* widget, QObject* receiver, const Receivers* receivers = nullptr,
        const Actions* actions = nullptr, Actions* namedItems = nullptr, ORVAModule* module = nullptr,
        int windowId = 0);
    /// Fills the table with shared actions, which the receiver owns.
    static void createActions(
        ORVATree* tree, QObject* receiver, const Receivers* receivers, Actions* actions, ORVAModule* module = nullptr);

    /// These append, whatever the index. Null without a module.
    static QAction* createScriptMenuItemForMenu(
        QMenu* menu, const QString& text, const QString& command, const QString& name, int index, ORVAModule* module,
        int windowId);
    static ORVAPopupMenuControl* createScriptSubMenuForMenu(
        QMenu* menu, const QString& title, const QString& name, int index, ORVAModule* module, int windowId);

private:
    struct Context;
    static QMenu*
    createSubMenu(ORVATree* tree, QWidget* widget, const Context& context, ORVAPopupMenuControl** control);
    static void createMenuInternal(QMenu* menu, ORVATree* item, const Context& context);
    static void createMenuBarInternal(QMenuBar* menuBar, ORVATree* item, QWidget* widget, const Context& context);
    static QAction* createMenuItem(QMenu* menu, ORVATree* item, const Context& context);
    static QAction* sharedAction(QMenu* menu, ORVATree* item, const Context& context);
};
