#include "TestFolders.h"

#include <QtTest>

namespace {

const char* const probeDefinition = R"(
MacroModule Probe { externalDefinition = $(LOCAL)/Probe.script }
MacroModule Broken { externalDefinition = $(LOCAL)/Broken.script }
MacroModule Watched { externalDefinition = $(LOCAL)/Watched.script }
)";

const char* const probeScript = R"(
scriptOnly = yes
Interface {}
Commands { source = $(LOCAL)/Probe.py runApplicationCommand = run consoleCommand = console }
Window { shouldCloseCommand = leave Category { Label { title = probe initCommand = shown } } }
)";

const char* const probePython = R"(
import os
from stelmar import ORVA

def say(text):
    os.write(1, (text + "\n").encode())

def run(arguments, directory):
    say("run " + "|".join(arguments) + " Flavour=" + ORVA.variable("Flavour"))
    if "raise" in arguments:
        raise ValueError("as wanted")
    if "compiled" in arguments:
        import ctypes, sqlite3, ssl, sys
        say("sum %d in %s" % (sqlite3.connect(":memory:").execute("select 3 + 4").fetchone()[0], sys.prefix))
    if "warn" in arguments:
        import warnings
        warnings.warn("mind the gap")
    if "caught" in arguments:
        import traceback
        try:
            fail()
        except ValueError:
            traceback.print_exc()
    if "help" in arguments:
        help(len)
    if "md5" in arguments:
        say(ORVA.md5Latin1("\xe4"))
    if "abbreviate" in arguments:
        say(ctx.unexpandFilename(directory + "/scans/ct.dcm"))
    if "churn" in arguments:
        modules = []
        for _ in range(20):
            modules.append(ctx.addModule("SoCone"))
            modules[-1].remove()
        say("%d alive" % sum(map(is_alive, modules)))
    if "late" in arguments:
        ctx.callLater(0, "fail")
    if "events" in arguments:  # without Python, as PyQt5 runs them
        import ctypes
        ctypes.CDLL(None)._ZN16QCoreApplication13processEventsE6QFlagsIN10QEventLoop17ProcessEventsFlagEE(0)
    if "leave" in arguments:
        global leave
        leave = fail
    if "thread" in arguments:
        import threading
        threading.Thread(target=lambda: print("in a thread", arguments[1:]) or int(*arguments[1:])).start()
    if "linger" in arguments:
        import threading, time
        threading.Thread(target=lambda: time.sleep(1) or say("last words")).start()
    if "open" in arguments:
        ORVA.openFile(directory + "/other.prefs")
    if "exit" in arguments:
        ORVA.exit(7)

def console(arguments, directory):
    say("console " + "|".join(arguments))

def shown(*_):
    ctx.callLater(0.1, "close")

def leave():
    pass

def is_alive(module):
    try:
        return module.type() == "SoCone"
    except Exception:
        return False

def fail():
    raise ValueError("in a running " + "application")

def close():
    say("closing")
    ctx.closeAllWindows()
)";

} // namespace

/// Starts the program itself, as a user or a script would.
class TestProgram : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void optionsDoWhatTheySay_data();
    void optionsDoWhatTheySay();
    void theCacheIsTrustedUnlessAScanIsAskedFor();
    void parametersOfTheExampleAreRemembered();
    void aSecondInstanceHandsItsNetworkToTheFirst();
    void theTitleBarEndsTheEditorInOrder();
    void anApplicationShowsItsErrors();
    void anApplicationOpensTextsElsewhere();

private:
    void write(const QString& name, const QByteArray& text) const;
    void start(QProcess& program, const QString& arguments, bool hasDisplay) const;
    /// Both channels; the exit code is -1 after a crash.
    QString run(const QString& arguments, bool hasDisplay = false, int* exitCode = nullptr) const;

    /// As by the title bar. Waits until there is a window of that title.
    static void closeWindow(const char* title);

    QTemporaryDir _home;
    QProcess _windowManager;
};

