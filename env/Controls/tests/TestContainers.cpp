#include "FieldPanel.h"
#include "ORVABoxControl.h"
#include "ORVADynamicFrameControl.h"
#include "ORVAFreeFloatControl.h"
#include "ORVAPanelControl.h"
#include "ORVAScriptContext.h"
#include "ORVATabViewControl.h"

#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>
#include <QTextEdit>
#include <QToolBox>

/// Controls that hold others: where these stand, how they align, and what happens when they are exchanged.
class TestContainers : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void childrenArePlaced_data();
    void childrenArePlaced();
    void neighboursAlign();
    void boxesHaveTitles();
    void tabsShowOnePage_data();
    void tabsShowOnePage();
    void tabCommandsRunOnce_data();
    void tabCommandsRunOnce();
    void viewsScroll();
    void splittersAreDragged();
    void floatingControlsMove();
    void panelsOfOtherModulesAreShown();
    void panelsDontHoldThemselves_data();
    void panelsDontHoldThemselves();
    void framesExchangeTheirContent();
    void framesHaveOneContentAtATime();
    void keysTriggerFieldsAndCommands();
    void librariesBringWidgets_data();
    void librariesBringWidgets();
    void badDefinitionsAreReported_data();
    void badDefinitionsAreReported();
    void tabsWakeWithTheirParent();
    void controlsWithoutWidgetsAreNoPages();
    void tagsOfBoxesActOnce();
    void layoutsDontHoldThemselves();
    void automaticPanelsShowWhatTheyHold();

private:
    QWidget* widget(const char* name) { return _panel->control(name)->widget(); }
    QRect place(const char* name);
    QString takeText();

    std::unique_ptr<FieldPanel> _panel;
};

void TestContainers::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
}

/// Relative to the control named "x".
QRect TestContainers::place(const char* name)
{
    return QRect(widget(name)->mapTo(widget("x"), QPoint()), widget(name)->size());
}

QString TestContainers::takeText()
{
    const QString text = _panel->field("text")->stringValue();
    _panel->field("text")->setStringValue(QString());
    return text;
}

void TestContainers::childrenArePlaced_data()
{
    QTest::addColumn<QString>("container");
    QTest::addColumn<QRect>("b");
    QTest::addColumn<QRect>("c");

    const auto with = [](const QString& container) {
        return QString(container).replace(QStringLiteral("SIZE"), QStringLiteral("fw = 20 fh = 10"));
    };
    const QString children = QStringLiteral("Empty { name = a SIZE } Empty { name = b SIZE } Empty { name = c SIZE }");
    QTest::newRow("vertical") << with("Vertical { name = x margin = 3 spacing = 2 " + children + " }")
                              << QRect(3, 15, 20, 10) << QRect(3, 27, 20, 10);
    QTest::newRow("horizontal, any case") << with("horizontal { name = x expandX = no " + children + " }")
                                          << QRect(20, 0, 20, 10) << QRect(40, 0, 20, 10);
    QTest::newRow("grid") << with("Grid { name = x expandX = no expandY = no spacing = 1 Empty { name = a SIZE } "
                                  "Empty { name = b SIZE x = 1 y = 1 } Empty { name = c x = 0 x2 = 1 y = 2 fh = 5 } }")
                          << QRect(21, 11, 20, 10) << QRect(0, 22, 41, 5);
    QTest::newRow("table")
        << with("Table { name = x expandX = no expandY = no Row { Empty { name = a SIZE colspan = 2 } "
                "Empty { name = b SIZE } } Row { Empty { SIZE } Empty { SIZE } Empty { name = c SIZE } } }")
        << QRect(40, 0, 20, 10) << QRect(40, 10, 20, 10);
    QTest::newRow("wide frame") << with("Vertical { name = x frameMargin = 40 " + children + " }")
                                << QRect(40, 50, 20, 10) << QRect(40, 60, 20, 10);
    QTest::newRow("scaled") << with("Vertical { name = x scale = 1 spacing = 10 " + children + " }")
                            << QRect(0, 24, 24, 12) << QRect(0, 48, 24, 12);
}

