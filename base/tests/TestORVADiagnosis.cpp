#include "kxErrorOutput.h"
#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAKXInterface.h"
#include "ORVAMessage.h"
#include "TestFolders.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QtTest>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

/// The diagnosis prints to the standard output of the process; this sends it to a file meanwhile.
class CapturedOutput
{
public:
    explicit CapturedOutput(const QString& fileName) : _file(fileName), _stdout(dup(STDOUT_FILENO))
    {
        _file.open(QIODevice::ReadWrite | QIODevice::Truncate);
        dup2(_file.handle(), STDOUT_FILENO);
    }
    ~CapturedOutput() { restore(); }

    QString read()
    {
        restore();
        _file.seek(0);
        return QString::fromUtf8(_file.readAll());
    }

private:
    void restore()
    {
        std::fflush(stdout);
        dup2(_stdout, STDOUT_FILENO);
    }

    QFile _file;
    int _stdout;
};

QString contentOf(const QString& fileName)
{
    QFile file(fileName);
    file.open(QIODevice::ReadOnly);
    return QString::fromUtf8(file.readAll());
}

/// Without the time, which every line begins with.
QString withoutTime(const QString& line)
{
    return line.mid(int(strlen("2000-01-01 00:00:00 ")));
}

} // namespace

class TestORVADiagnosis : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void init();

    void messagesAreFormatted_data();
    void messagesAreFormatted();
    void allOutputsHaveOneOrder();
    void textFromOutsideStaysText();
    void newLogBeginsWithEarlierLines();
    void logAskedForAgainLosesNoLine();
    void twoRunsShareALog();
    void messagePrintedByReceiverComesNext();
    void kernelFilterIsPutBack();
    void kernelLearnsTheTypeOfAMessage();

private:
    ORVADiagnosis* _diagnosis = nullptr;
    QTemporaryDir _directory;
};

void TestORVADiagnosis::initTestCase()
{
    kx::KXErrorOutput.sendMessagesToCout(false);
    orvaInitGlobalDebug();
    qputenv("ORVANE_ROOT", sourceFolder());
    ORVADiagnosis::init();
    _diagnosis = ORVADiagnosis::self();
}

void TestORVADiagnosis::cleanupTestCase()
{
    ORVADiagnosis::cleanup();
    orvaCleanupGlobalDebug();
    delete orvaGlobalParent();
}

void TestORVADiagnosis::init()
{
    _diagnosis->clearErrorState();
}

void TestORVADiagnosis::messagesAreFormatted_data()
{
    QTest::addColumn<int>("type");
    QTest::addColumn<QByteArrayList>("parts"); // library, label, function, message, handling, file
    QTest::addColumn<int>("line");
    QTest::addColumn<QString>("expected");
    QTest::addColumn<bool>("error");
    QTest::addColumn<bool>("warning");

    const QByteArray source = __FILE__;
    const QString link = "<a href=\"orva_open:" + QString(sourceFolder()) +
                         "/base/tests/TestORVADiagnosis.cpp$7\">TestORVADiagnosis.cpp</a>";

    QTest::newRow("warning with its source")
        << 1 << QByteArrayList{"ORVA", "ORVAWarning: ", "X", "a <i>b</i>", "", source} << 7
        << "<font color=red>Warning: </font> " + link + "(7) <b><font color = red>a <i>b</i></font></b>" << false
        << true;
    QTest::newRow("information") << 1 << QByteArrayList{"ORVA", "ORVAInfo: ", "X", "one\ntwo", "", source} << 7
                                 << "<font color=gray>Info: </font> one<br>two" << false << false;
    QTest::newRow("fatal error") << 4 << QByteArrayList{"ORVA", "ORVAFatalError: ", "X", "m", "", "/gone/orvaThing.cpp"}
                                 << 3 << "<font color=gray>FatalError: </font> <b>Thing</b>(3) <b>m</b>" << true
                                 << false;
    QTest::newRow("semantic warning")
        << 1 << QByteArrayList{"ORVA", "ORVASemanticWarning:", "", "m", "", "/gone/a.script"} << 3
        << "<font color=red>SemanticWarning:</font> <b>a.script</b>(3) <b><font color = red>m</font></b>" << false
        << true;
    QTest::newRow("kernel warning") << 1 << QByteArrayList{"KX", "Function=", "f<T>", "a<b", "none", source} << 7
                                    << QString(
                                           "<font color=red>KX Warning</font>: <b>a&lt;b</b>. none <a href=\"unfold:") +
                                           QUrl::toPercentEncoding(link + "(7) f&lt;T&gt;") + "\">...</a>"
                                    << false << false;
    QTest::newRow("kernel error with a code and a trace")
        << 2 << QByteArrayList{"KX", "Function=", "f()", "KX Error 3:BadThing", "It has no image.\ntrace", ""} << -1
        << QString("<font color=red>KX Error</font>: <b>It has no image.</b> <a href=\"unfold:") +
               QUrl::toPercentEncoding("KX Error 3:BadThing<br>f()<br>trace") + "\">...</a>"
        << true << false;
    QTest::newRow("kernel error with nothing but a text")
        << 2 << QByteArrayList{"KX", "", "", "m", "", ""} << -1 << "<font color=red>KX Error</font>: <b>m</b>" << true
        << false;
    QTest::newRow("kernel's standard error") << 32 << QByteArrayList{"KX", "", "", "a<b\n", "", ""} << 0
                                             << "<font color=red>KX Cerr</font>: a&lt;b" << true << false;
}

