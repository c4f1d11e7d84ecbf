#include "FieldPanel.h"
#include "ORVALineEdit.h"
#include "ORVANumberField.h"
#include "ORVAStepButtons.h"

#include <array>
#include <map>
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDialog>
#include <QDropEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QTabBar>

namespace {

/// Uses whatever the row offers: types, chooses, clicks or drops a colour.
void changeLastValue(ORVAWidgetControl* row, const char* number)
{
    const auto edits = row->widget()->findChildren<QLineEdit*>();
    if (!edits.isEmpty()) {
        QLineEdit* const edit = edits.last();
        edit->setFocus();
        QTest::keyClick(edit, Qt::Key_End);
        QTest::keyClick(edit, Qt::Key_Home, Qt::ShiftModifier);
        const QString before = edit->text().left(edit->text().lastIndexOf(QLatin1Char(' ')) + 1);
        QTest::keyClicks(
            edit, before.simplified() + QLatin1String(before.isEmpty() ? "" : " ") + QLatin1String(number));
        QTest::keyClick(edit, Qt::Key_Return);
    }
    auto* const button = FieldPanel::part<QAbstractButton>(row);
    if (auto* box = FieldPanel::part<QComboBox>(row)) {
        QTest::keyClick(box, Qt::Key_Down);
    } else if (button && button->acceptDrops()) {
        QMimeData color;
        color.setColorData(QColor(0, 51, 255));
        QDragEnterEvent enter({5, 5}, Qt::CopyAction, &color, Qt::LeftButton, {});
        QCoreApplication::sendEvent(button, &enter);
        QDropEvent drop({5, 5}, Qt::CopyAction, &color, Qt::LeftButton, {});
        QCoreApplication::sendEvent(button, &drop);
    } else if (button) {
        QTest::mouseClick(button, Qt::LeftButton, {}, {5, button->height() / 2});
    }
}

} // namespace

/// Each editor of a field, used as a user does: nothing changes by itself, and every input arrives once and exactly.
class TestFieldEditors : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _panel = std::make_unique<FieldPanel>(); }
    void openingChangesNothing();
    void scrollingChangesNothing();
    void typedTextArrivesOnce_data();
    void typedTextArrivesOnce();
    void typedTextCountsForCommands();
    void typingGoesOnWhereItWas();
    void interruptionsShowWhatCounts();
    void boxesTakeOnlyWhatWasTyped();
    void aWaitingRotationIsAppliedOnClosing();
    void unreadableTextIsTakenBack();
    void numbersAreShownAsTyped();
    void numbersInLargeLettersAreShownWhole();
    void longNumbersPushNoneOutOfSight();
    void roundedDisplaysAreEditedInFull();
    void stepsArriveOnce_data();
    void stepsArriveOnce();
    void dragsArriveOncePerStep_data();
    void dragsArriveOncePerStep();
    void clicksArriveOnce_data();
    void clicksArriveOnce();
    void returnKeepsWhatTheEditCantHold();
    void onePanelHoldsEveryType();

private:
    std::unique_ptr<FieldPanel> _panel;
};

void TestFieldEditors::openingChangesNothing()
{
    QString tags;
    for (const char* name :
         {"text", "empty", "count", "free", "real", "level", "on", "mode", "go", "color", "vector", "plane",
          "turned"}) {
        tags += QStringLiteral("Field %1 { slider = yes step = 1 browseButton = yes } Field %1 { edit = no } ")
                    .arg(QLatin1String(name));
    }
    tags += QStringLiteral(R"(
        ComboBox text {} ComboBox empty { comboField = list editable = no } ComboBox text { editable = no comboField = empty }
        NumberEdit real {} Slider level {} Slider count {} ThumbWheel level {} ThumbWheel count {} ThumbWheel turned {}
        IntervalSlider { lowerField = level upperField = upper } IntervalSlider { widthField = level centerField = upper }
        VectorEdit vector {} CheckBox on {} CheckBox count {} Button on {} Button go {} ToolButton on {} LineEdit real {})");

    for (const int flags : {int(ORVAModule::DefaultWindowFlags), int(ORVAModule::ParameterWindowFlags)}) {
        _panel->open(QStringLiteral("Label Before { name = x }"));
        std::vector<std::unique_ptr<Arrivals>> arrivals;
        const QStringList names = _panel->module()->parameters();
        for (const QString& name : names) {
            arrivals.push_back(std::make_unique<Arrivals>(_panel->module()->field(name)));
        }
        NetworkEnvironment::takeMessages();
        ORVAWindowControl* window =
            _panel->module()->showWindowFromString(QStringLiteral("Window { Vertical { %1 } }").arg(tags), flags);
        QVERIFY(QTest::qWaitForWindowExposed(window->widget()));
        window->widget()->resize(900, 900);
        QCoreApplication::processEvents();
        for (const auto& list : arrivals) {
            QCOMPARE(list->text(), QString());
        }
        const QString messages = NetworkEnvironment::takeMessages();
        QVERIFY2(!messages.contains(QStringLiteral("Semantic")), qPrintable(messages));
    }
}

void TestFieldEditors::scrollingChangesNothing()
{
    for (const auto& [tag, name] :
         {std::pair("Field mode { name = x }", "mode"), std::pair("ButtonBar mode { name = x show = one }", "mode"),
          std::pair("ComboBox text { name = x comboField = list }", "text"),
          std::pair("NumberEdit count { name = x }", "count"), std::pair("Slider count { name = x }", "count"),
          std::pair("ThumbWheel count { name = x }", "count")}) {
        ORVAWidgetControl* const control = _panel->open(
            QStringLiteral("LineEdit empty {} ScrollView { fh = 60 %1 Empty { fh = 300 } }").arg(QLatin1String(tag)));
        QVERIFY(control);
        const Arrivals arrivals(_panel->field(name));
        QWidget* const box = FieldPanel::part<QComboBox>(control);
        QWidget* const editor = box ? box : control->widget();
        QWheelEvent turn({5, 5}, editor->mapToGlobal({5, 5}), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&turn); // only a real turn moves the keyboard
        qApp->notify(editor, &turn);
        QVERIFY2(arrivals.count() == 0, tag);
    }
}

