#include "../../Controls/tests/PanelEnvironment.h"
#include "ORVAFieldControl.h"
#include "ORVASimpleWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"

#include <cmath>
#include <QLabel>
#include <QMimeData>
#include <QSignalSpy>
#include <QStyle>

namespace {

/// Where the part of a field's row stands in the window: 0 is the title, 1 the editor.
int leftOf(ORVAWindowControl* window, const char* control, int part)
{
    auto* field = qobject_cast<ORVAFieldControl*>(window->control(QString::fromLatin1(control)));
    return field->getWidget(part)->mapTo(window->widget(), QPoint(0, 0)).x();
}

int widthOf(ORVAWindowControl* window, const char* control)
{
    return window->control(QString::fromLatin1(control))->widget()->width();
}

/// A label with a size hint of its own, so that the same numbers come out with every font.
class Plate : public QLabel
{
public:
    using QLabel::QLabel;
    QSize sizeHint() const override { return {80, 20}; }
    QSize minimumSizeHint() const override { return {10, 10}; }
};

class PlateControl : public ORVASimpleWidgetControl
{
public:
    void setup(QWidget* parent) override { _widget = new Plate(parent); }
    void setSizeHint(const QSize& size) override { preferred = size; }
    QSize preferred;

    using ORVASimpleWidgetControl::readPixmap;
    using ORVASimpleWidgetControl::updateMaxSize;
};

/// What the tags of a control made of it.
QString describe(PlateControl* control)
{
    const QWidget* widget = control->widget();
    const QSizePolicy policy = widget->sizePolicy();
    const auto size = [](const QSize& value) { return QStringLiteral("%1x%2").arg(value.width()).arg(value.height()); };
    return QStringLiteral("%1 %2 policy %3 %4 expand %5 %6 stretch %7 min %8 max %9")
               .arg(widget->isHidden() ? "hidden" : "shown", widget->isEnabled() ? "enabled" : "disabled")
               .arg(policy.horizontalPolicy())
               .arg(policy.verticalPolicy())
               .arg(control->expandX())
               .arg(control->expandY())
               .arg(policy.horizontalStretch())
               .arg(size(widget->minimumSize()), size(widget->maximumSize())) +
           (control->preferred.isValid() ? QStringLiteral(" preferred ") + size(control->preferred) : QString());
}

class Factory : public ORVAWidgetControlFactory
{
public:
    using ORVAWidgetControlFactory::addWidgetControls;
};

} // namespace

class TestPanels : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init() { _environment->takeMessages(); }
    void cleanup() { _environment->network().clear(); }

    void sharedGroupsAlignColumnsToThePixel_data();
    void sharedGroupsAlignColumnsToThePixel();
    void groupsOfEnclosingControlsAreRefused();
    void commonTagsAct_data();
    void commonTagsAct();
    void expressionsSwitchControls();
    void scalesMultiply();
    void commandsSeeTheirControl();
    void newerControlOfANameStaysFound();
    void stylesDefineControlTypes();
    void stylesBringTheirQtStyle();
    void staticTagsActAndMakeNoWidget();
    void pluginsBringControls();
    void controlsArePictured();
    void textsAreTrimmed();
    void dropsAndResizesRunCommands();

private:
    PlateControl*
    plate(const QString& tags, const QString& around = QStringLiteral("Vertical { Empty { w = 50 h = 20 } %1 }"));

    std::unique_ptr<PanelEnvironment> _environment;
};

void TestPanels::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
    QVERIFY(orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA")));
    ORVAWidgetControlFactory::addWidgetControlCreator(
        QStringLiteral("Plate"), new ORVAWidgetControlCreator<PlateControl>);
}

PlateControl* TestPanels::plate(const QString& tags, const QString& around)
{
    ORVAWindowControl* window = _environment->show(
        around.arg(QStringLiteral("Plate { name = x %1 }").arg(tags)),
        QStringLiteral("Interface { Parameters { Field on { type = Bool value = yes } Field off { type = Bool } } }"));
    return window ? static_cast<PlateControl*>(window->control(QStringLiteral("x"))) : nullptr;
}

void TestPanels::sharedGroupsAlignColumnsToThePixel_data()
{
    QTest::addColumn<QString>("scale");
    QTest::newRow("plain") << "1";
    QTest::newRow("large") << "1.7";
}