void TestContainers::childrenArePlaced()
{
    QFETCH(QString, container);
    QVERIFY(_panel->open(container));
    QTEST(place("b"), "b");
    QTEST(place("c"), "c");
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestContainers::neighboursAlign()
{
    QVERIFY(_panel->open(QStringLiteral(R"(Horizontal { name = x
        Vertical { Button go { name = a title = A } Button go { name = b title = "A long title" } }
        Vertical { Button go { name = c title = C } }
        Vertical { childAlignGroupX = same Button go { name = d title = D } }
        Vertical { childAlignGroupX = same Button go { name = e title = "Another long title" } }
        Vertical { Field count { name = f title = F } Field level { name = g title = "Long title" } }
    })")));
    QCOMPARE(widget("a")->width(), widget("b")->width());
    QVERIFY(widget("c")->width() < widget("a")->width());
    QCOMPARE(widget("d")->width(), widget("e")->width());
    const auto editorPlace = [this](const char* name) {
        return FieldPanel::part<QLineEdit>(_panel->control(name))->mapTo(widget("x"), QPoint()).x();
    };
    QCOMPARE(editorPlace("f"), editorPlace("g"));
}

void TestContainers::boxesHaveTitles()
{
    auto* const box = qobject_cast<ORVABoxControl*>(
        _panel->open(QStringLiteral("Box Node { name = x title = Title layout = Horizontal boxCheckedField = yes Empty "
                                    "{ name = a fw = 20 } Empty { name = b } }")));
    QVERIFY(box);
    auto* const group = box->widget()->findChild<QGroupBox*>();
    QCOMPARE(group->title(), QStringLiteral("Title"));
    QCOMPARE(place("b").left() - place("a").left(), 20);
    QVERIFY(_panel->control("xLayout"));
    box->setBoxCheckedFieldChecked(false);
    QVERIFY(!group->isChecked() && !widget("a")->isEnabled());
    box->setBoxCheckedFieldCheckable(false);
    QVERIFY(!box->isBoxCheckedFieldChecked());
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("not checkable")));

    _panel->open(QStringLiteral("Box \"Only a value\" { name = x }"));
    QCOMPARE(widget("x")->findChild<QGroupBox*>()->title(), QStringLiteral("Only a value"));
}

void TestContainers::tabsShowOnePage_data()
{
    QTest::addColumn<QString>("mode");
    QTest::addColumn<QByteArray>("widget");
    QTest::newRow("top") << "" << QByteArray("QTabWidget");
    QTest::newRow("bottom") << "mode = Bottom" << QByteArray("QTabWidget");
    QTest::newRow("tool box") << "mode = ToolBox" << QByteArray("QToolBox");
    QTest::newRow("invisible") << "mode = invisible" << QByteArray("QStackedWidget");
    QTest::newRow("one page only") << "ONE" << QByteArray("QStackedWidget");
}

