#include "FieldPanel.h"
#include "ORVALineNumberWidget.h"
#include "ORVAPushButton.h"
#include "ORVATextViewControl.h"
#include "ORVATextViewWidget.h"

#include <QScrollBar>
#include <QSyntaxHighlighter>
#include <QTextBlock>

class TestTextView : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _panel = std::make_unique<FieldPanel>(); }
    void applyWritesWhatWasTyped_data();
    void applyWritesWhatWasTyped();
    void aWaitingTextShowsAndIsAppliedOnClosing();
    void aCancelledDialogDropsAWaitingText();
    void coloursWriteNothingAndKeysDo_data();
    void coloursWriteNothingAndKeysDo();
    void aLogShowsItsEnd();
    void scriptsFillAnUnboundView();

private:
    QTextEdit* open(const QString& tags, int flags = ORVAModule::DefaultWindowFlags)
    {
        _control = qobject_cast<ORVATextViewControl*>(_panel->open(tags, flags));
        return _control ? view()->textEdit() : nullptr;
    }
    ORVATextViewWidget* view() const { return FieldPanel::part<ORVATextViewWidget>(_control); }

    std::unique_ptr<FieldPanel> _panel;
    ORVATextViewControl* _control = nullptr;
};

void TestTextView::applyWritesWhatWasTyped_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("shown");
    QTest::addColumn<QString>("edited");
    QTest::newRow("plain") << ""
                           << "a\u00a0b\n\tc"
                           << "a b\n\tc"
                           << "a\u00a0b\n\tcx";
    QTest::newRow("looks rich") << ""
                                << "<img src='/dev/zero'>"
                                << "<img src='/dev/zero'>"
                                << "<img src='/dev/zero'>x";
    QTest::newRow("may be rich") << "textFormat = Auto"
                                 << "<b>bold</b>"
                                 << "bold"
                                 << "boldx</span>";
    QTest::newRow("told plain") << "textFormat = Plain"
                                << "<b>bold</b>"
                                << "<b>bold</b>"
                                << "<b>bold</b>x";
    QTest::newRow("code") << "syntaxHighlighting = qsa"
                          << "<b>bold</b>"
                          << "<b>bold</b>"
                          << "<b>bold</b>x";
}

void TestTextView::applyWritesWhatWasTyped()
{
    QFETCH(QString, tags);
    QFETCH(QString, value);
    QFETCH(QString, edited);
    QTextEdit* const edit = open("TextView text { name = x " + tags + " }");
    _panel->field("text")->setStringValue(value);
    QTEST(edit->toPlainText(), "shown");
    const Arrivals arrivals(_panel->field("text"));
    view()->applyButton()->click();
    QCOMPARE(arrivals.text(), "user " + value);

    edit->moveCursor(QTextCursor::End);
    QTest::keyClick(edit, 'x');
    QCOMPARE(arrivals.count(), 1);
    view()->applyButton()->click();
    const QString written = _panel->field("text")->stringValue();
    QVERIFY2(edited.endsWith('>') ? written.contains(edited) : written == edited, qPrintable(written));

    // A command may empty the field for the next text, though not below somebody who types on after saving.
    ORVAFieldObserver command;
    command.observe(_panel->field("text"), [this] {
        if (!_panel->field("text")->stringValue().isEmpty()) {
            _panel->field("text")->setStringValue({});
        }
    });
    view()->updateField();
    QVERIFY(!edit->toPlainText().isEmpty());
    QTest::mouseClick(view()->applyButton(), Qt::LeftButton);
    QCOMPARE(edit->toPlainText(), "");
}

void TestTextView::aWaitingTextShowsAndIsAppliedOnClosing()
{
    QTextEdit* const edit = open("TextView text { name = x }");
    const auto ground = [edit] { return edit->viewport()->grab().toImage().pixelColor(2, edit->height() / 2); };
    const QColor plain = ground();
    QTest::keyClick(edit, 'x');
    QVERIFY(ground() != plain);
    edit->undo();
    QCOMPARE(ground(), plain);
    QTest::keyClick(edit, 'y');
    view()->applyButton()->click();
    QCOMPARE(ground(), plain);

    QTest::keyClick(edit, 'z');
    const Arrivals arrivals(_panel->field("text"));
    _panel->window()->close();
    QCOMPARE(arrivals.text(), "user yzsome words");
}