void TestPanels::sharedGroupsAlignColumnsToThePixel()
{
    QFETCH(QString, scale);
    orvaPrefs->setVariable(QStringLiteral("GlobalScaleFactor"), scale);
    ORVAWindowControl* window = _environment->show(
        QStringLiteral(R"(
        Vertical {
            Box One {
                labelAlignGroup = labels
                Field a { name = a }
                Field twoWords { name = b visibleOn = shown }
            }
            Horizontal {
                Box Two {
                    labelAlignGroup = labels
                    Field aTitleThatIsMuchLonger { name = c visibleOn = shown }
                    Box Inner { labelAlignGroup = labels Field text { name = d } }
                }
                Label other { alignGroupX = right name = e }
            }
            Horizontal { Empty { expandX = yes } Label "a longer text" { alignGroupX = right name = f } }
        })"),
        QStringLiteral(R"(Interface { Parameters {
            Field a { type = Int } Field twoWords { type = Float } Field aTitleThatIsMuchLonger { type = String }
            Field text { type = String } Field shown { type = Bool value = yes } } })"));
    orvaPrefs->setVariable(QStringLiteral("GlobalScaleFactor"), QStringLiteral("1"));
    QVERIFY(window);

    const auto columnWidth = [&](const char* control) {
        return leftOf(window, control, 1) - leftOf(window, control, 0);
    };
    for (const bool shown : {true, false, true}) {
        window->module()->field(QStringLiteral("shown"))->setStringValue(shown ? "yes" : "no");
        QTest::qWait(20);
        QCOMPARE(window->control(QStringLiteral("c"))->isVisible(), shown);
        QCOMPARE(columnWidth("d"), columnWidth("a"));
        QCOMPARE(leftOf(window, "a", 0), leftOf(window, "c", 0));
        if (shown) {
            QCOMPARE(leftOf(window, "b", 1), leftOf(window, "a", 1));
            QCOMPARE(leftOf(window, "c", 1), leftOf(window, "a", 1));
        }
        QCOMPARE(widthOf(window, "e"), widthOf(window, "f"));
    }
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestPanels::groupsOfEnclosingControlsAreRefused()
{
    PlateControl* control = plate(
        QStringLiteral("alignGroupX = outer alignGroupY = own"),
        QStringLiteral("Vertical { alignGroupX = outer Box { Vertical { %1 } } }"));
    QVERIFY(control);
    QVERIFY(control->alignGroupX() != QStringLiteral("outer"));
    QVERIFY(control->alignGroupY() != QStringLiteral("own"));
    const QString messages = _environment->takeMessages();
    QVERIFY2(
        messages.contains(QStringLiteral("Control cannot have the same alignGroupX as its parent: outer")),
        qPrintable(messages));
}

void TestPanels::commonTagsAct_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* tags, const char* expected) { QTest::newRow(tags) << tags << expected; };
    row("", "shown enabled policy 5 5 expand 0 0 stretch 0 min 0x0 max 16777215x16777215");
    row("expandX = Fixed expandY = no", "policy 0 0 expand 1 0");
    row("expandX = yes expandY = nonsense", "policy 7 0 expand 1 1");
    row("scale = 1 stretchX = 3", "stretch 4");
    row("w = 100", "min 100x0 max 16777215x16777215 preferred 100x20");
    row("pw = 100 ph = 50", "min 0x0 max 16777215x16777215 preferred 100x50");
    row("w = wide", "min 0x0 max 16777215x16777215 preferred 0x20");
    row("mw = 30 mh = 40 maxw = 50 maxh = 60", "min 30x40 max 50x60");
    row("fw = 33 scale = 1", "min 40x0 max 40x16777215");
    row("visible = no", "hidden enabled");
    row("visible = no visibleOn = on", "shown");
    row("visibleOn = \"on && off\"", "hidden");
    row("enabled = no", "shown disabled");
    row("enabled = no dependsOn = on", "enabled");
    row("dependsOn = \"!on\"", "disabled");
    row("dependsOn = \"on &&\"", "enabled");
}

void TestPanels::commonTagsAct()
{
    QFETCH(QString, tags);
    QFETCH(QString, expected);
    PlateControl* control = plate(tags);
    QVERIFY(control);
    const QString made = describe(control);
    QVERIFY2(made.contains(expected), qPrintable(made));
}