void TestFieldEditors::typedTextArrivesOnce_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("arrived");

    QTest::newRow("text") << "Field text"
                          << "text"
                          << "a <b> & c"
                          << "a <b> & c";
    QTest::newRow("cleared text") << "Field text"
                                  << "text"
                                  << ""
                                  << "";
    QTest::newRow("text of a box") << "Field text comboBox"
                                   << "text"
                                   << "new"
                                   << "new";
    QTest::newRow("cleared box") << "Field text comboBox"
                                 << "text"
                                 << ""
                                 << "";
    QTest::newRow("whole number") << "Field count"
                                  << "count"
                                  << "17"
                                  << "17";
    QTest::newRow("number beyond the limit") << "Field count"
                                             << "count"
                                             << "99"
                                             << "40";
    QTest::newRow("whole number with exponent") << "Field count"
                                                << "count"
                                                << "1e1"
                                                << "10";
    QTest::newRow("refused letters") << "Field count"
                                     << "count"
                                     << "1a7"
                                     << "17";
    QTest::newRow("float") << "Field level"
                           << "level"
                           << "0.5"
                           << "0.5";
    QTest::newRow("double") << "Field real"
                            << "real"
                            << "-1234567.125"
                            << "-1234567.125";
    QTest::newRow("decimal comma") << "Field real"
                                   << "real"
                                   << "112,5"
                                   << "112.5";
    QTest::newRow("decimal comma in a vector") << "Field vector"
                                               << "vector"
                                               << "-,5"
                                               << "-0.5 20.12345 -3";
    QTest::newRow("decimal comma in a LineEdit") << "LineEdit real"
                                                 << "real"
                                                 << "112,5"
                                                 << "112.5";
    QTest::newRow("decimal comma in a ComboBox") << "ComboBox real"
                                                 << "real"
                                                 << "112,5"
                                                 << "112.5";
    QTest::newRow("number that begins like an entry") << "ComboBox real"
                                                      << "real"
                                                      << "12"
                                                      << "12";
    QTest::newRow("numbers with commas between") << "LineEdit vector"
                                                 << "vector"
                                                 << "1, 2,3"
                                                 << "1 2 3";
    QTest::newRow("numbers in brackets") << "LineEdit vector"
                                         << "vector"
                                         << "array([1, 2, 3])"
                                         << "1 2 3";
    QTest::newRow("numbers with decimal commas") << "LineEdit vector"
                                                 << "vector"
                                                 << "1,5 -2,25 3"
                                                 << "1.5 -2.25 3";
    QTest::newRow("one component") << "Field vector"
                                   << "vector"
                                   << "7"
                                   << "7 20.12345 -3";
    QTest::newRow("colour as vector") << "VectorEdit color"
                                      << "color"
                                      << "1"
                                      << "1 0.5 0";
    QTest::newRow("LineEdit") << "LineEdit text"
                              << "text"
                              << "typed"
                              << "typed";
    QTest::newRow("LineEdit of a number") << "LineEdit real"
                                          << "real"
                                          << "2.5"
                                          << "2.5";
    QTest::newRow("NumberEdit") << "NumberEdit real"
                                << "real"
                                << "1e3"
                                << "1000";
    QTest::newRow("ComboBox") << "ComboBox text"
                              << "text"
                              << "typed"
                              << "typed";
}

void TestFieldEditors::typedTextArrivesOnce()
{
    QFETCH(QString, tag);
    QFETCH(QString, name);
    QFETCH(QString, typed);
    QFETCH(QString, arrived);

    const bool comboBox = tag.endsWith(QLatin1String(" comboBox"));
    tag.remove(QStringLiteral(" comboBox"));
    enum class End { Return, Leaving, ClosingBelowMenu };
    for (const End end : {End::Return, End::Leaving, End::ClosingBelowMenu}) {
        ORVAWidgetControl* control =
            _panel->open(QStringLiteral("%1 { name = x %2 } LineEdit { name = other }")
                             .arg(tag, comboBox ? QStringLiteral("comboBox = yes items { item one {} }") : QString()));
        QVERIFY(control);
        Arrivals arrivals(_panel->field(qPrintable(name)));
        QWidget* edit = FieldPanel::part<QComboBox>(control);
        edit = edit ? edit : FieldPanel::part<QLineEdit>(control);
        edit->setFocus();
        QWidget* const line = FieldPanel::part<QLineEdit>(control);
        const auto ground = [line] { return line->grab().toImage().pixelColor(line->width() - 1, 3); };
        const QColor groundBefore = ground();
        QTest::keyClick(edit, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(edit, Qt::Key_Delete);
        QTest::keyClicks(edit, typed);
        QCOMPARE(arrivals.text(), QString());
        // What doesn't count yet looks so.
        QVERIFY(ground() != groundBefore);
        if (end == End::Return) {
            QTest::keyClick(edit, Qt::Key_Return);
            QCOMPARE(arrivals.text(), QStringLiteral("user ") + arrived);
            QCOMPARE(ground(), groundBefore);
        }
        if (end == End::ClosingBelowMenu) {
            QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, edit->mapToGlobal({5, 5}));
            QCoreApplication::sendEvent(FieldPanel::part<QLineEdit>(control), &click);
            QVERIFY(QApplication::activePopupWidget());
            _panel->window()->close();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        } else {
            _panel->control("other")->setFocus();
        }
        QCOMPARE(arrivals.text(), QStringLiteral("user ") + arrived);
    }
}

