#include "PreferencesEnvironment.h"
#include "TestFolders.h"

#include <QDirIterator>
#include <QtTest>
#include <unistd.h>

// What depends on where the program lies. The tests copy this program into an installation of their own and start it
// there.

namespace {

const QByteArray language = R"(
    OrvaneValidatorDefinition { Group _Any { allowGroupForAnyChild = _Any }  Group root { allowGroupForAnyChild = _Any }
                                Group KXModule { allowGroupForAnyChild = _Any } })";

/// Starts as the environment does, and prints its messages and what it knows then.
int runInstalled()
{
    // Nothing is read-only for the administrator.
    constexpr uid_t nobody = 65534;
    if (geteuid() == 0 && setuid(nobody) != 0) {
        return EXIT_FAILURE;
    }
    PreferencesEnvironment environment;
    environment.start();
    for (const bool scan : {true, false}) {
        orvaPrefs->setScanFiles(scan);
        orvaPrefs->reloadGlobalTree();
    }
    for (const ORVAModuleEntry* entry : ORVAModuleDatabase::self()->modules()) {
        std::printf("%s %s\n", entry->isParsed() ? "parsed" : "cached", qPrintable(entry->tree()->getValue()));
    }
    std::printf("plug-in %s\n", qPrintable(orvaPrefs->variable("TestPlugin")));
    std::printf("data writable %d\n", QFileInfo(orvaPrefs->variable("DemoDataPath")).isWritable());
    return EXIT_SUCCESS;
}

} // namespace

class TestInstallation : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        _files = std::make_unique<PreferencesEnvironment>();
        _files->write("OrvaModules/.orvaidtag", "");
        _files->write("OrvaModules/Core.def", language);
        _files->write("OrvaModules/Blur.def", "KXModule Blur { genre = Filter }");
        _files->write("bin/orvane.prefs", "Settings { }");
        QVERIFY(QFile::copy(QCoreApplication::applicationFilePath(), path("bin/program")));
    }

    void cleanup()
    {
        permit(QFile::Permissions(0x7700));
        _files.reset();
    }

    void packagesBringModulesAndLibraries()
    {
        _files->write("Elsewhere/OrvaModules/Dial.def", "KXModule Dial { genre = Other }");
        _files->write("Elsewhere/OrvaModules/Load.def", "PreloadDLL = Broken  PreloadDLL = TestPlugin");
        _files->write("Elsewhere/bin/libBroken.so", "no library");
        QVERIFY(QFile::copy(
            buildFolder() + QString("/tests/plugin/libTestPlugin.so"), path("Elsewhere/bin/TestPlugin.so")));
        _files->write("orva-plugins/Linked", path("Elsewhere").toUtf8() + '\n');

        const QString output = start(0);
        QVERIFY2(output.contains("plug-in registered\n"), qPrintable(output));
        QVERIFY(output.contains("cached Blur\ncached Dial\n"));
        // One for each of the two reloads.
        QCOMPARE(output.count(QRegularExpression("LoadLibrary failed: .*libBroken.so")), 2);
    }

    void readOnlyInstallationUsesTheUsersFolders()
    {
        const QString output = start(0);
        QVERIFY2(output.contains("OrvaModules is read-only, its module cache is kept in"), qPrintable(output));
        QVERIFY(output.contains("demodata is read-only, using"));
        QVERIFY(output.contains("cached Blur\n"));
        QVERIFY(output.contains("data writable 1\n"));
    }

    void unreadablePreferencesAreReported()
    {
        const QString output = start(0, "bin/orvane.prefs");
        QVERIFY2(output.contains("could not read the preferences file"), qPrintable(output));
        QVERIFY(output.contains("cached Blur\n"));
    }

    void startEndsWithoutMarkerFile()
    {
        QVERIFY(QFile::remove(path("OrvaModules/.orvaidtag")));
        QVERIFY(start(1).contains("ModulePath does not exist"));
    }

private:
    QString path(const QString& name) const { return _files->home() + '/' + name; }

    void permit(QFile::Permissions permissions) const
    {
        QFile::setPermissions(_files->home(), permissions);
        QDirIterator entries(_files->home(), QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (entries.hasNext()) {
            QFile::setPermissions(entries.next(), permissions);
        }
    }

    /// The output of the program in the installation, which is read-only by then. Nothing after another exit code.
    QString start(int exitCode, const QString& unreadableFile = QString()) const
    {
        permit(QFile::Permissions(0x5555));
        if (!unreadableFile.isEmpty()) {
            QFile::setPermissions(path(unreadableFile), {});
        }
        // Temporary files go where every user may write.
        QProcessEnvironment variables = QProcessEnvironment::systemEnvironment();
        variables.remove("TMPDIR");
        // The leak checker cannot look into a process that has changed its user.
        variables.insert("ASAN_OPTIONS", "detect_leaks=0");
        QProcess program;
        program.setProcessEnvironment(variables);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(path("bin/program"), {"installed"});
        program.waitForFinished(-1);
        const bool ended = program.exitStatus() == QProcess::NormalExit && program.exitCode() == exitCode;
        return ended ? QString::fromLocal8Bit(program.readAll()) : QString();
    }

    std::unique_ptr<PreferencesEnvironment> _files;
};

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    if (QCoreApplication::arguments().contains("installed")) {
        return runInstalled();
    }
    TestInstallation test;
    return QTest::qExec(&test, argc, argv);
}

#include "TestInstallation.moc"
