#pragma once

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
    ~ORVAFieldMenuItemSignalReceiver() override;

public slots:
    void menuItemTriggered(bool checked);
    void fieldChanged();

private:
    static void fieldChangedCB(void* receiver, ORVAField* field);

    QPointer<ORVAField> _field;
    QAction* _item;
};
