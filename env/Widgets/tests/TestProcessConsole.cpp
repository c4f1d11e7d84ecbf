#include "ORVAProcessConsole.h"

#include <QPlainTextEdit>
#include <QtTest>

class TestProcessConsole : public QObject
{
    Q_OBJECT

private slots:
    void showsWhatHappened_data();
    void showsWhatHappened();
    void needsAProcess();
    void endsItsProcessWhenAskedTo();

private:
    static QString textOf(const QWidget& console) { return console.findChild<QPlainTextEdit*>()->toPlainText(); }
};

void TestProcessConsole::showsWhatHappened_data()
{
    QTest::addColumn<QString>("program");
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("text");
    QTest::newRow("input, last line, exit code") << "sh"
                                                 << "cat; exit 3"
                                                 << "one\n\n<b>two\nFinished, exit status 0, exit code 3";
    QTest::newRow("standard error") << "sh"
                                    << "cat >&2"
                                    << "stderr: one\nstderr: \nstderr: <b>two\nFinished, exit status 0, exit code 0";
    QTest::newRow("a line in two pieces") << "sh"
                                          << "read a; printf ha; sleep 0.1; echo lf"
                                          << "half\nFinished, exit status 0, exit code 0";
    QTest::newRow("crash") << "sh"
                           << "read a; kill -9 $$"
                           << "error launching process: 1\nFinished, exit status 1";
    QTest::newRow("no such program") << "/no/such/program"
                                     << ""
                                     << "error launching process: 0";
}

void TestProcessConsole::showsWhatHappened()
{
    QFETCH(QString, program);
    QFETCH(QString, script);
    QFETCH(QString, text);
    ORVAProcessConsole console(nullptr);
    console.setProcess(new QProcess, true, true);
    QCOMPARE(console.start(program, "one\n\n<b>two", {"-c", script}), program == "sh");
    QTRY_COMPARE(textOf(console), text);
}

void TestProcessConsole::needsAProcess()
{
    ORVAProcessConsole console(nullptr);
    int errors = 0;
    connect(&console, &ORVAProcessConsole::error, [&](const QProcess* process, QProcess::ProcessError error) {
        errors += !process && error == QProcess::FailedToStart;
    });
    QVERIFY(!console.start("true", {}, {}));
    QVERIFY(console.isVisible());
    QCOMPARE(textOf(console), "no process set!");
    QCOMPARE(errors, 1);
}

void TestProcessConsole::endsItsProcessWhenAskedTo()
{
    for (const bool kills : {true, false}) {
        QProcess process;
        {
            ORVAProcessConsole console(nullptr);
            console.setProcess(&process, false, kills);
            QVERIFY(console.start("sleep", {}, {"100"}));
        }
        QCOMPARE(process.state(), kills ? QProcess::NotRunning : QProcess::Running);
        process.kill();
        process.waitForFinished();
    }
}

QTEST_MAIN(TestProcessConsole)
#include "TestProcessConsole.moc"
