#pragma once

#include "ORVAFieldObserver.h"

#include <QAction>
#include <QObject>
#include <QPointer>

class ORVAField;

/// Keeps a menu item and a bool field in step, or touches a trigger field. A child of the item.
class ORVAFieldMenuItemSignalReceiver : public QObject
{
    Q_OBJECT
public:
    ORVAFieldMenuItemSignalReceiver(QAction* item, ORVAField* field);

public slots:
    void menuItemTriggered(bool checked);
    void fieldChanged();

private:
    QPointer<ORVAField> _field;
    QAction* _item;
    ORVAFieldObserver _observer;
};
