// Speed of panels: building one with 500 fields, and dragging a slider whose field is observed.
// Each figure stands beside what plain Qt needs for the same widgets in the same run.

#include "ORVANumberField.h"
#include "ORVASliderWidget.h"
#include "PanelBenchmark.h"

#include <cstdio>

namespace {

constexpr int tabs = 5;
constexpr int boxesPerTab = 5;
constexpr int fieldsPerBox = 20;
// 5 tabs of 5 boxes of 20 fields make 500.
constexpr int allFields = tabs * boxesPerTab * fieldsPerBox;
constexpr int observers = 50;
constexpr int dragSteps = 1000;

/// Calls field(number) for every field, and wraps the results in boxes and tabs.
template <class Field, class Wrap> QString nested(Field field, Wrap wrap)
{
    QString all;
    // Runs on through all boxes, while box starts again in each tab: the first field of box 1 in
    // tab 2 has the number (2 * 5 + 1) * 20 = 220.
    int number = 0;
    for (int tab = 0; tab < tabs; ++tab) {
        QString page;
        for (int box = 0; box < boxesPerTab; ++box) {
            QString content;
            for (int i = 0; i < fieldsPerBox; ++i, ++number) {
                content += field(number);
            }
            page += wrap("box", box, content);
        }
        all += wrap("tab", tab, page);
    }
    return all;
}

double timeOfTabs(PanelEnvironment& environment)
{
    const QString content = nested(
        [](int number) { return QStringLiteral("Field parameter%1 {}\n").arg(number); },
        [](const char* kind, int number, const QString& text) {
            // kind is "box" or "tab" from nested(), so its first letter tells them apart. The text
            // is filled in last, as later calls of arg() would also replace a place marker inside
            // it.
            return QStringLiteral("%1 \"Part %2\" {\n%3}\n")
                .arg(QLatin1String(*kind == 'b' ? "Box" : "Category"))
                .arg(number)
                .arg(text);
        });
    return timeOfPanel(environment, allFields, QStringLiteral("TabView { %1 }").arg(content));
}

double timeOfQtTabs()
{
    const auto layout = [](const char* kind, const QString& items) {
        // The two-argument arg() fills both places in one pass, so markers inside items stay as
        // they are.
        return QStringLiteral("<layout class=\"%1\">%2</layout>").arg(QLatin1String(kind), items);
    };
    const auto widget = [](const char* kind, const QString& content) {
        return QStringLiteral("<widget class=\"%1\">%2</widget>").arg(QLatin1String(kind), content);
    };
    const auto item = [](const QString& content) { return QStringLiteral("<item>%1</item>").arg(content); };
    const auto text = [](const char* name, const QString& value) {
        return QStringLiteral("<property name=\"%1\"><string>%2</string></property>").arg(QLatin1String(name), value);
    };
    const QString pages = nested(
        [&](int number) {
            // In a .ui file each child of a layout sits in an item element, so label, editor and
            // the row itself are wrapped.
            return item(widget(
                "QWidget",
                layout(
                    "QHBoxLayout", item(widget("QLabel", text("text", QStringLiteral("Parameter%1:").arg(number)))) +
                                       item(widget(kindOfField(number).qtEditor, QString())))));
        },
        [&](const char* kind, int number, const QString& content) {
            const QString title = QStringLiteral("Part %1").arg(number);
            if (*kind == 'b') {
                return item(widget("QGroupBox", text("title", title) + layout("QVBoxLayout", content)));
            }
            // A tab page stands directly in the QTabWidget, without an item, and carries its title
            // as an attribute rather than a property.
            return widget(
                "QWidget", QStringLiteral("<attribute name=\"title\"><string>%1</string></attribute>").arg(title) +
                               layout("QVBoxLayout", content));
        });
    return timeOfForm(layout("QVBoxLayout", item(widget("QTabWidget", pages))));
}

int notified = 0;

double timeOfDrag(QSlider* slider)
{
    // Pressing and releasing stay outside the clock, so that only the steps are timed.
    slider->setSliderDown(true);
    QElapsedTimer timer;
    timer.start();
    for (int i = 1; i <= dragSteps; ++i) {
        // Multiplies before it divides: with a maximum of 100, step 15 gives 1500 / 1000 = 1,
        // while 15 / 1000 would be 0. The last step lands on the maximum.
        slider->setSliderPosition(i * slider->maximum() / dragSteps);
    }
    const double time = milliseconds(timer);
    slider->setSliderDown(false);
    return time;
}

/// With the mouse, while as many editors as there are observers show the value, and the screen drawn after each step.
void measureDragOnScreen(PanelEnvironment& environment)
{
    // Five columns of 50 / 5 = 10 editors each, under a slider wide enough for the whole drag.
    ORVAWindowControl* window = environment.show(
        QStringLiteral("Vertical { Slider level { name = x w = 1100 } Horizontal { %1 } }")
            .arg(QStringLiteral("Vertical { %1 } ")
                     .arg(QStringLiteral("Field level { slider = yes } ").repeated(observers / 5))
                     .repeated(5)),
        QStringLiteral("Interface { Parameters { Field level { type = Double min = 0 max = 1 } } }"));
    QWidget* slider = window->control(QStringLiteral("x"))->widget();
    int changes = 0;
    window->module()->field(QStringLiteral("level"))->addObserver(&changes, [](void* count, ORVAField*) {
        ++*static_cast<int*>(count);
    });
    QPoint place(5, slider->height() / 2);
    QTest::mousePress(slider, Qt::LeftButton, {}, place);
    QElapsedTimer timer;
    timer.start();
    // One pixel a step leads from 5 to 1005, within the width of 1100.
    for (int i = 0; i < dragSteps; ++i) {
        ++place.rx();
        // A move has no button that caused it, but the left one is held, which makes it a drag.
        QMouseEvent move(QEvent::MouseMove, place, Qt::NoButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(slider, &move);
        // Lets the editors redraw after each step; otherwise Qt would merge the updates of many
        // steps into one.
        QCoreApplication::processEvents();
    }
    // 1000 steps in 2000 ms would be 500 a second.
    std::printf(
        "dragging with %d editors redrawn: %.0f steps a second (%d steps, %d changes)\n", observers,
        dragSteps / milliseconds(timer) * 1000, dragSteps, changes);
    QTest::mouseRelease(slider, Qt::LeftButton, {}, place);
    // The observer holds the address of changes, so the module goes before that variable does.
    window->module()->remove();
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    PanelEnvironment environment;

    std::printf("%d fields in boxes and tabs\n", allFields);
    const double panel = best(5, [&] { return timeOfTabs(environment); });
    const double uiFile = best(5, timeOfQtTabs);
    std::printf("on the screen: panel %.0f ms, .ui file %.0f ms, ratio %.2f\n", panel, uiFile, panel / uiFile);

    ORVAModule* module =
        environment.createModule(QStringLiteral("Interface { Parameters { Field level { type = Double min = 0 max = 1 "
                                                "} } } Window { Slider level { name = x } }"));
    ORVAWindowControl* window = module->showWindow();
    waitUntilPainted(window->widget());
    ORVAField* field = module->field(QStringLiteral("level"));
    for (int i = 0; i < observers; ++i) {
        field->addObserver(&notified, [](void*, ORVAField*) { ++notified; });
    }
    auto* fieldSlider = window->widget()->findChild<ORVASliderWidget*>();
    const double ours = best(5, [&] { return timeOfDrag(fieldSlider); });
    // Taken before QSlider's part, which adds to the same counter. If each of the 1000 steps
    // reaches all 50 observers in five drags, 250,000 / 50 / 5 gives 1000; the 5 must match the
    // count passed to best() above.
    const int perStep = notified / observers / 5;

    QSlider plainSlider;
    // The same range makes both sliders take the same positions.
    plainSlider.setRange(0, fieldSlider->maximum());
    plainSlider.show();
    waitUntilPainted(&plainSlider);
    for (int i = 0; i < observers; ++i) {
        QObject::connect(&plainSlider, &QSlider::valueChanged, [] { ++notified; });
    }
    const double plain = best(5, [&] { return timeOfDrag(&plainSlider); });
    std::printf(
        "%d slider steps with %d observers: %.2f ms (%d notifications), QSlider %.2f ms, ratio %.2f\n", dragSteps,
        observers, ours, perStep, plain, ours / plain);
    window->close();
    measureDragOnScreen(environment);
    return 0;
}
