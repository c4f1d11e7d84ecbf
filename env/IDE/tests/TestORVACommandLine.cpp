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

    QTest::newRow("nothing") << "" << int(Run::Nothing) << ""
                             << "" << true;
    QTest::newRow("started again by the desktop") << "-session 10a_1" << int(Run::Nothing) << ""
                                                  << "" << true;
    QTest::newRow("any letter case") << "-NoIDE -RunMacro Tool -x" << int(Run::Macro) << "Tool"
                                     << "-x" << false;
    QTest::newRow("an application takes the rest")
        << "-showmaximized -runapp Viewer -noide a.orva" << int(Run::Application) << "Viewer"
        << "-noide a.orva" << false;
    QTest::newRow("batch") << "-runappbatch Viewer" << int(Run::ApplicationCommand) << "Viewer"
                           << "" << false;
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
    QTest::addColumn<bool>("standalone");
    QTest::addColumn<QString>("error");
    QTest::newRow("option") << "-nonsense" << false << "Unknown option: -nonsense";
    QTest::newRow("file") << "picture.png" << false << "Unsupported file extension: picture.png";
    QTest::newRow("missing value") << "-prefs" << false << "Option -prefs needs a value";
    QTest::newRow("option of the IDE") << "-install -runapp A" << true << "Unknown option: -install";
    QTest::newRow("file for an application") << "a.orva -runapp A" << true << "Unsupported file argument: a.orva";
}

void TestORVACommandLine::mistakesAreNamed()
{
    QFETCH(QString, arguments);
    QFETCH(bool, standalone);
    QTEST(ORVACommandLine(arguments.split(' '), standalone).errors.join('\n'), "error");
}

QTEST_GUILESS_MAIN(TestORVACommandLine)
#include "TestORVACommandLine.moc"
