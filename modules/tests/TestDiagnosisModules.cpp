#include "TestFolders.h"

#include <QtTest>

namespace {

const char* const probe = R"js(
function shown()
{
    ctx.callLater(0, "build");
}

function build()
{
    const gone = [ctx.addModule("ImageSmooth"), ctx.addModule("ImageSmooth")];
    const types = "Control CacheView RuntimeView RuntimeDump ModuleView TraceView Console KXLogFile FieldTracer";
    for (const type of [...types.split(" "), "TestInput", "Checksum", "ErrorTest"])
        ctx.addModule(type).showWindow();
    ctx.field("KXLogFile.logFile").value = "$(HOME)/probe.log";
    ctx.field("KXLogFile.enableLog").value = true;
    ctx.field("Checksum.input0").connectFrom(ctx.field("TestInput.output0"));
    ctx.field("Checksum.autoCompute").value = true;
    ctx.field("TestInput.testNum").value = 240;
    for (const module of gone)
        module.remove();
    ctx.callLater(0.01, "look");
}

function look()
{
    const list = ctx.module("ModuleView").showWindow().control("modules");
    if (list.itemText(0).startsWith("ImageSmooth"))
        return ctx.callLater(0.01, "look"); // they are deleted by the event loop
    ctx.log("last: " + list.itemText(list.countItems() - 1));
    const line = ctx.field("ModuleView.moduleList").value.split("\n").indexOf("TraceView (TraceView)");
    list.setCurrentItem(line);
    ctx.log("line: " + list.itemText(line));
    ctx.log("clicked: " + ctx.field("ModuleView.moduleState").value.includes("Field_traceListDepth"));

    ctx.field("FieldTracer.startStopTracing").touch();
    ctx.field("RuntimeDump.stateInfo").value = "12:30\nnext";
    ctx.field("FieldTracer.startStopTracing").touch();
    ctx.log(ctx.field("FieldTracer.table").value);

    const network = ctx.network(), file = ctx.expandFilename("$(HOME)/saved.orva");
    const dumpState = ctx.field("RuntimeDump.stateInfo");
    ctx.module("RuntimeDump").removeUndoable();
    ctx.log("deleted: " + dumpState.value);
    ctx.module("KXLogFile").removeUndoable();
    ctx.log("unheard");
    network.undo();
    network.undo();
    ctx.log("undone: " + dumpState.value);

    network.saveToFile(file);
    network.clear();
    network.loadFromFile(file);
    ctx.log("loaded again, with the sum " + ctx.field("Checksum.voxelSum").value);
    network.clear();
    ORVA.exit(0);
}
)js";

} // namespace

/// The modules that inspect the kernel, with their panels and scripts, in the program.
class TestDiagnosisModules : public QObject
{
    Q_OBJECT

private slots:
    void panelsWorkAndOnlySettingsAreSaved()
    {
        QVERIFY(QDir(_home.path()).mkdir("modules"));
        write("modules/Probe.def", "MacroModule Probe { externalDefinition = $(LOCAL)/Probe.script }");
        write(
            "modules/Probe.script",
            "Interface {} Commands { source = $(LOCAL)/Probe.js } Window { Label x { initCommand = shown } }");
        write("modules/Probe.orva", "// ODL v1 utf8\nnetwork {}\nconnections {}\n");
        write("modules/Probe.js", probe);
        write("probe.prefs", "Settings { UserModulePath = \"" + _home.filePath("modules").toUtf8() + "\" }");

        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
            environment.insert(variable, _home.path());
        }
        QProcess program;
        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(
            QString::fromLocal8Bit(buildFolder()) + "/bin/orvane",
            {"-prefs", _home.filePath("probe.prefs"), "-console", "-nosplash", "-runapp", "Probe"});
        QVERIFY(program.waitForFinished(120000));
        const QByteArray output = program.readAll();
        QVERIFY2(program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0, output);
        // The X server, without a window manager, has complaints of its own.
        QVERIFY2(!QString(output).contains(QRegularExpression("(Error|Warning):(?!.*QXcbConnection)")), output);

        const QByteArray log = read("probe.log");
        QVERIFY2(log.contains("line: TraceView (TraceView)") && log.contains("clicked: true"), log);
        QVERIFY2(log.contains("loaded again, with the sum 765"), log);
        QVERIFY2(log.contains("last: ErrorTest (ErrorTest)"), log);
        QVERIFY2(log.contains("\tRuntimeDump (RuntimeDump)\tstateInfo\tStringField\t12:30 next\n"), log);
        QVERIFY2(log.contains("deleted: Dump function not installed") && !log.contains("unheard"), log);
        QVERIFY2(log.contains("undone: Dump function installed"), log);
        const QByteArray saved = read("saved.orva");
        QVERIFY(saved.contains("cacheSizeInKB"));
        for (const char* result :
             {"table", "moduleList", "State", "consoleString", "Version", "trueLogFile", "Used", "voxelSum"}) {
            QVERIFY2(!saved.contains(result), result);
        }
    }

private:
    void write(const QString& name, const QByteArray& text) const
    {
        QFile file(_home.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text);
    }

    QByteArray read(const QString& name) const
    {
        QFile file(_home.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir _home;
};

QTEST_GUILESS_MAIN(TestDiagnosisModules)
#include "TestDiagnosisModules.moc"