void TestContainers::tabsShowOnePage()
{
    QFETCH(QString, mode);
    const bool hasOnePage = mode == QLatin1String("ONE");
    auto* const tabs = qobject_cast<ORVATabViewControl*>(
        _panel->open(QStringLiteral("TabView { name = x %1 Category One { tabTitle = First name = a Label A {} } %2 }")
                         .arg(
                             hasOnePage ? QString() : mode,
                             hasOnePage ? QString()
                                        : QStringLiteral("Nothing {} Category Two { name = b Label B {} tabEnabled = "
                                                         "no } Category Three { name = c Label C {} }"))));
    QVERIFY(tabs);
    QTEST(QByteArray(tabs->widget()->metaObject()->className()), "widget");
    QVERIFY(widget("a")->isVisible());
    if (hasOnePage) {
        QCOMPARE(tabs->countTabs(), 1);
        return;
    }
    QCOMPARE(tabs->countTabs(), 3);
    QVERIFY(!widget("c")->isVisible());
    QCOMPARE(tabs->isTabEnabled(1), mode == QLatin1String("mode = invisible"));
    tabs->selectTab(_panel->control("c"));
    QVERIFY(widget("c")->isVisible() && !widget("a")->isVisible());
    QCOMPARE(tabs->currentTab(), 2);
    QCOMPARE(tabs->controlForTab(2), _panel->control("c"));
    if (auto* const bar = tabs->widget()->findChild<QTabBar*>()) {
        QCOMPARE(bar->tabText(0) + bar->tabText(1), QStringLiteral("FirstTwo"));
        QTest::mouseClick(bar, Qt::LeftButton, {}, bar->tabRect(0).center());
        QVERIFY(widget("a")->isVisible());
    }
}

void TestContainers::tabCommandsRunOnce_data()
{
    QTest::addColumn<QString>("mode");
    QTest::addColumn<QString>("initial");
    QTest::addColumn<QString>("atOpening");
    QTest::newRow("tabs") << "top"
                          << "a"
                          << "";
    QTest::newRow("later tab first") << "top"
                                     << "b"
                                     << "+b";
    QTest::newRow("invisible") << "invisible"
                               << "a"
                               << "+a";
    QTest::newRow("tool box") << "toolbox"
                              << "b"
                              << "+b";
}

void TestContainers::tabCommandsRunOnce()
{
    QFETCH(QString, mode);
    QFETCH(QString, initial);
    QString pages;
    for (const char* name : {"a", "b", "c"}) {
        pages += QStringLiteral("Vertical { name = %1 tabInitial = %2 Label L {} "
                                "tabSelectedCommand = \"js:ctx.field('empty').value += '+%1'\" "
                                "tabDeselectedCommand = \"js:ctx.field('empty').value += '-%1'\" } ")
                     .arg(QLatin1String(name), initial == QLatin1String(name) ? "yes" : "no");
    }
    auto* const tabs = qobject_cast<ORVATabViewControl*>(
        _panel->open(QStringLiteral("TabView { name = x mode = %1 %2 }").arg(mode, pages)));
    QVERIFY(tabs);
    QTEST(_panel->field("empty")->stringValue(), "atOpening");
    _panel->field("empty")->setStringValue(QString());
    tabs->selectTabAtIndex(2);
    tabs->selectTabAtIndex(2);
    QCOMPARE(_panel->field("empty")->stringValue(), QStringLiteral("-%1+c").arg(initial));
}

void TestContainers::viewsScroll()
{
    QVERIFY(
        _panel->open(QStringLiteral("ScrollView { name = x Empty { name = a fw = 300 fh = 100 } Label below {} }")));
    auto* const area = qobject_cast<QScrollArea*>(widget("x"));
    QVERIFY(area);
    area->window()->resize(500, 400);
    QTRY_VERIFY(!area->horizontalScrollBar()->isVisible() && !area->verticalScrollBar()->isVisible());
    area->window()->resize(200, 400);
    QTRY_VERIFY(area->horizontalScrollBar()->isVisible() && !area->verticalScrollBar()->isVisible());
    QCOMPARE(widget("a")->width(), 300);
    area->horizontalScrollBar()->setValue(area->horizontalScrollBar()->maximum());
    QVERIFY(place("a").right() <= area->viewport()->geometry().right());

    QVERIFY(_panel->open(QStringLiteral("ScrollView { name = x vscroller = OFF hscroller = on Empty { fh = 900 } }")));
    const auto* const other = qobject_cast<QScrollArea*>(widget("x"));
    QVERIFY(other->horizontalScrollBar()->isVisible() && !other->verticalScrollBar()->isVisible());
}