void TestTextView::aCancelledDialogDropsAWaitingText()
{
    for (const bool isCancelled : {true, false}) {
        QTest::keyClick(open("TextView text { name = x }", ORVAModule::ModalDialogFlags), 'x');
        const Arrivals arrivals(_panel->field("text"));
        isCancelled ? _panel->window()->reject() : _panel->window()->accept();
        QCOMPARE(arrivals.text(), isCancelled ? "" : "user xsome words");
    }
    // The X in the title bar, and a script behind an OK.
    for (const bool isCancelled : {true, false}) {
        QTest::keyClick(open("TextView text { name = x }", ORVAModule::ModalDialogFlags), 'x');
        isCancelled ? void(_panel->window()->widget()->windowHandle()->close()) : _panel->window()->close();
        QCOMPARE(_panel->field("text")->stringValue(), isCancelled ? "some words" : "xsome words");
    }
}

void TestTextView::coloursWriteNothingAndKeysDo_data()
{
    QTest::addColumn<QString>("code");
    QTest::newRow("qsa") << "function f()";
    QTest::newRow("python") << "def f()";
    QTest::newRow("odl") << "Window {}";
    QTest::newRow("glsl") << "vec3 f()";
}

void TestTextView::coloursWriteNothingAndKeysDo()
{
    QFETCH(QString, code);
    QTextEdit* const edit =
        open(QString("TextView empty { name = x autoApply = yes showLineNumbers = yes syntaxHighlighting = %1 }")
                 .arg(QTest::currentDataTag()));
    const Arrivals arrivals(_panel->field("empty"));
    QVERIFY(!view()->applyButton() && view()->lineNumberWidget()->isVisible());
    edit->findChild<QSyntaxHighlighter*>()->rehighlight();
    QCOMPARE(arrivals.count(), 0);

    QTest::keyClicks(edit, code);
    QCOMPARE(arrivals.count(), code.size());
    QCOMPARE(_panel->field("empty")->stringValue(), code);
    const auto colours = edit->document()->firstBlock().layout()->formats();
    QCOMPARE(colours.value(0).format.foreground().color(), QColor(Qt::darkYellow));
    QCOMPARE(edit->extraSelections().size(), 3);
}

void TestTextView::aLogShowsItsEnd()
{
    QTextEdit* const edit = open("TextView empty { name = x edit = no console = yes pw = 420 }");
    QCOMPARE(view()->width(), 420);
    QVERIFY(edit->isReadOnly() && !view()->applyButton());
    QString log;
    for (int line = 0; line < 200; ++line) {
        _panel->field("empty")->setStringValue(log += QString("line %1\n").arg(line));
    }
    QCOMPARE(edit->toPlainText(), log);
    QVERIFY(edit->verticalScrollBar()->value() > 0 && edit->viewport()->rect().intersects(edit->cursorRect()));
    _panel->field("empty")->setStringValue("anew");
    QCOMPARE(edit->toPlainText(), "anew");
}

void TestTextView::scriptsFillAnUnboundView()
{
    open("TextView { name = x text = first textFormat = Plain wrapColumn = 9 }");
    QVERIFY(NetworkEnvironment::takeMessages().contains("wrapColumn should only be used with \"wrap = column\"!"));
    _control->appendText("<b>second</b>");
    _control->appendText("third one");
    _control->setCursorPosition(2, 5);
    _control->insert("!");
    QCOMPARE(_control->getCursorPosition(), QPoint(2, 6));
    QCOMPARE(_control->text(), "first\n<b>second</b>\nthird! one");
}

QTEST_MAIN(TestTextView)
#include "TestTextView.moc"