/// Tabs, tool buttons and keys leave the keyboard in the editor, and the user types on.
void TestFieldEditors::typedTextCountsForCommands()
{
    for (const char* tag : {"LineEdit text { name = x }", "ComboBox text { name = x items { item tab {} } }"}) {
        _panel->open(QStringLiteral("%1 TabView { name = tab Category One {} } ToolButton go { name = Tool } "
                                    "Accel { key = F7 field = go }")
                         .arg(QLatin1String(tag)));
        auto* const edit = _panel->control("x")->widget();
        edit->setFocus();
        QTest::keyClick(edit, Qt::Key_A, Qt::ControlModifier);
        const Arrivals arrivals(_panel->field("text"));
        for (const char* way : {"tab", "Tool", "Key"}) {
            QTest::keyClicks(edit, QLatin1String(way));
            if (auto* const control = _panel->control(way)) {
                auto* const bar = control->widget()->findChild<QTabBar*>();
                QTest::mouseClick(bar ? bar : control->widget(), Qt::LeftButton, {}, {8, 8});
            } else {
                QTest::keyClick(edit, Qt::Key_F7);
            }
        }
        QCOMPARE(arrivals.text(), QStringLiteral("user tab|user tabTool|user tabToolKey"));
        QVERIFY(edit->hasFocus());
    }
}

/// Neither a command nor a text that a script proposes moves the place or changes what stands before it.
void TestFieldEditors::typingGoesOnWhereItWas()
{
    auto* const number = FieldPanel::part<QLineEdit>(_panel->open(
        QStringLiteral("NumberEdit real { name = x } LineEdit { name = y } Accel { key = F7 field = go }")));
    number->setFocus();
    number->selectAll();
    QTest::keyClicks(number, QStringLiteral("-"));
    QTest::keyClick(number, Qt::Key_F7);
    QTest::keyClicks(number, QStringLiteral("1.50"));
    QTest::keyClick(number, Qt::Key_F7);
    QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("-1.5"));
    QTest::keyClicks(number, QStringLiteral("5"));

    auto* const line = FieldPanel::part<QLineEdit>(_panel->control("y"));
    line->setFocus();
    QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("-1.505"));
    QTest::keyClicks(line, QStringLiteral("ab"));
    number->setFocus();
    line->setText(QStringLiteral("scan_"));
    line->setFocus();
    QTest::keyClicks(line, QStringLiteral("1"));
    QCOMPARE(line->text(), QStringLiteral("scan_1"));

    // A listener may write capitals, and Return the whole text. The third click takes it, though the hand moves.
    auto* const text = FieldPanel::part<QLineEdit>(_panel->open(QStringLiteral("LineEdit text { name = x }")));
    connect(text, &QLineEdit::textEdited, text, [this](const QString& typed) {
        _panel->field("text")->setStringValue(typed.toUpper());
    });
    for (const char* typed : {"one two", "THREE FOUR"}) {
        QTest::mouseDClick(text, Qt::LeftButton, {}, {8, 8});
        QTest::mousePress(text, Qt::LeftButton, {}, {8, 8});
        QMouseEvent move(QEvent::MouseMove, {9, 8}, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(text, &move);
        QTest::mouseRelease(text, Qt::LeftButton, {}, {9, 8});
        QTest::keyClicks(text, QLatin1String(typed));
        QTest::keyClick(text, Qt::Key_Return);
        QTest::keyClicks(text, QStringLiteral("!"));
        QCOMPARE(text->text(), QString::fromLatin1(typed).toUpper() + QLatin1Char('!'));
    }

    auto* const box = FieldPanel::part<QComboBox>(
        _panel->open(QStringLiteral("ComboBox real { name = x items { item 3.0 {} } } Accel { key = F7 field = go }")));
    box->setFocus();
    for (const auto& [half, rest, value] : {std::array{"3.", "25", "3.25"}, std::array{"3", "5", "35"}}) {
        box->lineEdit()->selectAll();
        QTest::keyClicks(box, QLatin1String(half));
        QTest::keyClick(box, Qt::Key_F7);
        QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("3"));
        QTest::keyClicks(box, QLatin1String(rest));
        QTest::keyClick(box, Qt::Key_Return);
        QCOMPARE(_panel->field("real")->stringValue(), QLatin1String(value));
        QCOMPARE(box->findText(QStringLiteral("3")), -1);
    }

    // Half a value may be none, or lie outside the limits.
    static const struct
    {
        const char* tag;
        const char* halves[2];
        const char* value;
    } halves[] = {{"LineEdit vector", {"1 2", " 3"}, "1 2 3"}, {"NumberEdit count", {"3", "5"}, "35"}};
    for (const auto& row : halves) {
        auto* const edit = FieldPanel::part<QLineEdit>(_panel->open(
            QLatin1String(row.tag) +
            QStringLiteral(" { name = x } LineEdit { name = y } Accel { key = F7 field = go }")));
        qobject_cast<ORVANumberField*>(_panel->field("count"))->setMinValue(20);
        edit->setFocus();
        edit->selectAll();
        for (const char* half : row.halves) {
            QTest::keyClicks(edit, QLatin1String(half));
            QTest::keyClick(edit, Qt::Key_F7);
        }
        _panel->control("y")->setFocus();
        QCOMPARE(_panel->field(QByteArray(row.tag).split(' ')[1])->stringValue(), QLatin1String(row.value));
    }

    auto* const table = FieldPanel::part<QAbstractItemView>(_panel->open(QStringLiteral(
        "ListView { name = x layout = e rowSeparator = ! values = A!b } Accel { key = F7 field = go }")));
    table->edit(table->model()->index(0, 0));
    auto* const cell = table->findChild<QLineEdit*>();
    QTest::keyClicks(cell, QStringLiteral("1"));
    QTest::keyClick(cell, Qt::Key_F7);
    QVERIFY(cell->hasFocus());
}

