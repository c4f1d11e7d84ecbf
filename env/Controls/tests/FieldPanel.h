#pragma once

#include "ActiveWindow.h"
#include "PanelEnvironment.h"

/// Without what the offscreen platform says about every menu and dialog.
inline QString takeOwnMessages()
{
    static const QRegularExpression ofPlatform(QStringLiteral(".*This plugin does not support.*\n?"));
    return NetworkEnvironment::takeMessages().remove(ofPlatform);
}

/// What observers of a field are told: its values, those of the user marked.
class Arrivals
{
public:
    explicit Arrivals(ORVAField* field) : _field(field) { field->addObserver(this, changed); }
    ~Arrivals()
    {
        if (_field) {
            _field->removeObserver(this);
        }
    }
    Arrivals(const Arrivals&) = delete;
    Arrivals& operator=(const Arrivals&) = delete;

    int count() const { return _values.size(); }
    QString text() const { return _values.join(QLatin1Char('|')); }

private:
    static void changed(void* self, ORVAField* field)
    {
        static_cast<Arrivals*>(self)->_values.append(
            (field->isChangedFromGUI() ? QStringLiteral("user ") : QString()) + field->stringValue());
    }

    QPointer<ORVAField> _field;
    QStringList _values;
};

/// One module with a field of every kind, and the panels that tests give it.
class FieldPanel
{
public:
    /// Opens a panel in place of the last one. The control named "x", null without one.
    ORVAWidgetControl*
    open(const QString& tags, int flags = ORVAModule::DefaultWindowFlags, const QString& moreOfModule = QString())
    {
        close();
        NetworkEnvironment::takeMessages();
        _module = _environment.createModule(
            interface() + QStringLiteral("Window { Vertical { %1 } } %2").arg(tags, moreOfModule));
        _window = _module->showWindow(QString(), flags);
        if (!_window) {
            return nullptr;
        }
        return becomesActive(_window->widget()) ? control("x") : nullptr;
    }

    void close()
    {
        if (_module) {
            _module->remove();
        }
    }

    /// Another module beside the one with the panels.
    ORVAModule* createModule(const QString& body) { return _environment.createModule(body); }

    ORVAModule* module() { return _module; }
    ORVAWindowControl* window() { return _window; }
    ORVAField* field(const char* name) { return _module->field(QString::fromLatin1(name)); }
    ORVAWidgetControl* control(const char* name) { return _window->control(QString::fromLatin1(name)); }

    /// The control's widget or the first one of that class in it.
    template <class Widget> static Widget* part(ORVAWidgetControl* control)
    {
        auto* const widget = qobject_cast<Widget*>(control->widget());
        return widget ? widget : control->widget()->findChild<Widget*>();
    }

private:
    static QString interface()
    {
        return QStringLiteral(R"(
            Interface { Parameters {
                Field text { type = String value = "some words" }
                Field empty { type = String }
                Field ticks { type = String value = "10" }
                Field list { type = String value = "x,,y" }
                Field count { type = Int value = 12 min = 0 max = 40 }
                Field free { type = Int value = 9 }
                Field unset { type = Int }
                Field real { type = Double value = 123456.789 }
                Field level { type = Float value = 0.25 min = 0 max = 1 }
                Field upper { type = Float value = 0.75 min = 0 max = 1 }
                Field on { type = Bool value = yes }
                Field held { type = Bool }
                Field mode { type = Enum items {
                    item nearest {} item linear { title = "Smooth" } item other { title = "Smooth" } } }
                Field go { type = Trigger }
                Field color { type = Color value = "0.1234567 0.5 0" }
                Field vector { type = Vec3f value = "10 20.12345 -3" }
                Field plane { type = Plane value = "0 0 1 4" }
                Field turned { type = Rotation value = "0 0 1 1.5" }
            } Inputs { Field scene { type = SoNode } } })");
    }

    PanelEnvironment _environment;
    QPointer<ORVAModule> _module;
    QPointer<ORVAWindowControl> _window;
};
