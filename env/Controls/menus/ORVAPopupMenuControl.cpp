/*
 * Lets scripts change a menu through the names of its items. Both setup() methods end in
 * adoptMenu(), which ties the control's life and signals to the menu: one builds the menu from the
 * control's own tag, the other takes a menu that ORVAMenuCreator has just made. One of them must
 * have run before items are added or the menu is shown. Methods that read or change an item find
 * it through findNamedItem(), which also searches the sub menus, while new items and sub menus are
 * made by ORVAMenuCreator.
 */
#include "ORVAPopupMenuControl.h"

#include "ORVAMenuCreator.h"
#include "ORVAMessage.h"
#include "ORVAScriptMenu.h"
#include "ORVAScriptSignalHandler.h"

#include <QCursor>

void ORVAPopupMenuControl::setup(QWidget* parent)
{
    auto* const menu = new ORVAScriptMenu(parent);
    if (parent) {
        menu->setFont(parent->font());
        menu->setPalette(parent->palette());
    }
    _menu = menu;
    // Fills only this menu; nested sub menus are given controls of their own on the way.
    ORVAMenuCreator::createMenu(menu, _tree, parent, parent, nullptr, nullptr, nullptr, _module, _windowID);
    adoptMenu();
}

// createSubMenu() calls this before the menu has any items. The members are set by hand first,
// because adoptMenu() reads the tree, module, window id and menu.
void ORVAPopupMenuControl::setup(ORVATree* tree, ORVAModule* module, int windowId, QMenu* menu)
{
    _tree = tree;
    _module = module;
    _windowID = windowId;
    _menu = menu;
    _widget = menu;
    registerControl();
    adoptMenu();
}

void ORVAPopupMenuControl::adoptMenu()
{
    // Maps a tag's attribute to the signal that runs it. The signatures are matched as text, so
    // they must change together with the signals of this class.
    static const QMap<QString, QString> commands = {
        {QStringLiteral("showCommand"), QStringLiteral("aboutToShow()")},
        {QStringLiteral("hideCommand"), QStringLiteral("aboutToHide()")},
        {QStringLiteral("itemActivatedCommand"), QStringLiteral("itemActivated(const QString&)")},
    };
    setParent(_menu);
    // QMenu also emits this for items chosen in its sub menus, so the controls of the menus above
    // hear of them too.
    connect(_menu, &QMenu::triggered, this, &ORVAPopupMenuControl::activated);
    connect(_menu, &QMenu::aboutToShow, this, &ORVAPopupMenuControl::aboutToShow);
    connect(_menu, &QMenu::aboutToHide, this, &ORVAPopupMenuControl::aboutToHide);
    if (_module) {
        ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);
    }
}

void ORVAPopupMenuControl::activated(QAction* action)
{
    if (auto* menu = qobject_cast<ORVAScriptMenu*>(_menu.data())) {
        emit itemActivated(menu->nameForAction(action));
    }
}

// Searches this menu first and then the menus at all depths below it, so with a duplicate name the
// item in this menu wins. Returns the menu that holds the item, which removal needs. If nothing is
// found, the action is null and an error is reported.
ORVAScriptMenu* ORVAPopupMenuControl::findNamedItem(const QString& name, QAction*& action)
{
    action = nullptr;
    QList<ORVAScriptMenu*> menus;
    if (_menu) {
        menus = _menu->findChildren<ORVAScriptMenu*>();
        // findChildren() does not include the menu itself, so it is added at the front.
        if (auto* own = qobject_cast<ORVAScriptMenu*>(_menu.data())) {
            menus.prepend(own);
        }
    }
    for (ORVAScriptMenu* menu : qAsConst(menus)) {
        action = menu->actionForName(name);
        if (action) {
            return menu;
        }
    }
    (orvaSemanticError(_tree) << "item not found: ").escaped(name);
    return nullptr;
}

QAction* ORVAPopupMenuControl::item(const QString& name)
{
    QAction* action = nullptr;
    findNamedItem(name, action);
    return action;
}

// --- adding ----------------------------------------------------------------------------------------------------------

ORVAPopupMenuControl* ORVAPopupMenuControl::appendPopupItem(const QString& text, const QString& name)
{
    return insertPopupItem(-1, text, name);
}

ORVAPopupMenuControl* ORVAPopupMenuControl::appendPopupItem(const QString& text)
{
    return insertPopupItem(-1, text, QString());
}

ORVAPopupMenuControl* ORVAPopupMenuControl::insertPopupItem(int index, const QString& text, const QString& name)
{
    return ORVAMenuCreator::createScriptSubMenuForMenu(_menu, text, name, index, _module, _windowID);
}

ORVAPopupMenuControl* ORVAPopupMenuControl::insertPopupItem(int index, const QString& text)
{
    return insertPopupItem(index, text, QString());
}

void ORVAPopupMenuControl::appendItem(const QString& text, const QString& script, const QString& name)
{
    insertItem(-1, text, script, name);
}

void ORVAPopupMenuControl::appendItem(const QString& text, const QString& script)
{
    insertItem(-1, text, script, QString());
}

void ORVAPopupMenuControl::insertItem(int index, const QString& text, const QString& script, const QString& name)
{
    ORVAMenuCreator::createScriptMenuItemForMenu(_menu, text, script, name, index, _module, _windowID);
}

