#pragma once

#include "PanelEnvironment.h"

#include <QElapsedTimer>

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
