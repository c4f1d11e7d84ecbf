/*
 * Keeps a menu's actions findable by name through two maps that mirror each other, from name to
 * action and back.
 */
#include "ORVAScriptMenu.h"

ORVAScriptMenu::ORVAScriptMenu(QWidget* parent) : QMenu(parent) {}

void ORVAScriptMenu::addNamedAction(const QString& name, QAction* action)
{
    _actions.insert(name, action);
    _names.insert(action, name);
}

void ORVAScriptMenu::removeNamedAction(QAction* action)
{
    const QString name = _names.take(action);
    // A later action may have taken over the name; then its entry must stay.
    if (_actions.value(name) == action) {
        _actions.remove(name);
    }
    removeAction(action);
}

void ORVAScriptMenu::removeNamedItem(const QString& name)
{
    if (QAction* action = actionForName(name)) {
        removeNamedAction(action);
    }
}

void ORVAScriptMenu::clearNamedActions()
{
    _actions.clear();
    _names.clear();
}

#include "moc_ORVAScriptMenu.cpp"
