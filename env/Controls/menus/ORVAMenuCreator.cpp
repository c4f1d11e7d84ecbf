/*
 * Turns definition trees into Qt menus. createMenuInternal() decides by tag name what a child
 * becomes, and for a "SubMenu" it goes through createSubMenu(), which calls it again, so nesting
 * in the tree becomes nesting of menus. A Context carries the receiver, tables, module and window
 * id unchanged through this recursion. createActions() has to fill its table before menus with
 * "Action" tags are built, because those look up finished actions by value. Items added by scripts
 * get a small tree made on the spot, so they can use the same handlers and sub menu code.
 */
#include "ORVAMenuCreator.h"

#include "ORVABoolField.h"
#include "ORVADarkColors.h"
#include "ORVAFieldMenuItemSignalReceiver.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAPopupMenuControl.h"
#include "ORVAScriptMenu.h"
#include "ORVAScriptMenuItemSignalReceiver.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVATriggerField.h"

#include <QDir>
#include <QMenuBar>

// Bundles the arguments of one build and owns none of them. The receivers and actions are only
// read, while namedItems is an output that nameItem() fills.
struct ORVAMenuCreator::Context
{
    QObject* receiver;
    const Receivers* receivers;
    const Actions* actions;
    Actions* namedItems;
    ORVAModule* module;
    int windowId;
};

namespace {

ORVATree* attribute(const ORVATree* item, const char* name)
{
    return item->findLocalNoCase(QString::fromLatin1(name));
}

// A null text gives an empty string, so the result of attribute() can be passed in unchecked.
// Without a module the text is used as written.
QString translated(ORVATree* text, ORVAModule* module)
{
    if (!text) {
        return {};
    }
    return module ? module->translate(text) : text->getValue();
}

// An absent or empty tag gives a null icon without a message. An unreadable image is reported, but
// the item is still built. The path is cleaned first, so "a/b/../c.png" is read as "a/c.png".
QIcon readIcon(ORVATree* icon)
{
    if (!icon || icon->getValue().isEmpty()) {
        return {};
    }
    // ".." means the folder above in the text, also where a package's folder is a link.
    const QPixmap pixmap = ORVAFile::readFileAsPixmap(QDir::cleanPath(icon->getValue()));
    if (pixmap.isNull()) {
        orvaSemanticError(icon) << "could not read image";
    }
    return orvaIcon(pixmap);
}

/// The object that the item's "receiver" names, else the default one.
QObject* receiverOf(const ORVATree* item, QObject* defaultReceiver, const ORVAMenuCreator::Receivers* receivers)
{
    ORVATree* const name = attribute(item, "receiver");
    if (!name || !receivers) {
        return defaultReceiver;
    }
    // A name that is not in the table gives null and not the default receiver, so the item stays
    // unconnected instead of calling a slot on the wrong object.
    QObject* const receiver = receivers->value(name->getValue());
    if (!receiver) {
        orvaSemanticError(name) << "Receiver not found";
    }
    return receiver;
}

/// False when there is no such slot; the toolkit then says which.
bool connectToSlot(QAction* action, const char* signal, QObject* receiver, const ORVATree* slot)
{
    // The SLOT() macro puts a "1" before the signature. Here the slot is known only at run time,
    // so that is done by hand: "open()" becomes "1open()".
    return receiver && QObject::connect(action, signal, receiver, ('1' + slot->getValue().toLatin1()).constData());
}

// A name can go to two places: the script menu, where scripts find the item, and the caller's
// table, where a repeated name replaces the earlier entry. Menu bars pass a null menu and so use
// only the table.
void nameItem(QMenu* menu, const ORVATree* item, QAction* action, ORVAMenuCreator::Actions* namedItems)
{
    const ORVATree* const name = attribute(item, "name");
    if (!name) {
        return;
    }
    if (auto* scriptMenu = qobject_cast<ORVAScriptMenu*>(menu)) {
        scriptMenu->addNamedAction(name->getValue(), action);
    }
    if (namedItems) {
        namedItems->insert(name->getValue(), action);
    }
}

} // namespace

// --- menus -----------------------------------------------------------------------------------------------------------