void TestProgram::write(const QString& name, const QByteArray& text) const
{
    QFile file(_home.filePath(name));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(text);
}

void TestProgram::initTestCase()
{
    QVERIFY(QDir(_home.path()).mkdir("modules"));
    write("modules/probes.def", probeDefinition);
    write("modules/Probe.script", probeScript);
    write("modules/Probe.py", probePython);
    write(
        "modules/Broken.script",
        "scriptOnly = yes Interface {} Commands { runApplicationCommand = \"js:1\" source = $(LOCAL)/gone.js }");
    const QByteArray modules = "UserModulePath = \"" + _home.filePath("modules").toUtf8() + '"';
    write("orvane.prefs", "Settings { Flavour = home " + modules + " }");
    write("other.prefs", "Settings { Flavour = other }");
    // A virtual environment, which comes first on the PATH.
    QVERIFY(QDir(_home.path()).mkpath("venv/bin"));
    write("venv/pyvenv.cfg", "home = /usr/bin\ninclude-system-site-packages = false\n");
    QVERIFY(QFile::link("/usr/bin/python3", _home.filePath("venv/bin/python3")));
    write("bare.prefs", "Settings { " + modules + " }");
    _windowManager.start("openbox", QStringList());
}

void TestProgram::cleanupTestCase()
{
    _windowManager.terminate();
    _windowManager.waitForFinished();
}

void TestProgram::closeWindow(const char* title)
{
    // The window manager takes a moment until it knows a new window.
    // And a search fails when another window goes during it. The first key of a display lets it grab its keys anew, and
    // what comes meanwhile is lost.
    const QString command = "until window=$(xdotool search --sync --onlyvisible --name '%1'); do :; done; sleep 1\n"
                            "xdotool windowactivate --sync ${window##*[[:space:]]} key shift sleep 0.2 key alt+F4";
    QProcess::execute("timeout", {"30", "bash", "-c", command.arg(title)});
}

void TestProgram::start(QProcess& program, const QString& arguments, bool hasDisplay) const
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "TMPDIR"}) {
        environment.insert(variable, _home.path());
    }
    environment.insert("PATH", _home.filePath("venv/bin:") + environment.value("PATH"));
    environment.remove("QT_QPA_PLATFORM");
    // That of a session that is over.
    environment.insert("WAYLAND_DISPLAY", arguments.contains("-runappbatch") ? "wayland-4711" : "");
    if (!hasDisplay) {
        // One that is gone is as good as none.
        arguments.contains("-nowelcome") ? environment.insert("DISPLAY", ":4711") : environment.remove("DISPLAY");
    }
    program.setProcessEnvironment(environment);
    program.setWorkingDirectory(_home.path());
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(QString::fromLocal8Bit(buildFolder()) + "/bin/orvane", arguments.split(' ', Qt::SkipEmptyParts));
}

QString TestProgram::run(const QString& arguments, bool hasDisplay, int* exitCode) const
{
    QProcess program;
    start(program, arguments, hasDisplay);
    const bool hasEnded = program.waitForFinished() && program.exitStatus() == QProcess::NormalExit;
    if (exitCode) {
        *exitCode = hasEnded ? program.exitCode() : -1;
    }
    return QString::fromUtf8(program.readAll());
}