/// What a listener or the field's limits make of the text is seen at once, and what is typed after it counts, too.
void TestFieldEditors::interruptionsShowWhatCounts()
{
    auto* const number = FieldPanel::part<QLineEdit>(_panel->open(
        QStringLiteral("NumberEdit level { name = x } LineEdit text { name = y } Accel { key = F7 field = go }")));
    number->setFocus();
    number->selectAll();
    QTest::keyClicks(number, QStringLiteral("15"));
    QTest::keyClick(number, Qt::Key_F7);
    QCOMPARE(number->text(), QStringLiteral("1"));
    QTest::keyClicks(number, QStringLiteral("5"));
    number->selectAll();
    QTest::keyClick(number, Qt::Key_F7);
    QTest::keyClicks(number, QStringLiteral("0"));
    QCOMPARE(number->text(), QStringLiteral("0"));

    // Qt takes a text for unmodified that has as many steps to undo as the one that was handed over.
    auto* const line = FieldPanel::part<QLineEdit>(_panel->control("y"));
    for (const Qt::Key key : {Qt::Key_F7, Qt::Key_Return}) {
        line->setFocus();
        line->clear();
        QTest::keyClicks(line, QStringLiteral("one"));
        QTest::keyClick(line, key);
        QTest::keyClick(line, Qt::Key_Z, Qt::ControlModifier);
        QTest::keyClicks(line, QStringLiteral("two"));
        number->setFocus();
        QCOMPARE(_panel->field("text")->stringValue(), QStringLiteral("two"));
    }

    // A tool button may tidy the text.
    line->setFocus();
    line->selectAll();
    QTest::keyClicks(line, QStringLiteral("two  words"));
    QTest::keyClick(line, Qt::Key_F7);
    _panel->field("text")->setStringValue(QStringLiteral("two words"));
    QCOMPARE(line->text(), QStringLiteral("two words"));

    auto* const large = FieldPanel::part<QLineEdit>(
        _panel->open(QStringLiteral("NumberEdit real { name = x step = 1 } Accel { key = F7 field = go }")));
    large->setFocus();
    large->selectAll();
    QTest::keyClicks(large, QStringLiteral("201234567"));
    QTest::keyClick(large, Qt::Key_F7);
    QTest::keyClick(large, Qt::Key_Up);
    QCOMPARE(large->text(), QStringLiteral("201234568"));

    for (const bool byControl : {true, false}) {
        ORVAWidgetControl* const control =
            _panel->open(QStringLiteral("LineEdit text { name = x } Accel { key = F7 field = go }"));
        auto* const emptied = FieldPanel::part<ORVALineEdit>(control);
        QString taken;
        const auto connection = connect(emptied, &ORVALineEdit::lostFocus, this, [&] {
            taken += emptied->text();
            if (byControl) {
                QMetaObject::invokeMethod(control, "setText", Q_ARG(QString, QString()));
            } else {
                _panel->field("text")->setStringValue(QString());
            }
        });
        emptied->setFocus();
        emptied->selectAll();
        for (const char* text : {"ab", "cd"}) {
            QTest::keyClicks(emptied, QLatin1String(text));
            QTest::keyClick(emptied, Qt::Key_F7);
        }
        disconnect(connection);
        QCOMPARE(taken, QStringLiteral("abcd"));
    }
}

/// Scripts may show another text than that of the field, and who types may look into the list.
void TestFieldEditors::boxesTakeOnlyWhatWasTyped()
{
    ORVAWidgetControl* const control = _panel->open(QStringLiteral("ComboBox text { name = x } LineEdit { name = y }"));
    const Arrivals arrivals(_panel->field("text"));
    auto* const box = FieldPanel::part<QComboBox>(control);
    box->setFocus();
    QMetaObject::invokeMethod(control, "setItems", Q_ARG(QStringList, QStringList(QStringLiteral("other"))));
    QCOMPARE(box->currentText(), QStringLiteral("other"));
    _panel->control("y")->setFocus();
    box->setFocus();
    QTest::keyClick(box, Qt::Key_N);
    box->showPopup();
    box->hidePopup();
    QMetaObject::invokeMethod(control, "setItems", Q_ARG(QStringList, QStringList(QStringLiteral("other"))));
    _panel->control("y")->setFocus();
    QCOMPARE(arrivals.text(), QString());

    // Who went elsewhere from the menu bar, and comes back by Tab, replaces the whole text.
    box->setFocus();
    box->lineEdit()->selectAll();
    QTest::keyClick(box, Qt::Key_O);
    _panel->control("y")->widget()->setFocus(Qt::MenuBarFocusReason);
    box->setFocus(Qt::TabFocusReason);
    QTest::keyClick(box, Qt::Key_X);
    QCOMPARE(box->currentText(), QStringLiteral("x"));

    // After a look at the menu bar, a selected number still gives way to the next one.
    auto* const number =
        FieldPanel::part<QComboBox>(_panel->open(QStringLiteral("ComboBox real { name = x } LineEdit { name = y }")));
    number->setFocus();
    number->lineEdit()->selectAll();
    _panel->control("y")->widget()->setFocus(Qt::MenuBarFocusReason);
    number->setFocus(Qt::MenuBarFocusReason);
    QTest::keyClick(number, Qt::Key_7);
    QCOMPARE(number->currentText(), QStringLiteral("7"));

    // Return takes neither an entry for the text, nor an earlier text for one that a script wrote in capitals.
    auto* const written = FieldPanel::part<QComboBox>(_panel->open(
        QStringLiteral("Field text { name = x comboBox = yes items { item one {} } } Accel { key = F7 field = go }")));
    written->setFocus();
    for (const QString& text : {QStringLiteral("two words"), QStringLiteral("TWO WORDS")}) {
        _panel->field("text")->setStringValue(text);
        written->lineEdit()->selectAll();
        QTest::keyClick(written, Qt::Key_Return);
        QCOMPARE(_panel->field("text")->stringValue(), text);
        QTest::keyClick(written, Qt::Key_F7);
    }
}

