/*
 * Tests the diagnosis console: which messages reach it, how their markup is kept apart, how many
 * lines it holds, its keys and menu, and its files. Messages come either through the orva streams,
 * which go to the consoles whose output is on, or straight through appendMessage. init and cleanup
 * give each test and each data row a MessageLog of its own. ORVADiagnosis is shared by the tests,
 * so one that switches its output off has to switch it on again.
 */
#include "ActiveWindow.h"
#include "MessageLog.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAMessage.h"
#include "ORVATree.h"

#include <QClipboard>
#include <QMenu>
#include <QScrollBar>
#include <QTextBlock>
#include <QtTest>

class TestDiagnosisConsole : public QObject
{
    Q_OBJECT

private slots:
    void init() { _log = std::make_unique<MessageLog>(); }
    void cleanup() { _log.reset(); }
    void messagesComeOnceAndInOrder();
    void markupEndsWithItsMessage();
    void valuesPlantNoLinks();
    void floodLeavesTheNewestLines();
    void commandsWorkOnTheText_data();
    void commandsWorkOnTheText();
    void anActionOfTheWindowKeepsItsKey();
    void textSurvivesAFile();
    void fileErrorsAreReportedAndLoseNothing();

private:
    static QString lastWords(const QTextEdit& console)
    {
        // Drops everything up to the last blank of each line, so messages compared this way must
        // be single words.
        return console.toPlainText().remove(QRegularExpression("^.* ", QRegularExpression::MultilineOption));
    }

    std::unique_ptr<MessageLog> _log;
};

void TestDiagnosisConsole::messagesComeOnceAndInOrder()
{
    orvaInfo() << "early";
    // true also brings the messages sent before the console existed; the other console is made
    // with false and misses "early".
    ORVADiagnosisConsole all(nullptr, true);
    ORVADiagnosisConsole later(nullptr, false);
    all.enableOutput(true);
    orvaInfo() << "one";
    later.enableOutput(false);
    orvaInfo() << "two";
    later.enableOutput(true);
    ORVADiagnosis::self()->enableDiagnosisGUI(false);
    // Lost for both consoles: it must not come later when the output is back on.
    orvaInfo() << "unseen";
    ORVADiagnosis::self()->enableDiagnosisGUI(true);
    orvaInfo() << "three";
    QCOMPARE(lastWords(all), "early\none\ntwo\nthree");
    QCOMPARE(lastWords(later), "one\nthree");
}

void TestDiagnosisConsole::markupEndsWithItsMessage()
{
    ORVADiagnosisConsole console(nullptr, false);
    // None of the tags is closed, yet the next message must start without link, bold or red.
    console.appendMessage("<font color=red><b><a href=js:x>open");
    console.appendMessage("plain");
    const QTextCharFormat first = console.document()->firstBlock().begin().fragment().charFormat();
    QCOMPARE(first.fontWeight(), int(QFont::Bold));
    const QTextCharFormat last = console.document()->lastBlock().begin().fragment().charFormat();
    QVERIFY(!last.isAnchor() && last.fontWeight() == QFont::Normal && last.foreground() != QBrush(Qt::red));
}

void TestDiagnosisConsole::valuesPlantNoLinks()
{
    const QString value = "<a href='orva_open:/bin/sh'>R&D</a>";
    const ORVASmartPtr<ORVATree> node(new ORVATree("title", value));
    ORVADiagnosisConsole console(nullptr, false);
    orvaSemanticError(node.get()) << "not found: " << orvaValString(value);
    // Tags and ampersand must appear as typed. orvaValString writes the value once, and the node
    // accounts for the other.
    QCOMPARE(console.toPlainText().count(value), 2);
}

void TestDiagnosisConsole::floodLeavesTheNewestLines()
{
    ORVADiagnosisConsole console(nullptr, false);
    console.show();
    int sent = 0;
    // The second round starts with a console that is full already.
    for (const int count : {ORVADiagnosisConsole::keptLines + 5000, 3000}) {
        for (int i = 0; i < count; ++i) {
            console.appendMessage(QString::number(++sent));
        }
        QTRY_COMPARE(console.document()->lastBlock().text().toInt(), sent);
        const int lines = console.document()->blockCount();
        // Up to a tenth more than keptLines is allowed, so lines needn't be dropped one by one.
        QVERIFY(lines >= ORVADiagnosisConsole::keptLines && lines <= ORVADiagnosisConsole::keptLines * 1.1);
        QVERIFY(console.viewport()->rect().contains(console.cursorRect()));
    }
    // One less than the first number still kept: with 8 sent and 3 lines it is 5, so 6, 7 and 8
    // must follow. A gap or a wrong order fails.
    int expected = sent - console.document()->blockCount();
    for (QTextBlock line = console.document()->begin(); line.isValid(); line = line.next()) {
        QCOMPARE(line.text().toInt(), ++expected);
    }
}

