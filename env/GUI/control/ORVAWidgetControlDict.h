#pragma once

#include <QMultiHash>
#include <QString>

class ORVAWidgetControl;

/// The named controls of one window. Of two controls with one name, the later one is found until it goes.
class ORVAWidgetControlDict
{
public:
    explicit ORVAWidgetControlDict(int windowId) : _windowId(windowId) {}

    int windowId() const { return _windowId; }
    void setWindowId(int id) { _windowId = id; }

    void insert(const QString& name, ORVAWidgetControl* control) { _controls.insert(name, control); }
    ORVAWidgetControl* find(const QString& name) const { return _controls.value(name); }
    bool remove(const QString& name, ORVAWidgetControl* control) { return _controls.remove(name, control) > 0; }

private:
    int _windowId;
    QMultiHash<QString, ORVAWidgetControl*> _controls;
};
