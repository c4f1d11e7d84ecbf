#pragma once

#include "ORVATree.h"

#include <QObject>
#include <QString>

/// Stands between a menu item and its script command. A child of the item, which the command may delete.
class ORVAScriptMenuItemSignalReceiver : public QObject
{
    Q_OBJECT
public:
    ORVAScriptMenuItemSignalReceiver(QObject* parent, const QString& name, ORVATree* command)
        : QObject(parent), _name(name), _command(command)
    {
    }

signals:
    void menuItemClicked(const QString& name);

public slots:
    void menuItemTriggered(bool) { emit menuItemClicked(QString(_name)); }

private:
    QString _name;
    ORVATreePtr _command;
};