void TestProgram::optionsDoWhatTheySay_data()
{
    QTest::addColumn<bool>("hasDisplay");
    QTest::addColumn<int>("exitCode");
    QTest::addColumn<QString>("output");
    QTest::newRow("-help") << false << 0 << "Usage: orvane";
    QTest::newRow("-nonsense") << false << 1 << "Unknown option: -nonsense";
    QTest::newRow("-nosplash") << false << 1 << "Orvane needs a display";
    QTest::newRow("-nowelcome") << false << 1 << "Orvane needs a display";
    QTest::newRow("-nowelcome -runappbatch Probe") << false << 0 << "Flavour=home\n";
    QTest::newRow("-console -logmsg one#$#two -install") << false << 0 << " two\n";
    QTest::newRow("-runappbatch Probe a -b") << false << 0 << "run a|-b Flavour=home\n";
    QTest::newRow("-prefs other.prefs -runappbatch Probe") << false << 0 << "Flavour=other\n";
    QTest::newRow("-ignoreprefs -prefs bare.prefs -runappbatch Probe") << false << 0 << "Flavour=\n";
    QTest::newRow("-runappbatch Probe raise") << false << 1 << "ValueError: as wanted";
    QTest::newRow("-runappbatch Probe exit") << false << 7 << "run exit";
    QTest::newRow("-runappbatch Probe compiled") << false << 0 << "sum 7 in /usr\n";
    QTest::newRow("-runappbatch Broken") << false << 1 << "gone.js :file does not exist";
    QTest::newRow("-runappbatch Nowhere") << false << 1 << "no application or macro named Nowhere";
    QTest::newRow("-runappbatch SoCone") << false << 1 << "SoCone is no macro module";
    QTest::newRow("-noide -runmacro Probe x y") << false << 0 << "console x|y\n";
    QTest::newRow("-noide -runmacro ContrastDose") << false << 1 << "ContrastDose has no consoleCommand";
    QTest::newRow("-style Fusion -runapp Probe") << true << 0 << "closing\n";
    QTest::newRow("-runappbatch Probe churn") << false << 0 << "\n1 alive";
    QTest::newRow("-runappbatch Probe warn") << false << 0 << "UserWarning: mind the gap";
    QTest::newRow("-runappbatch Probe caught") << false << 0 << ", in fail\n";
    QTest::newRow("-console -runappbatch Probe thread") << false << 0 << "in a thread []";
    QTest::newRow("-runappbatch Probe thread x") << false << 1 << "ValueError: invalid literal";
    QTest::newRow("-runapp Probe warn") << true << 0 << "closing\n";
    QTest::newRow("-runapp Probe linger") << true << 0 << "last words\n";
    QTest::newRow("-runapp Probe late") << true << 0 << "in a running application";
    QTest::newRow("-runappbatch Probe late events") << false << 1 << "in a running application";
    QTest::newRow("-runapp Probe leave") << true << 0 << "in a running application";
    QTest::newRow("-console -runappbatch Broken") << false << 1 << "gone.js :file does not exist";
    QTest::newRow("-console -runappbatch Probe help") << false << 0 << "Return the number of items";
    QTest::newRow("-runappbatch Probe md5") << false << 0 << "c15bcc5577f9fade4b4a3256190a59b0";
    QTest::newRow("-runappbatch Probe abbreviate") << false << 0 << "$(HOME)/scans/ct.dcm";
    QTest::newRow("-console -runappbatch ContrastDose height=230") << false << 0 << "not for use on patients";
    for (const char* argument : {"weight=abc", "weight=8000", "weight=nan", "concentration=1", "age=3"}) {
        QTest::addRow("-runappbatch ContrastDose %s", argument) << false << 1 << argument + QString(" is refused");
    }
}

void TestProgram::optionsDoWhatTheySay()
{
    QFETCH(bool, hasDisplay);
    QFETCH(int, exitCode);
    QFETCH(QString, output);
    int code = 0;
    const QString said = run(QTest::currentDataTag(), hasDisplay, &code);
    QVERIFY2(code == exitCode && said.count(output) == 1, qPrintable(QString::number(code) + ": " + said));
}

void TestProgram::theCacheIsTrustedUnlessAScanIsAskedFor()
{
    run("-ignoreprefs -install");
    const QString batch = " -ignoreprefs -console -runappbatch ContrastDose";
    QVERIFY(run("-scan" + batch).contains("Scanning module path"));
    QVERIFY(!run("-noscan" + batch).contains("Scanning module path"));
    QVERIFY(!run(batch).contains("Scanning module path"));
}