void TestFieldEditors::aWaitingRotationIsAppliedOnClosing()
{
    for (const char* tag : {"Field", "VectorEdit"}) {
        ORVAWidgetControl* const control = _panel->open(QStringLiteral("%1 turned { name = x }").arg(tag));
        const Arrivals arrivals(_panel->field("turned"));
        auto* const edit = FieldPanel::part<QLineEdit>(control);
        edit->selectAll();
        QTest::keyClicks(edit, QStringLiteral("2"));
        QCOMPARE(arrivals.text(), QString());
        _panel->window()->close();
        QCOMPARE(arrivals.text(), QStringLiteral("user 2 0 1 1.5"));
    }
}

/// Return on a number that nobody edited tells the observers again, without the rounding of the display.
void TestFieldEditors::unreadableTextIsTakenBack()
{
    ORVAWidgetControl* control = _panel->open(
        QStringLiteral("Field real { name = x format = %.0f } Field vector { name = v format = \"%.1f mm\" }"));
    auto* edit = FieldPanel::part<QLineEdit>(control);
    Arrivals arrivals(_panel->field("real"));
    QCOMPARE(edit->text(), QStringLiteral("123457"));
    QTest::keyClick(edit, Qt::Key_Return);
    QCOMPARE(arrivals.text(), QStringLiteral("user 123456.789"));

    for (const char* typed : {"-", "1,500.5", "1 000", "1.2.3", "1e400"}) {
        for (const bool byReturn : {true, false}) {
            edit->setFocus();
            QTest::keyClick(edit, Qt::Key_A, Qt::ControlModifier);
            QTest::keyClicks(edit, QLatin1String(typed));
            if (byReturn) {
                QTest::keyClick(edit, Qt::Key_Return);
            } else {
                _panel->control("v")->widget()->findChild<QLineEdit*>()->setFocus();
            }
            QCOMPARE(arrivals.count(), 1);
            QCOMPARE(edit->text(), QStringLiteral("123457"));
            const auto* const remark = edit->findChild<QLabel*>();
            QVERIFY(remark && remark->isVisible() && remark->text().contains(QLatin1String(typed)));
        }
    }

    // The remark doesn't hide where the user goes on.
    const auto parts = _panel->control("v")->widget()->findChildren<QLineEdit*>();
    parts[0]->setFocus();
    parts[0]->selectAll();
    QTest::keyClicks(parts[0], QStringLiteral("-"));
    parts[1]->setFocus();
    const auto* const remark = parts[0]->findChild<QLabel*>();
    QVERIFY(remark && !remark->geometry().contains(parts[1]->mapToGlobal(parts[1]->rect().center())));

    // The unit that a format puts behind the number may stay, be cut short or go.
    Arrivals vectors(_panel->field("vector"));
    edit = FieldPanel::part<QLineEdit>(_panel->control("v"));
    QCOMPARE(edit->text(), QStringLiteral("10.0 mm"));
    for (const int deleted : {0, 1, 3}) {
        QTest::keyClick(edit, Qt::Key_Home);
        QTest::keyClicks(edit, QStringLiteral("1"));
        QTest::keyClick(edit, Qt::Key_End);
        for (int i = 0; i < deleted; ++i) {
            QTest::keyClick(edit, Qt::Key_Backspace);
        }
        QTest::keyClick(edit, Qt::Key_Return);
    }
    QCOMPARE(vectors.text(), QStringLiteral("user 110 20.12345 -3|user 1110 20.12345 -3|user 11110 20.12345 -3"));

    // What is typed is meant as it stands, also when the display looked the same before.
    for (const auto& [name, typed] : {std::pair{"x", "123457"}, std::pair{"v", "20.1 mm"}}) {
        edit = _panel->control(name)->widget()->findChildren<QLineEdit*>().at(*name == 'v');
        edit->selectAll();
        QTest::keyClicks(edit, QLatin1String(typed));
        QTest::keyClick(edit, Qt::Key_Return);
    }
    QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("123457"));
    QCOMPARE(_panel->field("vector")->stringValue(), QStringLiteral("11110 20.1 -3"));

    // A box, too, keeps its number.
    control = _panel->open(QStringLiteral("ComboBox real { name = x }"));
    auto* const box = FieldPanel::part<QComboBox>(control);
    QTest::keyClick(box, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(box, QStringLiteral("1,500.5"));
    QTest::keyClick(box, Qt::Key_Return);
    QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("123456.789"));
    QCOMPARE(box->currentText(), QStringLiteral("123456.789"));
    // And shows it, whatever a comma was meant for.
    for (int i = 0; i < 2; ++i) {
        box->lineEdit()->selectAll();
        QTest::keyClicks(box, QStringLiteral("1,000"));
        QTest::keyClick(box, Qt::Key_Return);
        QCOMPARE(box->currentText(), QStringLiteral("1"));
        QCOMPARE(box->currentIndex(), box->count() - 1);
    }
    QTest::keyClick(box, Qt::Key_Up);
    QCOMPARE(box->currentText(), QStringLiteral("123456.789"));
    // Who saves in between sees it once he leaves.
    box->lineEdit()->selectAll();
    QTest::keyClicks(box, QStringLiteral("1,250"));
    static_cast<ORVALineEdit*>(box->lineEdit())->interrupt();
    box->lineEdit()->clearFocus();
    QCOMPARE(box->currentText(), QStringLiteral("1.25"));
    // Papers have a minus of their own.
    box->lineEdit()->selectAll();
    box->lineEdit()->insert(QStringLiteral("\u22123"));
    QTest::keyClick(box->lineEdit(), Qt::Key_Return);
    QCOMPARE(_panel->field("real")->stringValue(), QStringLiteral("-3"));

    // In a whole number a comma can only part thousands.
    edit = FieldPanel::part<QLineEdit>(_panel->open(QStringLiteral("Field count { name = x }")));
    const QString count = _panel->field("count")->stringValue();
    edit->selectAll();
    QTest::keyClicks(edit, QStringLiteral("1,000"));
    QTest::keyClick(edit, Qt::Key_Return);
    QCOMPARE(_panel->field("count")->stringValue(), count);
}