QMenu* ORVAMenuCreator::createMenu(
    ORVATree* tree, QWidget* widget, QObject* receiver, const Receivers* receivers, const Actions* actions,
    Actions* namedItems, ORVAModule* module, int windowId)
{
    return createSubMenu(tree, widget, {receiver, receivers, actions, namedItems, module, windowId}, nullptr);
}

void ORVAMenuCreator::createMenu(
    QMenu* menu, ORVATree* tree, QWidget*, QObject* receiver, const Receivers* receivers, const Actions* actions,
    Actions* namedItems, ORVAModule* module, int windowId)
{
    // The given menu gets no script control here. A caller that wants one attaches it itself, as
    // ORVAPopupMenuControl::setup() does; sub menus below still get theirs from createSubMenu().
    for (ORVATree* item : tree->children()) {
        createMenuInternal(menu, item, {receiver, receivers, actions, namedItems, module, windowId});
    }
}

void ORVAMenuCreator::createMenuBar(
    QMenuBar* menuBar, ORVATree* tree, QWidget* widget, QObject* receiver, const Receivers* receivers,
    const Actions* actions, Actions* namedItems, ORVAModule* module, int windowId)
{
    const Context context = {receiver, receivers, actions, namedItems, module, windowId};
    for (ORVATree* item : tree->children()) {
        createMenuBarInternal(menuBar, item, widget, context);
    }
}

void ORVAMenuCreator::createMenuBarInternal(QMenuBar* menuBar, ORVATree* item, QWidget* widget, const Context& context)
{
    // A bar holds only sub menus; other tags are skipped without a message.
    if (item->getName() != QLatin1String("SubMenu")) {
        return;
    }
    QMenu* const menu = createSubMenu(item, widget, context, nullptr);
    menu->setTitle(translated(item, context.module));
    nameItem(nullptr, item, menuBar->addMenu(menu), context.namedItems);
}

QMenu*
ORVAMenuCreator::createSubMenu(ORVATree* tree, QWidget* widget, const Context& context, ORVAPopupMenuControl** control)
{
    auto* const menu = new ORVAScriptMenu(widget);
    if (widget) {
        menu->setFont(widget->font());
        menu->setPalette(widget->palette());
    }
    if (context.module) {
        // The control makes itself a child of the menu in adoptMenu(), so it needs no other owner
        // and goes away with the menu.
        auto* const menuControl = new ORVAPopupMenuControl;
        menuControl->setup(tree, context.module, context.windowId, menu);
        // Without a module this is never written, so the caller has to start with null.
        if (control) {
            *control = menuControl;
        }
    }
    for (ORVATree* item : tree->children()) {
        createMenuInternal(menu, item, context);
    }
    return menu;
}

void ORVAMenuCreator::createMenuInternal(QMenu* menu, ORVATree* item, const Context& context)
{
    QAction* action = nullptr;
    if (item->getName() == QLatin1String("Separator")) {
        action = menu->addSeparator();
    } else if (item->getName() == QLatin1String("SubMenu")) {
        // Passing the parent menu as the widget makes it the owner and hands down its font and
        // palette. The child searches in ORVAPopupMenuControl, for names and for clearing, rely on
        // this parentage.
        QMenu* const subMenu = createSubMenu(item, menu, context, nullptr);
        subMenu->setTitle(translated(item, context.module));
        action = menu->addMenu(subMenu);
    } else if (item->getName() == QLatin1String("MenuItem")) {
        action = createMenuItem(menu, item, context);
    } else if (item->getName() == QLatin1String("Action")) {
        action = sharedAction(menu, item, context);
    }
    // Null for an unknown tag or a shared action that was not found; there is nothing to name
    // then.
    if (action) {
        nameItem(menu, item, action, context.namedItems);
    }
}

QAction* ORVAMenuCreator::sharedAction(QMenu* menu, ORVATree* item, const Context& context)
{
    if (!context.actions) {
        orvaSemanticError(item) << "No actions available";
        return nullptr;
    }
    QAction* const action = context.actions->value(item->getValue());
    if (!action) {
        orvaSemanticError(item) << "Could not find Action";
        return nullptr;
    }
    // The menu does not take ownership, so one action can stand in several menus and show the same
    // checked and enabled state in all of them.
    menu->addAction(action);
    return action;
}