void TestPanels::expressionsSwitchControls()
{
    PlateControl* control = plate(QStringLiteral("dependsOn = on visibleOn = off"));
    QVERIFY(control);
    ORVAModule* module = control->module();
    QVERIFY(describe(control).startsWith(QStringLiteral("hidden enabled")));
    module->field(QStringLiteral("off"))->setStringValue(QStringLiteral("yes"));
    module->field(QStringLiteral("on"))->setStringValue(QStringLiteral("no"));
    QVERIFY(describe(control).startsWith(QStringLiteral("shown disabled")));
}

void TestPanels::scalesMultiply()
{
    const struct
    {
        const char* outer;
        const char* inner;
        double factor;
    } cases[] = {{"1", "2", std::pow(1.2, 3)}, {"0", "40", std::pow(1.2, 31)}, {"0", "-50", std::pow(1.2, -32)}};
    for (const auto& scale : cases) {
        PlateControl* control = plate(
            QStringLiteral("scale = %1").arg(QLatin1String(scale.inner)),
            QStringLiteral("Vertical { scale = %1 %2 }").arg(QLatin1String(scale.outer), QStringLiteral("%1")));
        QVERIFY(control);
        QVERIFY(qAbs(control->scaleFactor() / scale.factor - 1) < 1e-5);
    }
}