void TestFieldEditors::numbersAreShownAsTyped()
{
    const struct
    {
        const char* tag;
        const char* typed;
        const char* rest = "";
    } cases[] = {{"Field real { name = x }", "-1234567.5"}, {"NumberEdit real { name = x }", "1000000"},
                 {"Field level { name = x }", "0.0015"},    {"NumberEdit level { name = x }", "0.1234567"},
                 {"ComboBox level { name = x }", "0.3"},    {"LineEdit color { name = x }", "0.25", " 0.5 0"}};
    for (const auto& [tag, typed, rest] : cases) {
        auto* const edit = FieldPanel::part<QLineEdit>(
            _panel->open(QStringLiteral("Vertical { w = 300 %1 }").arg(QLatin1String(tag))));
        QTest::mouseDClick(edit, Qt::LeftButton, {}, {5, 5});
        QTest::keyClicks(edit, QLatin1String(typed));
        QTest::keyClick(edit, Qt::Key_Return);
        QTRY_COMPARE(edit->text(), QString(typed) + rest);
        QVERIFY2(edit->width() > edit->fontMetrics().horizontalAdvance(QLatin1String(typed)), tag);
    }
}

void TestFieldEditors::numbersInLargeLettersAreShownWhole()
{
    for (const char* tag : {"Field real { name = x }", "NumberEdit real { name = x }"}) {
        const auto* const edit = FieldPanel::part<QLineEdit>(_panel->open(
            QStringLiteral("Vertical { style = large { editFont { size = 40 } } %1 }").arg(QLatin1String(tag))));
        QCOMPARE(edit->font().pointSize(), 40);
        QVERIFY2(edit->height() >= edit->fontMetrics().height(), tag);
    }
}

void TestFieldEditors::longNumbersPushNoneOutOfSight()
{
    const QWidget* const vector = _panel->open(QStringLiteral("Field turned { name = x }"))->widget();
    _panel->field("turned")->setStringValue(QStringLiteral("0.1234567 -0.7654321 0.000123456 1.234567"));
    QCoreApplication::processEvents();
    const QList<QLineEdit*> edits = vector->findChildren<QLineEdit*>();
    QCOMPARE(edits.size(), 4);
    for (const QLineEdit* edit : edits) {
        QCOMPARE(edit->visibleRegion().boundingRect(), edit->rect());
    }
}

void TestFieldEditors::roundedDisplaysAreEditedInFull()
{
    for (const char* tag : {"Field real { name = x }", "Field vector { name = x }"}) {
        auto* const edit = FieldPanel::part<QLineEdit>(_panel->open(QString::fromLatin1(tag)));
        ORVAField* const field = _panel->field(QString::fromLatin1(tag).contains("real") ? "real" : "vector");
        edit->setFixedWidth(edit->fontMetrics().horizontalAdvance(QStringLiteral("-1235")) + 8);
        field->setStringValue(QStringLiteral("-1234.56 0 0"));
        QCoreApplication::processEvents();
        QVERIFY(edit->text() != QStringLiteral("-1234.56"));
        QTest::mouseClick(edit, Qt::LeftButton);
        QTest::keyClick(edit, Qt::Key_Home);
        QTest::keyClick(edit, Qt::Key_Delete);
        QTest::keyClick(edit, Qt::Key_Return);
        QVERIFY2(field->stringValue().startsWith(QLatin1String("1234.5")), qPrintable(field->stringValue()));
    }
}

void TestFieldEditors::stepsArriveOnce_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("arrived");

    const auto row = [](const char* title, const char* tag, const char* name, const char* keys, const char* arrived) {
        QTest::newRow(title) << tag << name << keys << arrived;
    };
    row("whole number", "Field count { name = x }", "count", "ud", "user 13|user 12");
    row("big step", "Field free { name = x stepstep = 5 }", "free", "U", "user 14");
    row("stops at the limit", "Field count { name = x step = 30 }", "count", "u", "user 40");
    row("wraps at the limit", "Field count { name = x step = 30 wrap = yes }", "count", "u", "user 2");
    row("buttons", "Field count { name = x step = 2 stepstep = 10 }", "count", "+-", "user 14|user 12");
    row("wheel", "Field count { name = x }", "count", "w", "user 13");
    row("touchpad", "Field count { name = x }", "count", "sss", "user 13|user 14|user 15|user 16");
    row("touchpad over a box", "ComboBox text { name = x items { item a {} item b {} item \"some words\" {} } }",
        "text", "s", "user b");
    row("touchpad over a slider", "Slider level { name = x snap = 0.25 autoPageStep = 25 }", "level", "ws",
        "user 0.5|user 0.75");
    row("typed before", "Field count { name = x }", "count", "5u", "user 5|user 6");
    row("typed into a window that opens", "Field count { name = x }", "count", "o6u", "user 6|user 7");
    row("typed after Return and a menu", "Field count { name = x }", "count", "5\rm6u", "user 5|user 6|user 7");
    row("typed after a button", "Field count { name = x step = 1 }", "count", "+6u", "user 13|user 6|user 7");
    row("typed after Tab", "Field free { name = x step = 1 stepstep = 5 slider = yes } Field count {}", "count", "t6u",
        "user 6|user 7");
    row("typed around Tab in the only editor", "Field count { name = x slider = yes }", "count", "5t6u",
        "user 5|user 6|user 7");
    row("typed before Tab shows the next editor",
        "Field count { name = x } Box { visibleOn = \"count == 5\" Field free {} } Field real {}", "free", "5t6u",
        "user 6|user 7");
    row("typed before Tab disables the next editor",
        "Field count { name = x } Box { dependsOn = \"count != 5\" Field real {} } Field free {}", "free", "5t6u",
        "user 6|user 7");
    row("typed after a question that Tab has opened", "Field real { name = x } Field free {}", "free", "q5t6u",
        "user 6|user 7");
    row("typed after a title's letter", "Field on { name = x } Field free { title = &Free }", "free", "a6u",
        "user 6|user 7");
    row("vector after its title's letter", "Field on { name = x } Field vector { title = &Free }", "vector", "a6\r",
        "user 6 20.12345 -3");
    row("slider of a number", "Slider level { name = x snap = 0.25 }", "level", "rrl", "user 0.5|user 0.75|user 0.5");
    row("slider of few whole numbers", "Slider count { name = x }", "count", "rrl", "user 13|user 14|user 13");
    row("slider by pages", "Slider level { name = x autoPageStep = 50 }", "level", "pp", "user 0.75|user 1");
    row("slider whose range comes later", "Slider free { name = x autoPageStep = 10 }", "free", "Rp", "user 10");
    row("slider by pages of two", "Slider free { name = x pageStep = 2 }", "free", "Rp", "user 11");
    row("thumb wheel", "ThumbWheel level { name = x snap = 0.25 }", "level", "pppl",
        "user 0.25|user 0.5|user 0.5|user 0.5");
    row("thumb wheel without limits", "ThumbWheel free { name = x }", "free", "r", "");
    row("thumb wheel of a rotation", "ThumbWheel turned { name = x }", "turned", "l", "user 0 0 1 1.436624140547833");
}

