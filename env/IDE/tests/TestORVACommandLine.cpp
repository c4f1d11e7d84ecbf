#include "ORVACommandLine.h"

#include <QtTest>

class TestORVACommandLine : public QObject
{
    Q_OBJECT

private slots:
    void optionsSayWhatIsRun_data();
    void optionsSayWhatIsRun();
    void mistakesAreNamed_data();
    void mistakesAreNamed();
};

void TestORVACommandLine::optionsSayWhatIsRun_data()
{
    using Run = ORVACommandLine::Run;
    QTest::addColumn<QString>("arguments");
    QTest::addColumn<int>("run");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("rest");
    QTest::addColumn<bool>("showsIDE");

    QTest::newRow("nothing") << "" << int(Run::Nothing) << "" << "" << true;
    QTest::newRow("any letter case") << "-NoIDE -RunMacro Tool -x" << int(Run::Macro) << "Tool" << "-x" << false;
    QTest::newRow("an application takes the rest")
        << "-showmaximized -runapp Viewer -noide a.orva" << int(Run::Application) << "Viewer" << "-noide a.orva" << false;
    QTest::newRow("batch") << "-runappbatch Viewer" << int(Run::ApplicationCommand) << "Viewer" << "" << false;
}

void TestORVACommandLine::optionsSayWhatIsRun()
{
    QFETCH(QString, arguments);
    const ORVACommandLine line(arguments.split(' ', Qt::SkipEmptyParts));
    QTEST(int(line.run), "run");
    QTEST(line.runName, "name");
    QTEST(line.runArguments.join(' '), "rest");
    QTEST(line.showIDE, "showsIDE");
    QCOMPARE(line.errors, QStringList());
}

void TestORVACommandLine::mistakesAreNamed_data()
{
    QTest::addColumn<QString>("arguments");
    QTest::addColumn<QString>("error");
    QTest::newRow("option") << "-nonsense" << "Unknown option: -nonsense";
    QTest::newRow("file") << "picture.png" << "Unsupported file extension: picture.png";
    QTest::newRow("missing value") << "-prefs" << "Option -prefs needs a value";
}

void TestORVACommandLine::mistakesAreNamed()
{
    QFETCH(QString, arguments);
    QTEST(ORVACommandLine(arguments.split(' ')).errors.join('\n'), "error");
}

QTEST_GUILESS_MAIN(TestORVACommandLine)
#include "TestORVACommandLine.moc"
