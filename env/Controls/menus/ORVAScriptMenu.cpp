#include "ORVAScriptMenu.h"

#include <QActionEvent>

ORVAScriptMenu::ORVAScriptMenu(QWidget* parent) : QMenu(parent) {}

void ORVAScriptMenu::addNamedAction(const QString& name, QAction* action)
{
    _actions.insert(name, action);
    _names.insert(action, name);
}

void ORVAScriptMenu::removeNamedAction(QAction* action)
{
    removeAction(action);
}

void ORVAScriptMenu::actionEvent(QActionEvent* event)
{
    QMenu::actionEvent(event);
    if (event->type() == QEvent::ActionRemoved) {
        const QString name = _names.take(event->action());
        if (_actions.value(name) == event->action()) {
            _actions.remove(name);
        }
    }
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