void TestFieldEditors::stepsArriveOnce()
{
    QFETCH(QString, tag);
    QFETCH(QString, name);
    QFETCH(QString, keys);
    QFETCH(QString, arrived);

    ORVAWidgetControl* control = _panel->open(tag);
    QVERIFY(control);
    Arrivals arrivals(_panel->field(qPrintable(name)));
    QWidget* target = FieldPanel::part<QLineEdit>(control);
    if (!target) {
        target = control->widget();
    }
    if (keys.startsWith(QLatin1Char('5'))) {
        QTest::keyClick(target, Qt::Key_A, Qt::ControlModifier);
    }
    for (const QChar key : keys) {
        switch (key.toLatin1()) {
        case 'R':
            qobject_cast<ORVANumberField*>(_panel->field(qPrintable(name)))->setMinMaxValue(7, 11);
            break;
        case 'u':
            QTest::keyClick(target, Qt::Key_Up);
            break;
        case 'U':
            QTest::keyClick(target, Qt::Key_Up, Qt::ShiftModifier);
            break;
        case 'd':
            QTest::keyClick(target, Qt::Key_Down);
            break;
        case 'r':
            QTest::keyClick(target, Qt::Key_Right);
            break;
        case 'l':
            QTest::keyClick(target, Qt::Key_Left);
            break;
        case 'p':
            QTest::keyClick(target, Qt::Key_PageUp);
            break;
        case 'o':
            target->clearFocus();
            target->setFocus(Qt::ActiveWindowFocusReason);
            break;
        case 'q':
            connect(qobject_cast<ORVALineEdit*>(target), &ORVALineEdit::lostFocus, target, [] {
                QDialog question;
                QTimer::singleShot(0, &question, [&question] { question.done(becomesActive(&question)); });
                question.exec();
            });
            break;
        case 'm':
            target->window()->setFocus(Qt::MenuBarFocusReason);
            target->setFocus(Qt::MenuBarFocusReason);
            break;
        case 'a':
            QTest::keyClick(target, Qt::Key_F, Qt::AltModifier);
            target = QApplication::focusWidget();
            break;
        case 't':
            QTest::keyClick(target, Qt::Key_Tab);
            target = target->window()->focusWidget();
            break;
        case '+':
        case '-': {
            QWidget* const buttons = FieldPanel::part<ORVAStepButtons>(control);
            QTest::mouseClick(buttons, Qt::LeftButton, {}, {5, key == QLatin1Char('+') ? 2 : buttons->height() - 2});
            break;
        }
        case 'w':
        case 's':
            // Two fingers turn in small pieces, and drift aside.
            for (const QPoint& angle :
                 key == QLatin1Char('w') ? QVector<QPoint>{{0, 120}} : QVector<QPoint>{{-9, 80}, {}, {9, 5}, {9, 75}}) {
                QWheelEvent turn(
                    {5, 5}, target->mapToGlobal(QPoint(5, 5)), {}, angle, {}, {}, Qt::NoScrollPhase, false);
                QCoreApplication::sendEvent(target->inherits("QLineEdit") ? target->parentWidget() : target, &turn);
            }
            break;
        default:
            QTest::keyClick(target, key.toLatin1());
        }
    }
    QCOMPARE(arrivals.text(), arrived);
}

void TestFieldEditors::dragsArriveOncePerStep_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("name");
    QTest::addColumn<int>("most");

    QTest::newRow("slider") << "Slider level { name = x direction = horizontal w = 300 pressedIndicatorField = held }"
                            << "level" << 10;
    QTest::newRow("few whole numbers") << "Slider count { name = x direction = horizontal w = 300 snap = 10 }"
                                       << "count" << 5;
    QTest::newRow("slider that reports at the end")
        << "Slider level { name = x direction = horizontal w = 300 tracking = no }"
        << "level" << 1;
    QTest::newRow("field with slider") << "Field level { name = x slider = yes expandX = yes w = 400 }"
                                       << "level" << 10;
    QTest::newRow("interval")
        << "IntervalSlider { name = x direction = horizontal w = 300 lowerField = level upperField = upper }"
        << "upper" << 10;
    QTest::newRow("thumb wheel") << "ThumbWheel level { name = x direction = horizontal w = 300 }"
                                 << "level" << 10;
}

