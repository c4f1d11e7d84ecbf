#include "TestFolders.h"

#include <csignal>
#include <QtTest>

/// Starts the program itself, as a user or a script would.
class TestProgram : public QObject
{
    Q_OBJECT

private slots:
    void exitCodeTellsHowItWent_data();
    void exitCodeTellsHowItWent();
    void aSecondInstanceRaisesTheFirst();

private:
    void start(QProcess& program, const QStringList& arguments, const QString& platform) const;

    QTemporaryDir _home;
};

void TestProgram::start(QProcess& program, const QStringList& arguments, const QString& platform) const
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("HOME"), _home.path());
    environment.insert(QStringLiteral("XDG_CONFIG_HOME"), _home.path());
    environment.insert(QStringLiteral("XDG_RUNTIME_DIR"), _home.path());
    environment.insert(QStringLiteral("QT_QPA_PLATFORM"), platform);
    program.setProcessEnvironment(environment);
    program.start(QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/bin/orvane"), arguments);
}

void TestProgram::exitCodeTellsHowItWent_data()
{
    QTest::addColumn<QString>("arguments");
    QTest::addColumn<int>("exitCode");
    QTest::addColumn<QString>("output");
    QTest::newRow("help") << "-help" << 0 << "Usage: orvane";
    QTest::newRow("unknown option") << "-nonsense" << 1 << "Unknown option: -nonsense";
    QTest::newRow("install") << "-install" << 0 << "";
    QTest::newRow("application") << "-runappbatch ContrastDose weight=80" << 0 << "";
    QTest::newRow("its command fails")
        << "-runappbatch ContrastDose shoes=43" << 1 << "unknown parameter: shoes=43";
    QTest::newRow("no such application") << "-runappbatch Nowhere" << 1 << "no application or macro named Nowhere";
    QTest::newRow("macro without a command") << "-noide -runmacro ContrastDose" << 1 << "ContrastDose has no consoleCommand";
}

void TestProgram::exitCodeTellsHowItWent()
{
    QFETCH(QString, arguments);
    QFETCH(QString, output);
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    start(program, arguments.split(' '), QStringLiteral("offscreen"));
    QVERIFY(program.waitForFinished());
    const QString said = QString::fromUtf8(program.readAll());
    QVERIFY2(program.exitStatus() == QProcess::NormalExit, qPrintable(said));
    QTEST(program.exitCode(), "exitCode");
    QVERIFY2(said.contains(output), qPrintable(said));
}

void TestProgram::aSecondInstanceRaisesTheFirst()
{
    const QStringList arguments{QStringLiteral("-singleinstance"), QStringLiteral("-nowelcome")};
    QProcess first;
    start(first, arguments, QStringLiteral("xcb"));
    QTest::qWait(3000);
    QCOMPARE(first.state(), QProcess::Running);

    QProcess second;
    start(second, arguments, QStringLiteral("xcb"));
    QVERIFY(second.waitForFinished());
    QCOMPARE(second.exitCode(), 0);
    QCOMPARE(first.state(), QProcess::Running);
    first.kill();
    first.waitForFinished();
}

QTEST_GUILESS_MAIN(TestProgram)
#include "TestProgram.moc"
