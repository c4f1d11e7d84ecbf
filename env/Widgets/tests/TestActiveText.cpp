/*
 * Tests links in a text browser, the find tool and scrolling to a position. Links are clicked with
 * the mouse, and the file and mail addresses that they open are caught by openAddress instead of
 * reaching the desktop. The find tool gets key presses in its line edit, and after each one the
 * selection in the searched editor is compared.
 */
#include "ORVAActiveTextBrowser.h"
#include "ORVAIncrementalFindTool.h"
#include "WidgetEnvironment.h"

#include <QCheckBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QTextBlock>
#include <QtTest>

/// Links that open files, and the find bar. Links to scripts and the search dialog are tried with the panels.
class TestActiveText : public QObject
{
    Q_OBJECT

public slots:
    void openAddress(const QUrl& address) { _opened = address.toString(); }

private slots:
    void linksOpenOnlyWhatTheyMay_data();
    void linksOpenOnlyWhatTheyMay();
    void findBarWalksThroughTheMatches();
    void positionIsScrolledToTheMiddle();

private:
    WidgetEnvironment _environment;
    QString _opened;
};

void TestActiveText::linksOpenOnlyWhatTheyMay_data()
{
    QTest::addColumn<QString>("link");
    QTest::addColumn<QString>("opened");
    QTest::addColumn<QString>("warning");
    // The blank and the colon in the name must come through the link unharmed.
    const QString file = _environment.write("Notes: 1.txt", "text");
    // The $7 must not become part of the opened address.
    QTest::newRow("file and line") << "orva_edit://" + file + "$7" << "file://" + file << "";
    QTest::newRow("external file") << "extfile://" + file << "file://" + file << "";
    QTest::newRow("address") << "mailto:a@b.example"
                             << "mailto:a@b.example"
                             << "";
    QTest::newRow("unknown command") << "orva_format:" + file << ""
                                     << "not a command";
    QTest::newRow("missing file") << "orva_open:/no/page.html"
                                  << ""
                                  << "File does not exist: /no/page.html";
    QTest::newRow("command on an address") << "orva_open:mailto:a@b.example"
                                           << ""
                                           << "File does not exist";
}

void TestActiveText::linksOpenOnlyWhatTheyMay()
{
    QFETCH(QString, link);
    QFETCH(QString, warning);
    _opened.clear();
    QDesktopServices::setUrlHandler("file", this, "openAddress");
    QDesktopServices::setUrlHandler("mailto", this, "openAddress");
    ORVAActiveTextBrowser browser(nullptr);
    browser.setText("<a href='" + link + "'>a link</a>");
    browser.show();
    // The text cursor stands before the first letter, so 8 pixels to its right is on the link.
    QTest::mouseClick(browser.viewport(), Qt::LeftButton, {}, browser.cursorRect().center() + QPoint(8, 0));
    QTEST(_opened, "opened");
    // With no warning expected the pattern matches any report of the browser, and there must be
    // none.
    QCOMPARE(_environment.reported("ActiveTextBrowser.*" + warning), warning.isEmpty() ? 0 : 1);
    // The click must not load the target into the browser itself.
    QCOMPARE(browser.toPlainText(), "a link");
}

void TestActiveText::findBarWalksThroughTheMatches()
{
    auto edit = std::make_unique<QTextEdit>("tin Two one twofold two");
    ORVAIncrementalFindTool tool(nullptr);
    tool.setTextEdit(edit.get());
    connect(&tool, &ORVAIncrementalFindTool::showRequest, &tool, &QWidget::show);
    // Gives the selection's start, its text and whether the search wrapped, such as "4Two
    // wrapped".
    const auto match = [&] {
        const QTextCursor cursor = edit->textCursor();
        const bool isWrapped = tool.findChild<QLabel*>()->isVisible();
        return QString::number(cursor.selectionStart()) + cursor.selectedText() + (isWrapped ? " wrapped" : "");
    };
    // Typing narrows the search and ignores case: t is found at 0, tw at 4. Return goes on to 12,
    // inside twofold, then to 20 and round to 4. After x nothing matches, which leaves an empty
    // selection at 4.
    const std::pair<Qt::Key, const char*> steps[] = {{Qt::Key_T, "0t"},         {Qt::Key_W, "4Tw"},
                                                     {Qt::Key_O, "4Two"},       {Qt::Key_Return, "12two"},
                                                     {Qt::Key_Return, "20two"}, {Qt::Key_Return, "4Two wrapped"},
                                                     {Qt::Key_X, "4"},          {Qt::Key_Backspace, "4Two"}};
    for (const auto& [key, expected] : steps) {
        QTest::keyClick(tool.lineEdit(), key);
        QCOMPARE(match(), expected);
    }
    for (QCheckBox* option : tool.findChildren<QCheckBox*>()) {
        option->setChecked(true);
    }
    // With all options on only the word at 20 is left, so both searches wrap round to it.
    for (int i = 0; i < 2; ++i) {
        tool.findPrev();
        QCOMPARE(match(), "20two wrapped");
    }
    // The tool must stand the loss of its editor.
    edit.reset();
    tool.findNext();
}

void TestActiveText::positionIsScrolledToTheMiddle()
{
    QTextEdit edit;
    edit.setPlainText(QString("line\n").repeated(200));
    edit.resize(200, 30 * edit.fontMetrics().lineSpacing());
    edit.show();
    for (const auto& [line, top] : {std::pair(100, 87), std::pair(5, 0)}) {
        ORVAIncrementalFindTool::scrollToPosition(&edit, 5 * line + 2);
        QCOMPARE(edit.textCursor().position(), 5 * line + 2);
        QCOMPARE(edit.cursorForPosition({5, 8}).blockNumber(), top);
    }
}

QTEST_MAIN(TestActiveText)
#include "TestActiveText.moc"
