// showpanel FILE.def PICTURE.png [STEP ...]
//
// Opens the window of the module that is defined in the file and named like it, does the steps, prints where the named
// controls stand and what the fields hold, and saves a picture of the window. Steps:
//
//     field=value      sets a field of the module
//     @control         clicks on a control
//     @control=text    gives a control the focus and types
//     +seconds         leaves the panel to whoever sits at the display
//
// A display is needed: tools/with-display build/dev/tests/showpanel ...

#include "../../Controls/tests/PanelEnvironment.h"
#include "sceneBridgeGUI.h"

#include <cstdio>
#include <QFileInfo>
#include <QTimer>

namespace {

void print(const QString& text)
{
    std::puts(qPrintable(text));
}

/// Null for a container that has no place to type in.
QWidget* partForKeys(QWidget* widget)
{
    if (widget->focusPolicy() != Qt::NoFocus) {
        return widget;
    }
    const auto parts = widget->findChildren<QWidget*>();
    const auto found =
        std::find_if(parts.begin(), parts.end(), [](QWidget* part) { return part->focusPolicy() != Qt::NoFocus; });
    return found == parts.end() ? nullptr : *found;
}

bool doStep(ORVAModule* module, ORVAWindowControl* window, const QString& step)
{
    if (step.startsWith(QLatin1Char('+'))) {
        QEventLoop loop;
        QTimer::singleShot(1000 * step.midRef(1).toInt(), &loop, &QEventLoop::quit);
        loop.exec();
        return true;
    }
    const QString name = step.section(QLatin1Char('='), 0, 0);
    const QString value = step.section(QLatin1Char('='), 1);
    if (!step.startsWith(QLatin1Char('@'))) {
        ORVAField* field = module->lookupField(name);
        if (field) {
            field->setStringValue(value);
        }
        return field;
    }
    ORVAWidgetControl* control = window->control(name.mid(1));
    QWidget* widget = control && control->widget() ? partForKeys(control->widget()) : nullptr;
    if (!widget) {
        return false;
    }
    widget->setFocus();
    if (step.contains(QLatin1Char('='))) {
        QTest::keyClicks(widget, value);
        QTest::keyClick(widget, Qt::Key_Return);
    } else {
        QTest::mouseClick(widget, Qt::LeftButton);
    }
    return true;
}

void printControls(const QWidget* window)
{
    const auto controls = window->findChildren<ORVAWidgetControl*>();
    for (ORVAWidgetControl* control : controls) {
        const QWidget* widget = control->widget();
        if (control->getName().isEmpty() || !widget) {
            continue;
        }
        const QPoint place = widget->mapTo(window, QPoint(0, 0));
        print(QStringLiteral("%1 %2 at %3 %4 size %5 %6 hint %7 %8%9%10")
                  .arg(control->getType(), control->getName())
                  .arg(place.x())
                  .arg(place.y())
                  .arg(widget->width())
                  .arg(widget->height())
                  .arg(widget->sizeHint().width())
                  .arg(widget->sizeHint().height())
                  .arg(
                      widget->isEnabled() ? QString() : QStringLiteral(" disabled"),
                      widget->isVisible() ? QString() : QStringLiteral(" hidden")));
    }
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    if (argc < 3) {
        std::fputs("usage: showpanel FILE.def PICTURE.png [STEP ...]\n", stderr);
        return 1;
    }
    InvInitToolkit();
    PanelEnvironment environment;
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(
        QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/OrvaModules/std/scene/nodes.def"), true, false);
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(QFileInfo(argv[1]).absoluteFilePath(), true, false);
    ORVAModule* module = environment.network().createModule(QFileInfo(argv[1]).completeBaseName());
    const QPointer<ORVAWindowControl> window = module ? module->showWindow() : nullptr;
    if (!window || !QTest::qWaitForWindowExposed(window->widget())) {
        print(environment.takeMessages());
        return 1;
    }
    for (int i = 3; i < argc; ++i) {
        if (!doStep(module, window, QString::fromLocal8Bit(argv[i]))) {
            print(QStringLiteral("impossible: ") + QString::fromLocal8Bit(argv[i]));
        }
        QTest::qWait(50);
        if (!window) {
            print(QStringLiteral("the window was closed"));
            return 1;
        }
    }
    printControls(window->widget());
    for (ORVAField* field : module->parameterFields()) {
        print(field->getName() + QStringLiteral(" = ") + field->stringValue());
    }
    print(environment.takeMessages());
    return window->widget()->grab().save(QString::fromLocal8Bit(argv[2])) ? 0 : 1;
}