void TestPanels::commandsSeeTheirControl()
{
    ORVAWindowControl* window = _environment->show(
        QStringLiteral(R"odl(
            name = main
            initCommand = "js: note('window')"
            wakeupCommand = "js: note('wakeup')"
            Vertical {
                Plate { name = x initCommand = made initCommand = "js: note('again')" destroyedCommand = gone }
            })odl"),
        QStringLiteral("Interface { Parameters { Field log { type = String } } } Commands { source = %1 }")
            .arg(_environment->write(QStringLiteral("notes.js"), QStringLiteral(R"js(
                function note(text) { ctx.field("log").setStringValue(ctx.field("log").stringValue() + text + " "); }
                function made(control) { note(control.getName() + (ctx.control("x") === control)); }
                function gone(control) { note("gone"); }
            )js"))));
    QVERIFY(window);
    ORVAField* log = window->module()->field(QStringLiteral("log"));
    QCOMPARE(log->stringValue(), QStringLiteral("xtrue again window wakeup "));
    QVERIFY(window->control(QStringLiteral("main")) == window);
    QVERIFY(window->control(QStringLiteral("mainLayout")) == window->getTabViewControl());
    delete window->control(QStringLiteral("x"))->widget();
    QVERIFY(!window->control(QStringLiteral("x")));
    QVERIFY(log->stringValue().endsWith(QStringLiteral("gone ")));
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestPanels::newerControlOfANameStaysFound()
{
    ORVAWindowControl* window = _environment->show(
        QStringLiteral("Vertical { Plate { name = x tooltip = old } Plate { name = x tooltip = new } }"));
    const auto found = [window] {
        ORVAWidgetControl* control = window->control(QStringLiteral("x"));
        return control ? control->widget() : nullptr;
    };
    QCOMPARE(found()->toolTip(), QStringLiteral("new"));
    const auto plates = window->widget()->findChildren<Plate*>();
    delete (plates.first() == found() ? plates.last() : plates.first());
    QCOMPARE(found()->toolTip(), QStringLiteral("new"));
    delete found();
    QVERIFY(!found());
}

void TestPanels::stylesDefineControlTypes()
{
    ORVAWindowControl* window = _environment->show(QStringLiteral(R"(
        Vertical {
            style = _default { Prototype WidePlate { parent = Plate w = 123 tooltip = "from the style" } Prototype Lost {} }
            WidePlate { name = x tooltip = own }
            Lost { name = y }
        })"));
    QVERIFY(window);
    ORVAWidgetControl* control = window->control(QStringLiteral("x"));
    QVERIFY(control);
    QCOMPARE(control->minWidth(), 123);
    QCOMPARE(control->widget()->toolTip(), QStringLiteral("own"));
    QVERIFY(!window->control(QStringLiteral("y")));
}

void TestPanels::stylesBringTheirQtStyle()
{
    ORVAWindowControl* window = _environment->show(
        QStringLiteral("Vertical { Field size { name = outside } "
                       "Box { style = own { qtStyle = Fusion } Field size { name = inside } } }"),
        QStringLiteral("Interface { Parameters { Field size { type = Integer } } }"));
    QVERIFY(window);
    for (const auto& [name, style] : {std::pair("outside", "windows"), std::pair("inside", "fusion")}) {
        const QList<QWidget*> parts = window->control(QLatin1String(name))->widget()->findChildren<QWidget*>();
        QVERIFY(!parts.isEmpty());
        for (const QWidget* part : parts) {
            QCOMPARE(part->style()->objectName(), QLatin1String(style));
        }
    }
}

void TestPanels::staticTagsActAndMakeNoWidget()
{
    ORVATreePtr panel = new ORVATree(QStringLiteral("Vertical"));
    ORVATree* colors = panel->addTree(QStringLiteral("Colors"));
    colors->addTree(QStringLiteral("testRed"), QStringLiteral("#ff0102"));
    ORVATree* first = panel->addTree(QStringLiteral("PLATE"));
    panel->addTree(QStringLiteral("Execute"));
    panel->addTree(QStringLiteral("Unknown"));
    panel->addTree(QStringLiteral("plate"));
    ORVATree* found = nullptr;
    QCOMPARE(ORVAWidgetControlFactory::howManyWidgets(panel, &found), 2);
    QCOMPARE(found, first);

    ORVAWidgetControlContextInfo context;
    auto* control = reinterpret_cast<ORVAWidgetControl*>(1);
    QVERIFY(!ORVAWidgetControlFactory::createWidget(nullptr, nullptr, colors, QString(), nullptr, &context, &control));
    QVERIFY(!control);
    QCOMPARE(orvaPrefs->getColor(QStringLiteral("testRed")), QColor(255, 1, 2));
}

void TestPanels::pluginsBringControls()
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODLString(
        QStringLiteral("WidgetControl Gauge { DLL = TestGauge } WidgetControl Absent { DLL = NoSuchLibrary } "
                       "WidgetControl Forgotten { DLL = ORVAQSA } WidgetControl Homeless {}"));
    Factory::addWidgetControls(parser->getTree());
    ORVAWindowControl* window = _environment->show(
        QStringLiteral("Vertical { Gauge level { name = x PREFIX = p gaugeWidth = 100 scale = 1 } Gauge nothing {} "
                       "Absent {} Forgotten {} }"),
        QStringLiteral("Interface { Parameters { Field level { type = Int } } }"));
    QVERIFY(window);
    auto* label = qobject_cast<QLabel*>(window->control(QStringLiteral("x"))->widget());
    QCOMPARE(label->text(), QStringLiteral("p"));
    QCOMPARE(label->minimumWidth(), 120);
    window->module()->field(QStringLiteral("level"))->setStringValue(QStringLiteral("7"));
    QCOMPARE(label->text(), QStringLiteral("level:7"));
    const QString messages = _environment->takeMessages();
    for (const char* reason :
         {"WidgetControl Homeless :missing DLL tag", "addFieldListener called on unknown field nothing",
          "Failed to load NoSuchLibrary", "loaded dll NoSuchLibrary did not resolve Absent",
          "loaded dll ORVAQSA did not resolve Forgotten"}) {
        QVERIFY2(messages.contains(QLatin1String(reason)), qPrintable(messages));
    }
}

void TestPanels::controlsArePictured()
{
    PlateControl* control = plate(QStringLiteral("w = 60 h = 30"));
    QVERIFY(control);
    const QString folder = _environment->path(QStringLiteral("new/pictures"));
    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), folder);
    QSignalSpy announced(orvaPrefs, &ORVAPrefs::globalScreenshotCreated);
    QString file = control->createGlobalScreenshot();
    QCOMPARE(file, folder + QStringLiteral("/screenshot_%1_0.png").arg(control->module()->type()));
    const QImage image(file);
    QCOMPARE(image.size(), control->size());
    QCOMPARE(image.text(QStringLiteral("Title")), control->module()->type());
    QCOMPARE(QImage(file + QStringLiteral(".thumb.png")).size(), QSize(64, 64));
    QVERIFY(control->createGlobalScreenshot().endsWith(QStringLiteral("_1.png")));
    QCOMPARE(announced.size(), 2);

    // A script has just changed what lies within other controls.
    control->setMinHeight(300);
    QVERIFY(control->createScreenshot(control->widget()->window(), file));
    QVERIFY(QImage(file).height() >= 300);

    // Nothing is announced that does not exist.
    _environment->takeMessages();
    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), file);
    QCOMPARE(control->createGlobalScreenshot(), QString());
    QVERIFY(!control->createScreenshot(QStringLiteral("/nowhere/at/all.png")));
    QVERIFY(!control->createScreenshot(control->widget(), file, 0, 0, 0));
    control->widget()->hide();
    QVERIFY(!control->createScreenshot(file));
    QCOMPARE(announced.size(), 2);
    const QString messages = _environment->takeMessages();
    for (const char* reason :
         {"could not create the screenshot directory", "failed to save snapshot", "invalid size given: 0x-1",
          "the widget is invisible"}) {
        QVERIFY2(messages.contains(QLatin1String(reason)), qPrintable(messages));
    }
    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), QString());
    QCOMPARE(control->createGlobalScreenshot(), QString());
}