void ORVAPopupMenuControl::insertItem(int index, const QString& text, const QString& script)
{
    insertItem(index, text, script, QString());
}

void ORVAPopupMenuControl::appendSeparator()
{
    // Without an action to stand before, Qt puts the separator at the end.
    insertSeparator(nullptr, QString());
}

void ORVAPopupMenuControl::appendSeparator(const QString& name)
{
    insertSeparator(nullptr, name);
}

void ORVAPopupMenuControl::insertSeparator(QAction* action)
{
    insertSeparator(action, QString());
}

void ORVAPopupMenuControl::insertSeparator(QAction* action, const QString& name)
{
    QAction* const separator = _menu->insertSeparator(action);
    if (name.isEmpty()) {
        return;
    }
    if (auto* menu = qobject_cast<ORVAScriptMenu*>(_menu.data())) {
        menu->addNamedAction(name, separator);
    } else {
        orvaError(metaObject()->className())
            << "trying to set a name for a menu item in a popupmenu that is not scriptable, this should not happen";
    }
}

void ORVAPopupMenuControl::insertSeparator(int index)
{
    insertSeparator(index, QString());
}

void ORVAPopupMenuControl::insertSeparator(int index, const QString& name)
{
    // An index outside the list gives null, which appends. With three items, 1 puts the separator
    // before the second, while 3 or -1 puts it at the end.
    insertSeparator(_menu->actions().value(index), name);
}

// --- items -----------------------------------------------------------------------------------------------------------

bool ORVAPopupMenuControl::hasItem(const QString& name)
{
    // Asking for a missing name also reports an error, because the lookup does so.
    return item(name) != nullptr;
}

bool ORVAPopupMenuControl::isItemChecked(const QString& name)
{
    const QAction* const action = item(name);
    // A missing item counts as not checked; the enabled and visible queries answer false in the
    // same way.
    return action && action->isChecked();
}

void ORVAPopupMenuControl::setItemChecked(const QString& name, bool flag)
{
    if (QAction* action = item(name)) {
        // An item that is not checkable would show no check mark. On an item whose definition made
        // it checkable, a change of state also emits toggled(), and so runs its command or writes
        // its field.
        action->setCheckable(true);
        action->setChecked(flag);
    }
}

bool ORVAPopupMenuControl::isItemEnabled(const QString& name)
{
    const QAction* const action = item(name);
    return action && action->isEnabled();
}

void ORVAPopupMenuControl::setItemEnabled(const QString& name, bool flag)
{
    if (QAction* action = item(name)) {
        action->setEnabled(flag);
    }
}

bool ORVAPopupMenuControl::isItemVisible(const QString& name)
{
    const QAction* const action = item(name);
    return action && action->isVisible();
}

void ORVAPopupMenuControl::setItemVisible(const QString& name, bool flag)
{
    if (QAction* action = item(name)) {
        action->setVisible(flag);
    }
}

void ORVAPopupMenuControl::setItemText(const QString& name, const QString& text)
{
    if (QAction* action = item(name)) {
        action->setText(text);
    }
}

// The second argument is ignored, and a missing item gives an empty string.
QString ORVAPopupMenuControl::itemText(const QString& name, const QString&)
{
    const QAction* const action = item(name);
    return action ? action->text() : QString();
}

void ORVAPopupMenuControl::setItemIcon(const QString& name, const QString& pixmapfile)
{
    if (QAction* action = item(name)) {
        action->setIcon(readPixmap(pixmapfile));
    }
}

void ORVAPopupMenuControl::setItemPixmap(const QString& name, const QString& pixmapfile)
{
    setItemIcon(name, pixmapfile);
}

void ORVAPopupMenuControl::setItemAccel(const QString& name, const QString& accel)
{
    if (QAction* action = item(name)) {
        // Replaces all shortcuts the item had, also when its "accel" tag gave several, with this
        // one sequence.
        action->setShortcut(QKeySequence(accel));
    }
}

void ORVAPopupMenuControl::setItemWhatsThis(const QString& name, const QString& whatsthis)
{
    if (QAction* action = item(name)) {
        action->setWhatsThis(whatsthis);
    }
}

void ORVAPopupMenuControl::removeItem(const QString& name)
{
    QAction* action = nullptr;
    if (ORVAScriptMenu* menu = findNamedItem(name, action)) {
        // The item may be in a sub menu, so the menu that holds it has to remove it, not always
        // this one.
        menu->removeNamedAction(action);
    }
}

void ORVAPopupMenuControl::clearItems()
{
    _menu->clear();
    // clear() removes the entries but leaves the sub menus alive as children of this menu. Direct
    // children are enough, since deeper menus are deleted with their parents. Detaching each one
    // at once keeps findNamedItem() from finding old names in it before it is deleted. The list is
    // a copy, so detaching does not disturb the loop.
    const auto subMenus = _menu->findChildren<QMenu*>(QString(), Qt::FindDirectChildrenOnly);
    for (QMenu* subMenu : subMenus) {
        // One of its commands may be running.
        subMenu->setParent(nullptr);
        subMenu->deleteLater();
    }
}

void ORVAPopupMenuControl::popup()
{
    popup(QCursor::pos());
}

void ORVAPopupMenuControl::popup(const QPoint& pos)
{
    // Returns at once, while the menu is still open; the choice arrives later through activated().
    _menu->popup(pos);
}

#include "moc_ORVAPopupMenuControl.cpp"
