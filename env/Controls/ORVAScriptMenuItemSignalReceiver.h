#pragma once

#include "ORVATree.h"

#include <QObject>
#include <QString>

/// Stands between a menu item and its script command. A child of the menu.
class ORVAScriptMenuItemSignalReceiver : public QObject
{
    Q_OBJECT
public:
    ORVAScriptMenuItemSignalReceiver(QObject* parent, const QString& name, ORVATree* command) :
        QObject(parent), _name(name), _command(command)
    {
    }

signals:
    void menuItemClicked(const QString& name);

public slots:
    void menuItemTriggered(bool) { emit menuItemClicked(_name); }

private:
    QString _name;
    ORVATreePtr _command;
};