void TestProgram::parametersOfTheExampleAreRemembered()
{
    QVERIFY(!run("-console -runappbatch ContrastDose").contains("200.0 ml"));
    QVERIFY(run("-console -runappbatch ContrastDose weight=140").contains("200.0 ml"));
    QVERIFY(run("-console -runappbatch ContrastDose").contains("200.0 ml"));
}

void TestProgram::aSecondInstanceHandsItsNetworkToTheFirst()
{
    QProcess first;
    start(first, "-singleinstance -console", true);
    QByteArray said;
    QTRY_VERIFY_WITH_TIMEOUT((said += first.readAll()).contains("Ready."), 60000);

    int exitCode = 1;
    run("-singleinstance missing.orva", true, &exitCode);
    QCOMPARE(exitCode, 0);
    QTRY_VERIFY_WITH_TIMEOUT((said += first.readAll()).contains(_home.filePath("missing.orva").toUtf8()), 60000);
    first.kill();
    first.waitForFinished();
}

void TestProgram::theTitleBarEndsTheEditorInOrder()
{
    write("modules/Watched.orva", "network {} module SoExaminerViewer {} connections {}");
    write(
        "modules/Watched.script",
        "Interface {} Window { Viewer SoExaminerViewer.self {} }"
        "Commands { source = $(LOCAL)/Watched.py initCommand = open finalizeCommand = finalize }");
    write("modules/Watched.py", R"(
def open():
    ctx.callLater(0.1, "show")

def show():
    ctx.showWindow()
    ctx.callLater(1, "tell")

def tell():
    print("shown")

def finalize():
    print("finalized")
)");
    write("watched.orva", "network {} module Watched {} connections {}");
    QProcess program;
    start(program, "-console watched.orva", true);
    QByteArray said;
    QTRY_VERIFY_WITH_TIMEOUT((said += program.readAll()).contains("shown"), 60000);

    closeWindow("watched.orva");
    QVERIFY(program.waitForFinished());
    said += program.readAll();
    QVERIFY2(program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0, said);
    QVERIFY2(said.contains("finalized"), said);
}

void TestProgram::anApplicationShowsItsErrors()
{
    QProcess failing;
    start(failing, "-runapp Probe raise", true);
    closeWindow("Diagnosis Console");
    QVERIFY(failing.waitForFinished());
    QVERIFY(failing.exitCode() == 1 && failing.readAll().contains("ValueError: as wanted"));

    write(
        "modules/Watched.script", "scriptOnly = yes Interface {} Window { Button { title = x command = \"py:1/0\" } }");
    QProcess running;
    start(running, "-runapp Watched", true);
    const char* const place =
        "eval $(xdotool search --sync --onlyvisible --name Watched sleep 1 getwindowgeometry --shell)\n";
    const QString clicks = QString("%1 xdotool mousemove --window $WINDOW 20 10 click 1 sleep 1\n"
                                   "%1 xdotool mousemove --window $WINDOW $((WIDTH - 40)) $((HEIGHT - 15)) click 1")
                               .arg(place);
    QProcess::execute("timeout", {"30", "bash", "-c", clicks});
    closeWindow("Diagnosis Console");
    closeWindow("Watched");
    QVERIFY(running.waitForFinished());
    QVERIFY(running.exitCode() == 0 && running.readAll().contains("ZeroDivisionError"));
}

void TestProgram::anApplicationOpensTextsElsewhere()
{
    write("editor.prefs", "Settings { TextEditor_Cmd = touch TextEditor_Ext = prefs TextEditor_Args = %f.opened }");
    run("-prefs editor.prefs -runappbatch Probe open");
    QTRY_VERIFY(QFile::exists(_home.filePath("other.prefs.opened")));
}

QTEST_GUILESS_MAIN(TestProgram)
#include "TestProgram.moc"