void TestDiagnosisConsole::commandsWorkOnTheText_data()
{
    QTest::addColumn<char>("key");
    QTest::addColumn<bool>("inMenu");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("selected");
    QTest::addColumn<QString>("clipboard");
    // Each key is tried on the console and in its menu, with "two" selected and "old" on the
    // clipboard beforehand. Only a differs: from the menu it also copies.
    for (const bool inMenu : {false, true}) {
        const auto row = [inMenu](char key) -> QTestData& {
            return QTest::addRow("%c %d", key, inMenu) << key << inMenu;
        };
        row('a') << "one two"
                 << "one two" << (inMenu ? "one two" : "old");
        row('n') << "one two"
                 << ""
                 << "old";
        row('c') << "one two"
                 << "two"
                 << "two";
        // u takes the selection to the clipboard, while D removes it and leaves the clipboard
        // alone.
        row('u') << "one "
                 << ""
                 << "two";
        row('D') << "one "
                 << ""
                 << "old";
        row('l') << ""
                 << ""
                 << "old";
    }
}

void TestDiagnosisConsole::commandsWorkOnTheText()
{
    QFETCH(char, key);
    QFETCH(bool, inMenu);
    ORVADiagnosisConsole console(nullptr, false);
    console.enableOutput(false);
    console.show();
    console.appendMessage("one two");
    console.moveCursor(QTextCursor::PreviousWord, QTextCursor::KeepAnchor);
    QGuiApplication::clipboard()->setText("old");
    ORVADiagnosis::self()->setHadError(true);
    if (inMenu) {
        // Queued before the menu opens, because the key must be pressed while it is open.
        QTimer::singleShot(0, [key] { QTest::keyClick(QApplication::activePopupWidget(), key); });
        console.showPopupMenu();
    } else {
        QTest::keyClick(&console, key);
    }
    QTEST(console.toPlainText(), "text");
    QTEST(console.textCursor().selectedText(), "selected");
    QTEST(QGuiApplication::clipboard()->text(), "clipboard");
    // Only l, which empties the console, also clears the error state.
    QCOMPARE(ORVADiagnosis::self()->hadError(), key != 'l');
}

void TestDiagnosisConsole::anActionOfTheWindowKeepsItsKey()
{
    QWidget window;
    QAction zoom(&window);
    zoom.setShortcut(QKeySequence("Ctrl++"));
    window.addAction(&zoom);
    ORVADiagnosisConsole console(&window, false);
    window.show();
    // A window's shortcut works only while the window is active.
    QVERIFY(becomesActive(&window));
    const QSignalSpy zooms(&zoom, &QAction::triggered);
    QTest::keyClick(&window, Qt::Key_Plus, Qt::ControlModifier);
    // Qt triggers neither of two actions that share a shortcut in a window, so the console must
    // not claim Ctrl++ as well.
    QCOMPARE(zooms.size(), 1);
}

void TestDiagnosisConsole::textSurvivesAFile()
{
    QTemporaryDir folder;
    QFile file(folder.filePath("log.html"));
    ORVADiagnosisConsole saved(nullptr, false);
    saved.appendMessage("<font color=red>Größe 患者 &lt;5</font>");
    QVERIFY(saved.saveText(file.fileName()));
    QVERIFY(file.open(QIODevice::ReadWrite));
    QVERIFY(file.readAll().contains("charset=utf-8"));

    ORVADiagnosisConsole loaded(nullptr, false);
    loaded.appendMessage("replaced");
    QVERIFY(loaded.loadText(file.fileName()));
    QCOMPARE(loaded.toPlainText(), "Größe 患者 <5");
    QCOMPARE(loaded.document()->firstBlock().begin().fragment().charFormat().foreground().color(), QColor(Qt::red));

    file.resize(0);
    // Latin-1 bytes without a charset, not valid as UTF-8, must still load. The literal is split
    // because \xdf would take the e after it as a further hex digit.
    file.write("<b>Gr\xf6\xdf"
               "e</b>");
    // Writes out what is buffered before loadText reads the file by its name.
    file.close();
    QVERIFY(loaded.loadText(file.fileName()));
    QCOMPARE(loaded.toPlainText(), "Größe");
}

void TestDiagnosisConsole::fileErrorsAreReportedAndLoseNothing()
{
    ORVADiagnosisConsole console(nullptr, false);
    console.appendMessage("kept");
    QVERIFY(!console.loadText("/no/such/log"));
    QVERIFY(!console.saveText("/no/such/log"));
    // Both failures are reported in the console itself, below the text that was there.
    QVERIFY(console.toPlainText().contains(QRegularExpression("^kept\n.*could not read /no.*\n.*could not write /no")));
}

QTEST_MAIN(TestDiagnosisConsole)
#include "TestDiagnosisConsole.moc"