void TestContainers::splittersAreDragged()
{
    QVERIFY(_panel->open(QStringLiteral("Splitter { name = x color = red frameMargin = 20 Vertical { name = a Label A "
                                        "{} } Vertical { name = b Label B {} } }")));
    QVERIFY(widget("a")->height() >= widget("a")->minimumSizeHint().height());
    auto* const splitter = qobject_cast<QSplitter*>(widget("x"));
    splitter->window()->resize(400, 100);
    QCoreApplication::processEvents();
    QCOMPARE(splitter->count(), 2);
    const int before = widget("a")->width();
    QSplitterHandle* const handle = splitter->handle(1);
    const QPoint grip = handle->rect().center();
    QTest::mousePress(handle, Qt::LeftButton, {}, grip);
    QMouseEvent move(
        QEvent::MouseMove, grip + QPoint(50, 0), handle->mapToGlobal(grip + QPoint(50, 0)), Qt::NoButton,
        Qt::LeftButton, {});
    QCoreApplication::sendEvent(handle, &move);
    QTest::mouseRelease(handle, Qt::LeftButton, {}, grip);
    QCOMPARE(widget("a")->width(), before + 50);
}

void TestContainers::floatingControlsMove()
{
    auto* const floating = qobject_cast<ORVAFreeFloatControl*>(
        _panel->open(QStringLiteral("FreeFloat { name = x Empty { name = a x = 10 y = 10 fw = 100 fh = 20 } Empty { "
                                    "name = b x = 50 y = 40 fw = 30 fh = 30 } "
                                    "Empty { name = c x = -10 fw = 5 fh = 5 } } Empty { name = other }")));
    QVERIFY(floating);
    QCOMPARE(place("a"), QRect(10, 10, 100, 20));
    QCOMPARE(place("c"), QRect(0, 0, 5, 5));
    QCOMPARE(widget("x")->minimumSize(), QSize(110, 70));
    QVERIFY(floating->setControlPos(_panel->control("b"), 5, 6));
    QCOMPARE(place("b"), QRect(5, 6, 30, 30));
    QVERIFY(!floating->setControlPos(_panel->control("other"), 5, 6));
    QVERIFY(!floating->setControlPos(nullptr, 5, 6));
    widget("x")->window()->resize(600, 500);
    QCoreApplication::processEvents();
    QCOMPARE(place("b"), QRect(5, 6, 30, 30));
}