QAction* ORVAMenuCreator::createMenuItem(QMenu* menu, ORVATree* item, const Context& context)
{
    QAction* const action = menu->addAction(readIcon(attribute(item, "icon")), translated(item, context.module));

    // Fields and commands are looked up only with a module; without one the item can still call a
    // slot.
    ORVATree* const fieldTag = context.module ? attribute(item, "field") : nullptr;
    ORVAField* const field = fieldTag ? context.module->lookupField(fieldTag) : nullptr;
    ORVATree* const checked = attribute(item, "checked");
    auto* const boolField = qobject_cast<ORVABoolField*>(field);
    if (field && !boolField && !qobject_cast<ORVATriggerField*>(field)) {
        orvaSemanticError(fieldTag) << "A menu item needs a Bool or Trigger field";
    }
    // The mere presence of "checked" makes the item checkable, even when its value is false. If
    // there is also a Bool field, the field's value wins.
    const bool isCheckable = checked || boolField;
    // toggled() also fires when code changes the state, so a Bool field that is changed elsewhere
    // runs the item's command too. triggered() fires only when the item is activated.
    const char* const signal = isCheckable ? SIGNAL(toggled(bool)) : SIGNAL(triggered(bool));
    if (isCheckable) {
        // Before anything is connected: opening a panel runs no command.
        action->setCheckable(true);
        // Without a Bool field, "checked" cannot be null here, because one of the two made the
        // item checkable.
        action->setChecked(boolField ? boolField->value() : checked->boolValue());
    }

    // A command takes precedence: the "slot" tag is looked at only when there is no command to
    // run.
    ORVATree* const command = context.module ? attribute(item, "command") : nullptr;
    if (command) {
        ORVATree* const name = attribute(item, "name");
        auto* const receiver =
            new ORVAScriptMenuItemSignalReceiver(action, name ? name->getValue() : QString(), command);
        // The item's signal reaches the script in two steps: it calls the receiver, whose
        // menuItemClicked signal is tied to the command below.
        QObject::connect(action, signal, receiver, SLOT(menuItemTriggered(bool)));
        ORVAScriptSignalHandler::setupSignalHandler(
            receiver, context.module, context.windowId, QStringLiteral("menuItemClicked(const QString&)"), command,
            item);
    } else if (ORVATree* slot = attribute(item, "slot")) {
        connectToSlot(action, signal, receiverOf(item, context.receiver, context.receivers), slot);
    }
    // Qt calls slots in the order of connection, so on a click the command's receiver is called
    // before the field is written. The new receiver sets the check mark once more, but it already
    // matches the field, so this normally signals nothing.
    if (field) {
        auto* const receiver = new ORVAFieldMenuItemSignalReceiver(action, field);
        QObject::connect(action, signal, receiver, SLOT(menuItemTriggered(bool)));
    }

    if (ORVATree* accel = attribute(item, "accel")) {
        // Several shortcuts are separated by a semicolon and a space: "Ctrl+C; Ctrl+Ins" gives
        // two.
        action->setShortcuts(QKeySequence::listFromString(translated(accel, context.module)));
    }
    if (ORVATree* whatsThis = attribute(item, "whatsThis")) {
        action->setWhatsThis(translated(whatsThis, context.module));
    }
    if (ORVATree* enabled = attribute(item, "enabled")) {
        action->setEnabled(enabled->boolValue());
    }
    return action;
}

// --- shared actions --------------------------------------------------------------------------------------------------

