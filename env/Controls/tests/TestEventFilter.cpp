#include "FieldPanel.h"
#include "ORVAEventFilterControl.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QWheelEvent>

Q_DECLARE_METATYPE(std::function<void(QWidget*)>)

/// Scripts see the events of controls before their widgets do.
class TestEventFilter : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void eventsAreDescribed_data();
    void eventsAreDescribed();
    void scriptsDecideWhatPasses();
    void droppedFilesAreRead();
    void nestedEventsKeepTheOuterOne();
    void commandsMayCloseThePanel();
    void badNamesAreReported();

private:
    /// A line edit that is watched; the script gets the event's map as "e" and the filter as "f".
    QLineEdit* watch(const QString& tags, const QString& script);

    std::unique_ptr<FieldPanel> _panel;
};

void TestEventFilter::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
}

QLineEdit* TestEventFilter::watch(const QString& tags, const QString& script)
{
    ORVAWidgetControl* const control = _panel->open(
        QStringLiteral("EventFilter { name = filter control = x %1 command = \"js:var e = arguments[0]; "
                       "var f = ctx.control('filter'); %2\" } LineEdit { name = x } LineEdit { name = other }")
            .arg(tags, script));
    return control ? FieldPanel::part<QLineEdit>(control) : nullptr;
}

void TestEventFilter::eventsAreDescribed_data()
{
    QTest::addColumn<QString>("filter");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<std::function<void(QWidget*)>>("cause");
    QTest::addColumn<QString>("description");

    using Cause = std::function<void(QWidget*)>;
    const auto key = [](int code, const QString& text, Qt::KeyboardModifiers modifiers = {}) {
        return Cause([=](QWidget* edit) {
            QKeyEvent press(QEvent::KeyPress, code, modifiers, text);
            QCoreApplication::sendEvent(edit, &press);
        });
    };
    const char* const keyParts = "type key text ascii ctrlKey shiftKey";
    QTest::newRow("space") << "KeyPress" << keyParts << key(Qt::Key_Space, " ") << "KeyPress,Any, ,32,false,false";
    QTest::newRow("umlaut") << "KeyPress" << keyParts
                            << key(Qt::Key_Adiaeresis, QStringLiteral("ä"), Qt::ControlModifier)
                            << QStringLiteral("KeyPress,adiaeresis,ä,-28,true,false");
    QTest::newRow("shift") << "KeyPress" << keyParts << key(Qt::Key_Shift, "") << "KeyPress,Shift,,0,false,true";
    QTest::newRow("page up") << "KeyPress" << keyParts << key(Qt::Key_PageUp, "") << "KeyPress,Prior,,0,false,false";
    QTest::newRow("unlisted key") << "KeyPress" << keyParts << key(Qt::Key_Camera, "")
                                  << "KeyPress,unknown,,0,false,false";
    QTest::newRow("click") << "MouseButtonPress, MouseMove"
                           << "type button x y altKey" << Cause([](QWidget* edit) {
                                  QTest::mouseClick(edit, Qt::RightButton, Qt::AltModifier, {5, 6});
                              })
                           << "MouseButtonPress,right,5,6,true";
    QTest::newRow("wheel") << "Wheel"
                           << "type orientation delta x" << Cause([](QWidget* edit) {
                                  QWheelEvent turn(
                                      {3, 4}, edit->mapToGlobal({3, 4}), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                                      false);
                                  QCoreApplication::sendEvent(edit, &turn);
                              })
                           << "Wheel,vertical,-120,3";
    QTest::newRow("resize") << "Resize"
                            << "type width height" << Cause([](QWidget* edit) { edit->resize(277, 33); })
                            << "Resize,277,33";
}

void TestEventFilter::eventsAreDescribed()
{
    QFETCH(QString, filter);
    QFETCH(QString, keys);
    QFETCH(std::function<void(QWidget*)>, cause);
    QWidget* const edit = watch(
        QStringLiteral("filter = \"%1\"").arg(filter),
        QStringLiteral("ctx.field('text').value = '%1'.split(' ').map(function(k) { return e[k]; }).join(',')")
            .arg(keys));
    QVERIFY(edit);
    _panel->field("text")->setStringValue(QString());
    cause(edit);
    QTEST(_panel->field("text")->stringValue(), "description");
}