void TestContainers::panelsOfOtherModulesAreShown()
{
    const QString body = QStringLiteral(R"odl(
        Interface { Parameters { Field text { type = String value = theirs } Field more { type = Bool } Field number { type = Int } } }
        Window First { Category Main { LineEdit text { name = edit } TextView text { name = long } NumberEdit number { name = number } Button { name = act command = "js:ctx.field('text').value = ctx.control('_panel').getName()" } } Category More { Label M {} } }
        Window Second { Box Title { panelName = part LineEdit text { name = edit } } Box More { panelName = more name = more visibleOn = more } })odl");
    ORVAModule* const other = _panel->createModule(body);
    const auto show = [&](const char* tags) {
        return qobject_cast<ORVAPanelControl*>(
            _panel->open(QStringLiteral("LineEdit text { name = edit } Panel { name = x module = \"parent:%1\" %2 }")
                             .arg(other->name(), QLatin1String(tags))));
    };
    for (const char* tags : {"", "window = Second", "panel = part", "panelByGroupTitle = Title"}) {
        ORVAPanelControl* const panel = show(tags);
        QVERIFY(panel);
        ORVAWidgetControl* const edit = panel->innerControl(QStringLiteral("edit"));
        QVERIFY2(edit && edit->widget()->isVisible(), qPrintable(NetworkEnvironment::takeMessages()));
        QVERIFY(edit != _panel->control("edit"));
        QCOMPARE(FieldPanel::part<QLineEdit>(edit)->text(), QStringLiteral("theirs"));
    }
    ORVAPanelControl* const part = show("panel = more");
    other->reload();
    QCoreApplication::processEvents();
    QVERIFY(!part->innerControl(QStringLiteral("more"))->widget()->isVisible());

    ORVAPanelControl* const panel = show("");
    QCOMPARE(panel->widget()->findChildren<QTabWidget*>().size(), 1);
    QTest::mouseClick(panel->innerControl(QStringLiteral("act"))->widget(), Qt::LeftButton);
    QCOMPARE(other->field(QStringLiteral("text"))->stringValue(), QStringLiteral("x"));

    other->setName(QStringLiteral("renamed"));
    for (int reloads = 0; reloads < 2; ++reloads) {
        const QPointer<ORVAWidgetControl> earlier = panel->innerControl(QStringLiteral("edit"));
        QTest::keyClick(FieldPanel::part<QTextEdit>(panel->innerControl(QStringLiteral("long"))), Qt::Key_7);
        other->reload();
        QCOMPARE(other->field(QStringLiteral("text"))->stringValue().count(QLatin1Char('7')), reloads + 1);
        QVERIFY(panel->innerControl(QStringLiteral("edit"))->widget()->isVisible());
        QTRY_VERIFY(!earlier);
    }
    QCOMPARE(panel->widget()->findChildren<QTabWidget*>().size(), 1);
    const QString type = other->type();
    other->remove();
    QTRY_VERIFY(!panel->innerControl(QStringLiteral("edit")));

    // A macro that is read anew makes the modules inside anew.
    ORVAModule* const macro =
        _panel->createModule(QStringLiteral("Commands { initCommand = \"js:ctx.addModule('%1')\" }").arg(type));
    auto* const inside = qobject_cast<ORVAPanelControl*>(
        _panel->open(QStringLiteral("Panel { name = x module = \"parent:%1.%2\" } "
                                    "Accel { key = F7 command = \"js:ctx.module('parent:%1').reload()\" }")
                         .arg(macro->name(), type)));
    QTest::keyClick(FieldPanel::part<QTextEdit>(inside->innerControl(QStringLiteral("long"))), Qt::Key_7);
    const Arrivals afterFarewell(macro->module(type)->field(QStringLiteral("text")));
    // A number that is still being typed has nowhere to go.
    const QPointer<QLineEdit> number = FieldPanel::part<QLineEdit>(inside->innerControl(QStringLiteral("number")));
    number->setFocus();
    QTest::keyClick(number, Qt::Key_7);
    QTest::keyClick(number, Qt::Key_F7);
    QCOMPARE(afterFarewell.text(), QString());
    QVERIFY(inside->innerControl(QStringLiteral("edit")));
    QTRY_VERIFY(!number);
}

void TestContainers::panelsDontHoldThemselves_data()
{
    QTest::addColumn<QString>("panel");
    QTest::newRow("its window") << "window = _default";
    QTest::newRow("its box") << "panel = outer";
    QTest::newRow("by title") << "panelByGroupTitle = Outer";
}

void TestContainers::panelsDontHoldThemselves()
{
    QFETCH(QString, panel);
    QVERIFY(_panel->open(QStringLiteral("Box Outer { panelName = outer name = x Panel { %1 } }").arg(panel)));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("cannot contain itself")));
}

