#pragma once

#include "ORVAControlsExport.h"

#include <QHash>
#include <QMap>
#include <QMenu>

/// A menu whose items have names for scripts. An item that leaves the menu loses its name.
class ORVACONTROLS_EXPORT ORVAScriptMenu : public QMenu
{
    Q_OBJECT
public:
    explicit ORVAScriptMenu(QWidget* parent);

    /// A name given again means the newer item.
    void addNamedAction(const QString& name, QAction* action);
    QAction* actionForName(const QString& name) const { return _actions.value(name); }
    QString nameForAction(QAction* action) const { return _names.value(action); }
    /// These take the item out of the menu and leave it alive.
    void removeNamedAction(QAction* action);
    void removeNamedItem(const QString& name);
    void clearNamedActions();

protected:
    void actionEvent(QActionEvent* event) override;

private:
    QMap<QString, QAction*> _actions;
    QHash<QAction*, QString> _names;
};