void TestEventFilter::scriptsDecideWhatPasses()
{
    QLineEdit* const edit = watch(
        QStringLiteral("filter = \"KeyPress Wheel\" eatEvent = yes"),
        QStringLiteral("if (e.text == 'b') f.setEatEvent(false)"));
    QVERIFY(edit);
    QTest::keyClicks(edit, QStringLiteral("abcb"));
    QCOMPARE(edit->text(), QStringLiteral("bb"));
    QWheelEvent eaten({3, 4}, edit->mapToGlobal({3, 4}), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(edit, &eaten);
    QVERIFY2(eaten.isAccepted(), "it must not go on to the parents");
    auto* const filter = qobject_cast<ORVAEventFilterControl*>(_panel->control("filter"));
    QVERIFY(!filter->eventObject());
    filter->setEatEventDefault(false);
    QTest::keyClicks(edit, QStringLiteral("c"));
    QCOMPARE(edit->text(), QStringLiteral("bbc"));
    filter->setEatEventDefault(true);
    filter->removeControl(_panel->control("x"), true);
    QTest::keyClicks(edit, QStringLiteral("d"));
    QCOMPARE(edit->text(), QStringLiteral("bbcd"));

    // A panel that scrolls leaves a script its wheel.
    QWidget* const slider =
        _panel
            ->open(
                QStringLiteral("ScrollView { name = around h = 50 Vertical { Slider level { name = x } Empty { h = 500 "
                               "} } } EventFilter { control = x control = around filter = Wheel command = "
                               "\"js:ctx.field('text').value = 'turned'\" }"))
            ->widget();
    // A touchpad's turn aside comes once more without an angle, and that goes on to the parents.
    QWidget* const around = _panel->control("around")->widget();
    for (QWidget* const widget : {slider, around, slider}) {
        QWheelEvent turn(
            {3, 4}, slider->mapToGlobal({3, 4}), {}, {0, widget == slider ? -60 : 0}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(widget, &turn);
    }
    QCOMPARE(_panel->field("text")->stringValue(), QStringLiteral("turned"));
}

void TestEventFilter::droppedFilesAreRead()
{
    QLineEdit* const edit = watch(
        QStringLiteral("filter = \"DragEnter Drop\" eatEvent = yes"),
        QStringLiteral("f.acceptEvent(); ctx.field('text').value += [e.type, f.canDecodeFiles(), f.canDecodeColor(), "
                       "f.decodeFiles()[0], f.eventControl().getName()].join(' ') + ';'"));
    QVERIFY(edit);
    _panel->field("text")->setStringValue(QString());
    QMimeData data;
    data.setUrls({QUrl(QStringLiteral("file:///tmp/a%20b.txt"))});
    QDragEnterEvent enter({2, 2}, Qt::CopyAction, &data, Qt::LeftButton, {});
    enter.ignore();
    QCoreApplication::sendEvent(edit, &enter);
    QVERIFY(enter.isAccepted());
    QDropEvent drop({2, 2}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(edit, &drop);
    QCOMPARE(
        _panel->field("text")->stringValue(),
        QStringLiteral("DragEnter true false /tmp/a b.txt x;Drop true false /tmp/a b.txt x;"));
}

void TestEventFilter::nestedEventsKeepTheOuterOne()
{
    // Moving the focus causes two events of the same filter.
    QLineEdit* const edit = watch(
        QStringLiteral("filter = \"KeyPress FocusOut\""),
        QStringLiteral("if (e.type == 'KeyPress') { ctx.control('other').setFocus(); f.setEatEvent(true); "
                       "ctx.field('text').value = f.eventControl() ? 'still there' : 'lost'; }"));
    QVERIFY(edit);
    edit->setFocus();
    QTest::keyClicks(edit, QStringLiteral("a"));
    QCOMPARE(edit->text(), QString());
    QCOMPARE(_panel->field("text")->stringValue(), QStringLiteral("still there"));
}

void TestEventFilter::commandsMayCloseThePanel()
{
    QLineEdit* const edit =
        watch(QStringLiteral("filter = KeyPress"), QStringLiteral("ctx.window().close(); ctx.remove()"));
    QVERIFY(edit);
    QTest::keyClick(edit, Qt::Key_A);
    QTRY_VERIFY(!_panel->module());
}

void TestEventFilter::badNamesAreReported()
{
    _panel->open(QStringLiteral("LineEdit { name = x } EventFilter { filter = \"Nothing KeyPress\" control = y }"));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(QStringLiteral("unknown event name: Nothing")), qPrintable(messages));
    QVERIFY2(messages.contains(QStringLiteral("control not found")), qPrintable(messages));
}

QTEST_MAIN(TestEventFilter)
#include "TestEventFilter.moc"