void TestContainers::framesExchangeTheirContent()
{
    const QString file = QDir::tempPath() + QStringLiteral("/frame%1.def").arg(QCoreApplication::applicationPid());
    QFile content(file);
    QVERIFY(content.open(QIODevice::WriteOnly));
    content.write(QStringLiteral("Vertical { Button { name = next command = "
                                 "\"js:ctx.control('x').setContentString('Label New { name = label }'); "
                                 "ctx.field('text').value = 'went on'\" } DynamicFrame { contentFile = \"%1\" } }")
                      .arg(file)
                      .toUtf8());
    content.close();
    auto* const frame = qobject_cast<ORVADynamicFrameControl*>(
        _panel->open(QStringLiteral("DynamicFrame { name = x contentFile = \"%1\" }").arg(file)));
    content.remove();
    QVERIFY(frame);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("cannot contain itself")));
    QTest::mouseClick(widget("next"), Qt::LeftButton);
    QCOMPARE(takeText(), QStringLiteral("went on"));
    QVERIFY(widget("label")->isVisible());
    QVERIFY(!_panel->module()->controlForWindowID(QStringLiteral("next"), _panel->window()->windowID()));
    QTRY_COMPARE(frame->widget()->findChildren<QPushButton*>().size(), 0);
    frame->setContentString(QString());
    QTRY_VERIFY(frame->widget()->findChildren<QLabel*>().isEmpty());

    // What was typed doesn't go with the content: the one waits for its button, the other has the keyboard.
    for (const char* editor : {"TextView", "LineEdit"}) {
        frame->setContentString(QStringLiteral("%1 text { name = edit }").arg(QLatin1String(editor)));
        _panel->control("edit")->setFocus();
        QTest::keyClick(QApplication::focusWidget(), '7');
        frame->setContentString(QString());
        QCOMPARE(takeText(), QStringLiteral("7"));
    }

    // An editor elsewhere keeps it, also while it is hidden.
    auto* const other = qobject_cast<ORVADynamicFrameControl*>(
        _panel->open(QStringLiteral("DynamicFrame { name = x } LineEdit text { name = edit }")));
    QWidget* const edit = widget("edit");
    edit->setFocus();
    edit->hide();
    other->setContentString(QStringLiteral("Label New {}"));
    other->setContentString(QString());
    QCOMPARE(QApplication::focusWidget(), edit);

    // A script that hears of the text may close the window.
    other->setContentString(QStringLiteral("TextView text { name = long }"));
    QTest::keyClick(FieldPanel::part<QTextEdit>(_panel->control("long")), '7');
    const QPointer<QWidget> window = _panel->window()->widget();
    _panel->field("text")->addObserver(window, [](void* heard, ORVAField*) { delete static_cast<QWidget*>(heard); });
    other->setContentString(QString());
    QVERIFY(!window);
}

void TestContainers::framesHaveOneContentAtATime()
{
    auto* const frame =
        qobject_cast<ORVADynamicFrameControl*>(_panel->open(QStringLiteral("DynamicFrame { name = x w = 99 h = 99 }")));
    QVERIFY(frame);
    const auto labels = [frame] {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return frame->widget()->findChildren<QLabel*>().size();
    };
    frame->setContentString(QStringLiteral(
        "Label First { initCommand = \"js:ctx.control('x').setContentString('Label Next { name = next }')\" }"));
    QCOMPARE(labels(), 1);
    QVERIFY(widget("next")->isVisible());
    frame->setContentString(QStringLiteral("Vertical { Label Half {}"));
    QCOMPARE(labels(), 0);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("close-brace")));

    const QString listener =
        QStringLiteral("FieldListener real { command = \"js:ctx.field('text').value = 'heard'\" }");
    for (const QString& content : {listener, QStringLiteral("Vertical { %1 }").arg(listener)}) {
        frame->setContentString(content);
        _panel->field("real")->touch();
        QCOMPARE(takeText(), QStringLiteral("heard"));
        frame->setContentString(QStringLiteral("Vertical { Execute = \"js:ctx.field('real').touch()\" }"));
        QCOMPARE(takeText(), QString());
    }
    // A script that ran for a panel has ended, for those who wait for that.
    QVERIFY(!ORVAScriptContext::isAnyRunning());
}

void TestContainers::keysTriggerFieldsAndCommands()
{
    _panel->open(QStringLiteral("LineEdit text { name = x } Accel { key = \"Ctrl+K\" field = go command = "
                                "\"js:ctx.field('text').value = 'pressed'\" }"));
    const Arrivals touches(_panel->field("go"));
    QTest::keyClick(widget("x"), Qt::Key_K, Qt::ControlModifier);
    QCOMPARE(touches.count(), 1);
    QVERIFY(touches.text().startsWith(QStringLiteral("user")));
    QCOMPARE(takeText(), QStringLiteral("pressed"));
}