void TestORVADiagnosis::messagesAreFormatted()
{
    QFETCH(int, type);
    QFETCH(QByteArrayList, parts);
    QFETCH(int, line);
    QFETCH(QString, expected);
    QSignalSpy messages(_diagnosis, &ORVADiagnosis::message);
    KXPrintAndNotify(KXMessageType(type), parts[0], parts[1], parts[2], parts[3], parts[4], parts[5], line, 0);
    QCOMPARE(messages.size(), 1);
    QCOMPARE(withoutTime(messages[0][0].toString()), expected);
    QTEST(_diagnosis->hadError(), "error");
    QTEST(_diagnosis->hadWarning(), "warning");
}

void TestORVADiagnosis::allOutputsHaveOneOrder()
{
    QStringList signalled;
    connect(_diagnosis, &ORVADiagnosis::message, this, [&](const QString& line) {
        QCOMPARE(QThread::currentThread(), thread());
        signalled.append(line);
    });

    const QString log = _directory.filePath("log.html");
    _diagnosis->setNewLogfile(log, true);
    _diagnosis->enableConsoleOutput(true);
    CapturedOutput console(_directory.filePath("console"));
    const auto report = [](int source) {
        for (int i = 0; i < 300; ++i) {
            orvaWarning("Test") << "environment " << source << "." << i;
            KXPrintAndNotify(KX_WARNING, "KX", "", "", ("kernel " + std::to_string(i)).c_str(), "", __FILE__, 1, 0);
            qWarning("toolkit %d.%d", source, i);
        }
    };
    std::vector<std::thread> threads;
    for (int source = 1; source <= 3; ++source) {
        threads.emplace_back(report, source);
    }
    report(0);
    for (std::thread& thread : threads) {
        thread.join();
    }
    const QString printed = console.read();
    _diagnosis->enableConsoleOutput(false);
    const QStringList& messages = _diagnosis->messages();
    disconnect(_diagnosis, nullptr, this, nullptr);
    _diagnosis->setNewLogfile(QString(), false);

    QCOMPARE(signalled.size(), 4 * 300 * 3);
    QCOMPARE(messages.mid(messages.size() - signalled.size()), signalled);
    QCOMPARE(contentOf(log), "<HTML>\n" + signalled.join("<BR>\n") + "<BR>\n</HTML>\n");

    // The plain log holds the same lines, without their tags, as the console does, and where the kernel's come from.
    const QString plainLog = _directory.filePath("log.txt");
    _diagnosis->setLogfile(plainLog, false);
    const QString place = QStringLiteral(" - TestORVADiagnosis.cpp(1) \n");
    QVERIFY(contentOf(plainLog).contains(": kernel 299" + place));
    QVERIFY(contentOf(plainLog).replace(place, QStringLiteral("\n")).endsWith(printed));
    QCOMPARE(printed.count('\n'), signalled.size());
    QVERIFY(printed.contains(" Warning:  TestORVADiagnosis.cpp("));
    for (const char* end : {") environment 3.299\n", ") toolkit 0.299\n", ": kernel 299\n"}) {
        QVERIFY2(printed.contains(end), end);
    }
    _diagnosis->setNewLogfile(QString(), false);
}

void TestORVADiagnosis::textFromOutsideStaysText()
{
    const QString log = _directory.filePath("plain.txt");
    _diagnosis->setNewLogfile(log, false);
    qWarning("no file <a href=\"x\">named</a> & gone");
    QVERIFY(_diagnosis->messages().last().contains("&lt;a href=&quot;x&quot;&gt;"));
    QVERIFY(contentOf(log).endsWith("no file <a href=\"x\">named</a> & gone\n"));
    _diagnosis->setNewLogfile(QString(), false);
}

void TestORVADiagnosis::newLogBeginsWithEarlierLines()
{
    orvaInfo() << "earlier";
    const QString first = _directory.filePath("first.html");
    const QString second = _directory.filePath("second.txt");
    _diagnosis->setNewLogfile(first, true);
    orvaInfo() << "first";
    _diagnosis->setLogfile(second, false);
    orvaInfo() << "second";
    QVERIFY(contentOf(first).startsWith("<HTML>\n2"));
    QVERIFY(contentOf(first).endsWith("first<BR>\n</HTML>\n"));
    const QStringList lines = contentOf(second).split('\n');
    QVERIFY(lines[lines.size() - 4].endsWith("Info:  earlier"));
    QVERIFY(lines[lines.size() - 2].endsWith("Info:  second"));

    _diagnosis->setNewLogfile(_directory.filePath("missing/log"), false);
    QVERIFY(_diagnosis->hadError());
    QVERIFY(_diagnosis->messages().last().contains("could not create logfile: "));
}