void TestPanels::textsAreTrimmed()
{
    QLabel label;
    const QFontMetrics metrics(label.font());
    const QString text = QStringLiteral("aaaaaaaaaabbbbbbbbbbcccccccccc");
    label.resize(metrics.horizontalAdvance(text) * 2 / 3, 20);
    const auto trimmed = [&](ORVAWidgetControl::_trim mode) {
        return ORVAWidgetControl::trimString(text, &label, mode);
    };
    QVERIFY(trimmed(ORVAWidgetControl::TrimLeft).startsWith(QStringLiteral("...")));
    QVERIFY(trimmed(ORVAWidgetControl::TrimLeft).endsWith(QStringLiteral("bcccccccccc")));
    QVERIFY(trimmed(ORVAWidgetControl::TrimRight).startsWith(QStringLiteral("aaaaaaaaaab")));
    const QString center = trimmed(ORVAWidgetControl::TrimCenter);
    QCOMPARE(center.indexOf(QStringLiteral("...")) * 2 + 3, center.length());
    QVERIFY(metrics.horizontalAdvance(center) < label.width());
    QCOMPARE(trimmed(ORVAWidgetControl::TrimNone), text);
    label.resize(1, 20);
    QCOMPARE(trimmed(ORVAWidgetControl::TrimRight), QString());
}

void TestPanels::dropsAndResizesRunCommands()
{
    ORVAWindowControl* window = _environment->show(
        QStringLiteral(R"(Vertical { Plate { name = x droppedFileCommand = dropped resizeCommand = resized } })"),
        QStringLiteral("Interface { Parameters { Field log { type = String } Field count { type = Int } } } Commands { "
                       "source = %1 }")
            .arg(_environment->write(QStringLiteral("drops.js"), QStringLiteral(R"js(
                function dropped(file) { ctx.field("log").setStringValue(ctx.field("log").stringValue() + file + " "); }
                function resized() { ctx.field("count").setStringValue(parseInt(ctx.field("count").stringValue()) + 1); }
            )js"))));
    QVERIFY(window);
    QWidget* widget = window->control(QStringLiteral("x"))->widget();
    ORVAField* count = window->module()->field(QStringLiteral("count"));
    QTest::qWait(50);
    const int before = count->stringValue().toInt();
    for (int i = 1; i <= 10; ++i) {
        widget->resize(widget->width() + i, widget->height());
    }
    QTRY_COMPARE(count->stringValue().toInt(), before + 1);

    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(QStringLiteral("/a b")), QUrl::fromLocalFile(QStringLiteral("/c"))});
    QDragEnterEvent enter(QPoint(1, 1), Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    enter.ignore();
    QCoreApplication::sendEvent(widget, &enter);
    QVERIFY(enter.isAccepted());
    QDropEvent drop(QPoint(1, 1), Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(widget, &drop);
    QCOMPARE(window->module()->field(QStringLiteral("log"))->stringValue(), QStringLiteral("/a b /c "));
    QCOMPARE(_environment->takeMessages(), QString());
}

QTEST_MAIN(TestPanels)
#include "TestPanels.moc"