void TestContainers::librariesBringWidgets_data()
{
    QTest::addColumn<QString>("library");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("label");
    QTest::addColumn<QString>("message");
    const QString missing = QStringLiteral("Custom Widget could not be created");
    QTest::newRow("made") << "TestWidgets"
                          << "gauge"
                          << "gauge without module"
                          << "";
    QTest::newRow("refused") << "TestWidgets"
                             << "none" << missing << "";
    QTest::newRow("no name") << "TestWidgets"
                             << "" << missing << "";
    QTest::newRow("no library") << ""
                                << "gauge" << missing << "module is not in a C++ library";
    QTest::newRow("unknown library") << "NoSuchLibrary"
                                     << "gauge" << missing << "library could not be loaded: NoSuchLibrary";
    QTest::newRow("other library") << "ORVABase"
                                   << "gauge" << missing << "could not resolve symbol: createCustomWidget";
}

void TestContainers::librariesBringWidgets()
{
    QFETCH(QString, library);
    QFETCH(QString, name);
    QFETCH(QString, message);
    const QString dll = library.isEmpty() ? QString() : QStringLiteral("DLL = ") + library;
    const ORVAWidgetControl* const control = _panel->open(
        QStringLiteral("CustomWidget { name = x widget = \"%1\" }").arg(name), ORVAModule::DefaultWindowFlags, dll);
    QVERIFY(control);
    QTEST(qobject_cast<QLabel*>(control->widget())->text(), "label");
    if (!message.isEmpty()) {
        const QString messages = NetworkEnvironment::takeMessages();
        QVERIFY2(messages.contains(message), qPrintable(messages));
    }
}

void TestContainers::badDefinitionsAreReported_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QString>("message");
    QTest::newRow("box layout") << "Box A { layout = Round }"
                                << "layout unknown, using Vertical";
    QTest::newRow("scroll layout") << "ScrollView { layout = Round }"
                                   << "layout unknown, using Vertical";
    QTest::newRow("module") << "Panel { module = nobody }"
                            << "Module not found: nobody";
    QTest::newRow("markup") << "Panel { module = \"<b>x\" }"
                            << "Module not found: &lt;b>x";
    QTest::newRow("enum item") << "PopupMenu { MenuItem A { field = mode } }"
                               << "A menu item needs a Bool or Trigger field";
    QTest::newRow("panel") << "Panel { panel = nothing }"
                           << "Panel not found: nothing";
    QTest::newRow("title") << "Panel { panelByGroupTitle = nothing }"
                           << "Panel not found: nothing";
    QTest::newRow("window") << "Panel { window = nothing }"
                            << "Window not found: nothing";
    QTest::newRow("key") << "Accel { field = go }"
                         << "Accelerator needs a key tag";
    QTest::newRow("same group") << "Vertical { alignGroupX = g Vertical { alignGroupX = g } }"
                                << "Control cannot have the same alignGroupX as its parent: g";
}

void TestContainers::badDefinitionsAreReported()
{
    QFETCH(QString, tags);
    QFETCH(QString, message);
    QVERIFY(_panel->open(tags + QStringLiteral(" Label After { name = x }")));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
}

void TestContainers::tabsWakeWithTheirParent()
{
    QVERIFY(_panel->open(QStringLiteral(
        "Vertical { dependsOn = held TabView { Category A { Label A { name = x } } Category B { Label B {} } } }")));
    QVERIFY(!widget("x")->isEnabled());
    _panel->field("held")->setStringValue(QStringLiteral("TRUE"));
    QVERIFY(widget("x")->isEnabled());
}

