#pragma once

#include "PanelEnvironment.h"

#include <QBuffer>
#include <QElapsedTimer>
#include <QUiLoader>

/// What benchmarks fill panels with, and Qt forms beside them.
struct FieldKind
{
    const char* type;
    const char* tags;
    const char* qtEditor;
};

// As in the panels of real modules: mostly numbers and texts.
constexpr FieldKind fieldKinds[] = {
    {"Int", "min = 0 max = 100", "QSpinBox"},
    {"Float", "", "QDoubleSpinBox"},
    {"String", "", "QLineEdit"},
    {"Bool", "", "QCheckBox"},
    {"Enum", "items { item a {} item b {} item c {} }", "QComboBox"}};

inline const FieldKind& kindOfField(int number)
{
    return fieldKinds[number % int(std::size(fieldKinds))];
}

inline double milliseconds(const QElapsedTimer& timer)
{
    return double(timer.nsecsElapsed()) / 1e6;
}

template <class Function> double best(int runs, Function function)
{
    double result = 1e9;
    for (int i = 0; i < runs; ++i) {
        result = qMin(result, function());
    }
    return result;
}

inline void waitUntilPainted(QWidget* widget)
{
    if (!QTest::qWaitForWindowExposed(widget)) {
        qFatal("the window does not appear");
    }
    widget->repaint();
}

/// Until a new module's panel is painted. Its window shows the fields parameter0, parameter1 ...
inline double timeOfPanel(PanelEnvironment& environment, int fields, const QString& window)
{
    QString parameters;
    for (int i = 0; i < fields; ++i) {
        const FieldKind& kind = kindOfField(i);
        parameters += QStringLiteral("Field parameter%1 { type = %2 %3 }\n").arg(i).arg(kind.type, kind.tags);
    }
    ORVAModule* module = environment.createModule(
        QStringLiteral("Interface { Parameters { %1 } } Window { %2 }").arg(parameters, window));
    QElapsedTimer timer;
    timer.start();
    waitUntilPainted(module->showWindow()->widget());
    const double time = milliseconds(timer);
    module->remove();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return time;
}

/// Until Qt has painted a form with that layout, as .ui files have it.
inline double timeOfForm(const QString& layout)
{
    QByteArray file =
        QStringLiteral("<ui version=\"4.0\"><class>Form</class><widget class=\"QWidget\">%1</widget></ui>")
            .arg(layout)
            .toUtf8();
    QBuffer buffer(&file);
    buffer.open(QIODevice::ReadOnly);
    QUiLoader loader;
    QElapsedTimer timer;
    timer.start();
    const std::unique_ptr<QWidget> form(loader.load(&buffer));
    form->show();
    waitUntilPainted(form.get());
    return milliseconds(timer);
}
