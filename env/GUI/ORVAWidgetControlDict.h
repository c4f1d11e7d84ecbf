#pragma once

#include <QList>
#include <QPair>
#include <QString>

class ORVAWidgetControl;

/// The named controls of one window. Of two controls with one name, the later one is found until it goes.
class ORVAWidgetControlDict
{
public:
    explicit ORVAWidgetControlDict(int windowId) : _windowId(windowId) {}

    int windowId() const { return _windowId; }
    void setWindowId(int id) { _windowId = id; }

    void insert(const QString& name, ORVAWidgetControl* control) { _controls.prepend({name, control}); }
    ORVAWidgetControl* find(const QString& name) const
    {
        for (const auto& entry : _controls) {
            if (entry.first == name) {
                return entry.second;
            }
        }
        return nullptr;
    }
    bool remove(const QString& name, ORVAWidgetControl* control) { return _controls.removeOne({name, control}); }
    QStringList names() const
    {
        QStringList result;
        for (const auto& entry : _controls) {
            result.prepend(entry.first);
        }
        return result;
    }

private:
    int _windowId;
    QList<QPair<QString, ORVAWidgetControl*>> _controls;
};