void ORVAMenuCreator::createActions(
    ORVATree* tree, QObject* receiver, const Receivers* receivers, Actions* actions, ORVAModule* module)
{
    for (ORVATree* item : tree->children()) {
        const QString text = translated(attribute(item, "text"), module);
        // "text" is required even if "menuText" is there and will be shown instead.
        if (text.isEmpty()) {
            orvaSemanticError(item) << "Action requires at least a text";
            continue;
        }
        ORVATree* const menuText = attribute(item, "menuText");
        auto* const action = new QAction(menuText ? translated(menuText, module) : text, receiver);
        action->setShortcuts(QKeySequence::listFromString(translated(attribute(item, "accel"), module)));
        action->setIcon(readIcon(attribute(item, "icon")));
        if (ORVATree* whatsThis = attribute(item, "whatsThis")) {
            action->setWhatsThis(translated(whatsThis, module));
        }
        if (ORVATree* toolTip = attribute(item, "tooltip")) {
            action->setToolTip(translated(toolTip, module));
        }
        if (ORVATree* statusTip = attribute(item, "statusTip")) {
            action->setStatusTip(translated(statusTip, module));
        }
        if (ORVATree* toggle = attribute(item, "toggle")) {
            // Here the value counts: a "toggle" that is false leaves a plain action, unlike
            // "checked" on a menu item. This must come before the signal is chosen below.
            action->setCheckable(toggle->boolValue());
        }
        ORVATree* const slot = attribute(item, "slot");
        // The plain signal carries no argument, so the slot of an action that is not checkable
        // must take none, while a checkable one can receive the new state.
        const char* const signal = action->isCheckable() ? SIGNAL(toggled(bool)) : SIGNAL(triggered());
        if (!slot || !connectToSlot(action, signal, receiverOf(item, receiver, receivers), slot)) {
            orvaSemanticError(item) << "has not valid slot";
        }
        // An action without a working slot is reported but still entered, so menus can find it.
        actions->insert(item->getValue(), action);
        if (ORVATree* state = attribute(item, "state")) {
            // This comes after the connection, so a true state on a checkable action emits
            // toggled() and tells the slot the starting state. createMenuItem() does it the other
            // way round to keep quiet.
            action->setChecked(state->boolValue());
        }
    }
}

// --- items that scripts add ------------------------------------------------------------------------------------------

QAction* ORVAMenuCreator::createScriptMenuItemForMenu(
    QMenu* menu, const QString& text, const QString& command, const QString& name, int, ORVAModule* module,
    int windowId)
{
    if (!module) {
        return nullptr;
    }
    QAction* const action = menu->addAction(text);
    // The handler expects a definition tag, so the bare command text is wrapped in one.
    const ORVATreePtr commandTree(new ORVATree(QStringLiteral("command"), command));
    auto* const receiver = new ORVAScriptMenuItemSignalReceiver(action, name, commandTree);
    ORVAScriptSignalHandler::setupSignalHandler(
        receiver, module, windowId, QStringLiteral("menuItemClicked(const QString&)"), commandTree, nullptr);
    // With triggered() instead of toggled(), a script that calls setItemChecked() does not set off
    // the item's command.
    QObject::connect(action, &QAction::triggered, receiver, &ORVAScriptMenuItemSignalReceiver::menuItemTriggered);
    if (auto* scriptMenu = qobject_cast<ORVAScriptMenu*>(menu); scriptMenu && !name.isEmpty()) {
        scriptMenu->addNamedAction(name, action);
    }
    return action;
}

ORVAPopupMenuControl* ORVAMenuCreator::createScriptSubMenuForMenu(
    QMenu* menu, const QString& title, const QString& name, int, ORVAModule* module, int windowId)
{
    const ORVATreePtr tree(new ORVATree(QStringLiteral("SubMenu")));
    if (!name.isEmpty()) {
        tree->addTree(QStringLiteral("name"), name);
    }
    ORVAPopupMenuControl* control = nullptr;
    // The tree has no items yet, so no receiver or tables are needed. The call is made for the
    // menu and its script control, through which the script then adds items.
    QMenu* const subMenu = createSubMenu(tree, menu, {nullptr, nullptr, nullptr, nullptr, module, windowId}, &control);
    subMenu->setTitle(title);
    QAction* const action = menu->addMenu(subMenu);
    // createSubMenu() names only the items inside the new menu, so its own entry in the parent is
    // registered here.
    if (auto* scriptMenu = qobject_cast<ORVAScriptMenu*>(menu); scriptMenu && !name.isEmpty()) {
        scriptMenu->addNamedAction(name, action);
    }
    return control;
}