void TestFieldEditors::dragsArriveOncePerStep()
{
    QFETCH(QString, tag);
    QFETCH(QString, name);
    QFETCH(int, most);

    ORVAWidgetControl* control = _panel->open(tag);
    QVERIFY(control);
    QWidget* widget = FieldPanel::part<QAbstractSlider>(control);
    widget = widget ? widget : control->widget();
    auto* number = qobject_cast<ORVANumberField*>(_panel->field(qPrintable(name)));
    // Where the handle is.
    const double part = (number->doubleValue() - number->minValue()) / (number->maxValue() - number->minValue());
    const QPoint start(7 + int(part * (widget->width() - 14)), widget->height() / 2);
    Arrivals arrivals(number);
    Arrivals held(_panel->field("held"));
    QTest::mousePress(widget, Qt::LeftButton, {}, start);
    QCOMPARE(arrivals.count(), 0);
    for (int i = 1; i <= 10; ++i) {
        QMouseEvent move(QEvent::MouseMove, start + QPoint(6 * i, 0), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(widget, &move);
        QVERIFY2(arrivals.count() <= qMin(i, most), qPrintable(arrivals.text()));
    }
    QTest::mouseRelease(widget, Qt::LeftButton, {}, start + QPoint(60, 0));
    QVERIFY2(arrivals.count() > 0 && arrivals.count() <= most, qPrintable(arrivals.text()));
    QVERIFY(arrivals.text().startsWith(QLatin1String("user ")));
    if (tag.contains(QLatin1String("held"))) {
        QCOMPARE(held.text(), QStringLiteral("TRUE|FALSE"));
    }
}

void TestFieldEditors::clicksArriveOnce_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("arrived");

    const auto row = [](const char* tag, const char* name, const char* arrived) {
        QTest::newRow(tag) << tag << name << arrived;
    };
    row("Field on", "on", "user FALSE");
    row("Field go", "go", "user ");
    row("CheckBox on", "on", "user FALSE");
    row("CheckBox count", "count", "user 0");
    row("Button on", "on", "user FALSE");
    row("Button go", "go", "user ");
    row("ToolButton on", "on", "user FALSE");
    row("ToolButton go", "go", "user ");
}

void TestFieldEditors::clicksArriveOnce()
{
    QFETCH(QString, tag);
    QFETCH(QString, name);
    QFETCH(QString, arrived);
    ORVAWidgetControl* control = _panel->open(tag + QStringLiteral(" { name = x }"));
    QVERIFY(control);
    Arrivals arrivals(_panel->field(qPrintable(name)));
    FieldPanel::part<QAbstractButton>(control)->click();
    QCOMPARE(arrivals.text(), arrived);
}

void TestFieldEditors::returnKeepsWhatTheEditCantHold()
{
    auto* const edit =
        FieldPanel::part<QLineEdit>(_panel->open(QStringLiteral("Field real {} Field text { name = x }")));
    _panel->field("text")->setStringValue(QString(40000, QLatin1Char('x')));
    edit->setFocus();
    QTest::keyClick(edit, Qt::Key_Delete);
    QTest::keyClick(edit, Qt::Key_Return);
    QCOMPARE(_panel->field("text")->stringValue().size(), 39999);

    const QString value(1000001, QLatin1Char('x'));
    _panel->field("text")->setStringValue(value);
    const Arrivals arrivals(_panel->field("text"));
    QTest::keyClick(edit, Qt::Key_Return);
    QCOMPARE(arrivals.count(), 1);
    QCOMPARE(_panel->field("text")->stringValue().size(), value.size());
}

void TestFieldEditors::onePanelHoldsEveryType()
{
    // The last number that the row shows is replaced by 0.5, or by 5 where only whole numbers go.
    static const struct
    {
        const char* type;
        const char* tags;
        const char* arrived;
    } types[] = {
        {"String", "value = 7", "user 0.5"},
        {"Int", "value = 7", "user 5"},
        {"Float", "value = 7.1234567", "user 0.5"},
        {"Double", "value = 7.123456789", "user 0.5"},
        {"Vec2f", "value = \"1.25 2\"", "user 1.25 0.5"},
        {"Vec3f", "value = \"1.25 2 3\"", "user 1.25 2 0.5"},
        {"Vec4f", "value = \"1.25 2 3 4\"", "user 1.25 2 3 0.5"},
        {"Plane", "value = \"0 0 1 4\"", "user 0 0 1 0.5"},
        {"Rotation", "value = \"0 0 1 1\"", "user 0 0 1 0.5"},
        {"Matrix", "value = \"1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1\"", "user 1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 0.5"},
        {"Bool", "", "user TRUE"},
        {"Trigger", "", "user "},
        {"Enum", "items { item a {} item b {} }", "user b"},
        {"Color", "value = \"0.1234567 0 0\"", "user 0 0.2 1"},
        {"Image", "", ""},
        {"SoNode", "", ""},
        {"KXBase", "", ""},
    };
    QString parameters;
    QString inputs;
    QString rows;
    for (const auto& type : types) {
        (*type.arrived ? parameters : inputs) +=
            QStringLiteral("Field a%1 { type = %1 %2 } ").arg(type.type, type.tags);
        rows += QStringLiteral("Field a%1 { name = %1 } ").arg(type.type);
    }
    _panel->close();
    ORVAModule* const module =
        _panel->createModule(QStringLiteral("Interface { Parameters { %1 } Inputs { %2 } } Window { Vertical { %3 } }")
                                 .arg(parameters, inputs, rows));
    std::map<QString, Arrivals> arrivals;
    for (const auto& type : types) {
        arrivals.try_emplace(type.type, module->field(QStringLiteral("a") + type.type));
    }
    ORVAWindowControl* const window = module->showWindow(QString(), ORVAModule::ParameterWindowFlags);
    QVERIFY(becomesActive(window->widget()));

    for (const auto& type : types) {
        QCOMPARE(arrivals.at(type.type).text(), QString());
        changeLastValue(window->control(type.type), qstrcmp(type.type, "Int") == 0 ? "5" : "0.5");
    }
    for (const auto& type : types) {
        QCOMPARE(arrivals.at(type.type).text().simplified(), QString(type.arrived).trimmed());
    }
    module->remove();
}

QTEST_MAIN(TestFieldEditors)
#include "TestFieldEditors.moc"