void TestORVADiagnosis::logAskedForAgainLosesNoLine()
{
    const QString log = _directory.filePath("long.txt");
    _diagnosis->setLogfile(log, false);
    for (int i = 0; i < 21'000; ++i) {
        orvaInfo() << "line " << i;
    }
    QCOMPARE(_diagnosis->messages().size(), 20'000);
    _diagnosis->setLogfile(log, false);
    QVERIFY(contentOf(log).contains("line 0\n"));
    _diagnosis->setNewLogfile(QString(), false);
}

void TestORVADiagnosis::twoRunsShareALog()
{
    const QString log = _directory.filePath("shared.txt");
    _diagnosis->setNewLogfile(log, false);
    const pid_t other = fork();
    if (other == 0) {
        _diagnosis->setNewLogfile(log, false);
    }
    for (int i = 0; i < 2000; ++i) {
        orvaInfo() << "line " << i << (other == 0 ? " here" : " there");
    }
    if (other == 0) {
        _exit(0);
    }
    waitpid(other, nullptr, 0);
    const QStringList lines = contentOf(log).split('\n');
    QCOMPARE(lines.size(), 4001);
    QCOMPARE(lines.filter(QRegularExpression("^[^I]* Info:  line \\d+ t?here$")).size(), 4000);

    // A run that finds the log free keeps what others wrote since it began.
    _diagnosis->setNewLogfile(QString(), false);
    _diagnosis->setLogfile(log, false);
    QVERIFY(contentOf(log).startsWith(lines.join('\n')));

    // The next run begins it anew.
    _diagnosis->setNewLogfile(log, false);
    QCOMPARE(contentOf(log), QString());
    _diagnosis->setNewLogfile(QString(), false);
}

void TestORVADiagnosis::messagePrintedByReceiverComesNext()
{
    QStringList seen;
    const auto first = connect(_diagnosis, &ORVADiagnosis::message, [&](const QString& line) {
        if (line.endsWith("question")) {
            orvaInfo() << "answer";
        }
    });
    const auto second = connect(_diagnosis, &ORVADiagnosis::message, [&](const QString& line) { seen.append(line); });
    orvaInfo() << "question";
    disconnect(first);
    disconnect(second);
    QCOMPARE(seen.size(), 2);
    QVERIFY(seen[0].endsWith("question"));
    QVERIFY(seen[1].endsWith("answer"));
}

void TestORVADiagnosis::kernelLearnsTheTypeOfAMessage()
{
    std::vector<unsigned> types;
    const auto note = [](void* noted, const char*, const kx::ErrorOutputInfos& infos) {
        static_cast<std::vector<unsigned>*>(noted)->push_back(infos.messageType);
    };
    kx::KXErrorOutput.addErrorOutputCB(&types, note);
    orvaInfo() << "a";
    orvaWarning("") << "a";
    orvaError("") << "a";
    // The mistakes of scripts and definitions end nothing.
    KXSetTerminationType(KX_ERROR, KX_ABORT);
    KXSetTerminationType(KX_FATAL, KX_ABORT);
    for (const char* prefix : {"ORVASemanticInfo:", "ORVASemanticWarning:", "ORVAScriptError:", "ORVAFatalError: "}) {
        ORVAMessage(KX_WARNING, prefix, "", "", 1) << "a";
    }
    KXSetTerminationType(KX_ERROR, KX_CONTINUE);
    KXSetTerminationType(KX_FATAL, KX_CONTINUE);
    kx::KXErrorOutput.removeErrorOutputCB(&types, note);
    const std::vector<unsigned> expected = {KX_INFORMATION, KX_WARNING, KX_ERROR, KX_INFORMATION,
                                            KX_WARNING,     KX_ERROR,   KX_FATAL};
    QCOMPARE(types, expected);
}

void TestORVADiagnosis::kernelFilterIsPutBack()
{
    const unsigned filter = KXGetMessageFilter();
    QSignalSpy messages(_diagnosis, &ORVADiagnosis::message);
    KXEnableFullDebugging(1);
    ORVAKXInterface::orvaDebugConstPrint(KX_DEBUG, "ORVAInfo: ", "", "passes the filter", "", "", -1);
    QCOMPARE(KXIsFullDebuggingEnabled(), 1);
    KXEnableFullDebugging(0);

    qputenv("ORVATEST", "1");
    ORVAKXInterface::orvaHandleDebugPrint("ORVATEST", "held back", "", -1);
    ORVADiagnosis::setDebugState(1);
    ORVAKXInterface::orvaHandleDebugPrint("ORVATEST", "asked for", "", -1);
    ORVADiagnosis::setDebugState(0);

    QCOMPARE(messages.size(), 2);
    QVERIFY(messages[1][0].toString().contains("asked for"));
    QCOMPARE(KXGetMessageFilter(), filter);
    QCOMPARE(KXSetNotifyEnabled(1), 1);
}

QTEST_GUILESS_MAIN(TestORVADiagnosis)
#include "TestORVADiagnosis.moc"