void TestContainers::controlsWithoutWidgetsAreNoPages()
{
    QVERIFY(_panel->open(QStringLiteral(R"(
        TabView { name = x
            Category A { Label A {} }
            Accel { key = "Ctrl+K" field = go }
            PopupMenu { name = menu MenuItem A {} }
        }
        TabView { name = hidden visibleOn = held Label A {} FieldListener go {} })")));
    QCOMPARE(qobject_cast<ORVATabViewControl*>(_panel->control("x"))->countTabs(), 1);
    QVERIFY(!widget("hidden")->isVisible());
    _panel->field("held")->setStringValue(QStringLiteral("TRUE"));
    QVERIFY(widget("hidden")->isVisible());

    const Arrivals touches(_panel->field("go"));
    QTest::keyClick(widget("x"), Qt::Key_K, Qt::ControlModifier);
    QCOMPARE(touches.count(), 1);
    QVERIFY(_panel->control("menu"));
    QMetaObject::invokeMethod(_panel->control("menu"), "popup");
    QVERIFY(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
}

void TestContainers::tagsOfBoxesActOnce()
{
    QVERIFY(_panel->open(QStringLiteral(R"(
        Box A { name = x scale = 1 fw = 100 Label A { name = inner } }
        Horizontal { Box A { name = narrow alignGroupX = boxes expandX = no Empty { fw = 10 } } Empty {} }
        Horizontal { Box B { name = wide alignGroupX = boxes expandX = no Empty { fw = 150 } } Empty {} }
        ScrollView { name = view fh = 60 Empty { fh = 200 } Empty { name = last fh = 200 } })")));
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
    QCOMPARE(_panel->control("inner")->scaleFactor(), 1.2f);
    QVERIFY(widget("x")->rect().contains(place("inner")));
    QCOMPARE(widget("narrow")->width(), widget("wide")->width());
    QVERIFY(widget("last")->parentWidget()->rect().contains(widget("last")->geometry()));
    QVERIFY(qobject_cast<QScrollArea*>(widget("view"))->verticalScrollBar()->maximum() >= 340);
}

void TestContainers::layoutsDontHoldThemselves()
{
    for (const char* tags :
         {"Box A { layout = Box", "Box A { layout = ScrollView", "ScrollView { layout = ScrollView"}) {
        QVERIFY(_panel->open(QLatin1String(tags) + QStringLiteral(" Label Inside { name = x } }")));
        QVERIFY(widget("x")->isVisible());
    }
}

void TestContainers::automaticPanelsShowWhatTheyHold()
{
    for (const int more : {0, 40}) {
        QString fields = QStringLiteral("Field a { type = String value = \"%1\" } ").arg(QString(99, QLatin1Char('x')));
        fields += QLatin1String("Field plane { type = Plane } Field draggerPosition { type = Vec3f } ");
        for (int i = 0; i < more; ++i) {
            fields += QStringLiteral("Field aVectorWithTheNumber%1 { type = Vec3f } ").arg(i);
        }
        ORVAModule* const module = _panel->createModule(QStringLiteral("Interface { Parameters { %1 } }").arg(fields));
        QWidget* const window = module->showWindow()->widget();
        QVERIFY(QTest::qWaitForWindowExposed(window));
        const auto* const tabs = window->findChild<QTabBar*>();
        QVERIFY(tabs->width() >= tabs->sizeHint().width());
        auto* const view = window->findChild<QTabWidget*>()->currentWidget()->findChild<QScrollArea*>();
        QTRY_COMPARE(view->horizontalScrollBar()->maximum(), 0);
        QLineEdit* const text = view->findChildren<QLineEdit*>().at(1);
        QCOMPARE(text->cursorPosition(), 0);

        window->resize(window->width(), 700);
        QCoreApplication::processEvents();
        QVERIFY(text->mapTo(view, QPoint()).y() < 2 * text->height());
        module->remove();
    }
}

QTEST_MAIN(TestContainers)
#include "TestContainers.moc"
