#include "kxApplicationProperties.h"
#include "ORVACoreServices.h"
#include "PreferencesEnvironment.h"
#include "TestFolders.h"

#include <QSignalSpy>
#include <QtTest>

class TestORVAPrefs : public QObject
{
    Q_OBJECT

private slots:
    void init() { _environment = std::make_unique<PreferencesEnvironment>(); }
    void cleanup() { _environment.reset(); }

    void laterFilesAndStoredSettingsWin()
    {
        _environment->write("orvane.prefs", R"(
            Settings {
                Colour = blue  Size = 2  Reach = $(HOME)/data  Shade = dark
                SetEnv { ORVANE_TEST_VARIABLE = пароль }
                ExternalCommands { Extension = "txt" { } }
            }
            Settings { Size = 3 })");
        qputenv("ORVANE_PREFS", _environment->write("more.prefs", "Settings { Colour = red }").toLocal8Bit());
        _environment->start();
        qunsetenv("ORVANE_PREFS");

        QCOMPARE(orvaPrefs->variable("Colour"), QString("red"));
        QCOMPARE(orvaPrefs->variableToInt("Size", 0), 3);
        QCOMPARE(orvaPrefs->variable("Reach"), _environment->home() + "/data");
        QVERIFY(!orvaPrefs->hasVariable("SetEnv"));
        QCOMPARE(qgetenv("ORVANE_TEST_VARIABLE"), QByteArray("пароль"));

        orvaPrefs->setRegistryValue("Colour", "green");
        orvaPrefs->setRegistryValue("Shade", "");
        QCOMPARE(orvaPrefs->variable("Colour"), QString("green"));
        QCOMPARE(orvaPrefs->variable("Colour", false), QString("red"));
        QCOMPARE(orvaPrefs->variable("Shade"), QString("dark"));
    }

    void missingPreferencesFileIsReported()
    {
        orvaSetUserPrefsFile(_environment->home() + "/gone.prefs");
        _environment->start();
        orvaSetUserPrefsFile(QString());
        QCOMPARE(_environment->reported("could not read the preferences file"), 1);
        QCOMPARE(orvaPrefs->variable("FontMinSize"), QString("8"));
    }

    void settingsSurviveARestart()
    {
        _environment->start();
        orvaPrefs->setRegistryValue("ModuleSearch/activeEntries", "3");
        orvaPrefs->setRegistryValue("Text", "a, b; c=\"d\"\n%1 \u00e4");
        orvaPrefs->setRegistryValue("ReleaseOptimized", "on");
        orvaPrefs->setRegistryFloat("Zoom", 0.75f);
        orvaPrefs->writeRegistry();

        ORVAPrefs::cleanup();
        ORVAPrefs::init();
        _environment->start();
        QCOMPARE(orvaPrefs->registryInt("ModuleSearch/activeEntries"), 3);
        QCOMPARE(orvaPrefs->registryValue("Text"), QString("a, b; c=\"d\"\n%1 \u00e4"));
        QCOMPARE(orvaPrefs->registryFloat("Zoom"), 0.75f);
        QVERIFY(orvaPrefs->isReleaseOptimized());
        QVERIFY(!orvaPrefs->hasUndo());
        QCOMPARE(orvaPrefs->quickSearchMode(), 6);

        // As another running program does.
        QSettings().setValue("GlobalSettings/Text", "theirs");
        orvaPrefs->setRegistryFloat("Zoom", 2);
        orvaPrefs->writeRegistry();
        QCOMPARE(QSettings().value("GlobalSettings/Text").toString(), QString("theirs"));
        QCOMPARE(QSettings().value("GlobalSettings/Zoom").toString(), QString("2"));
    }

    void filesYieldToWhatTheUserStoredButNotToDefaults()
    {
        _environment->write("orvane.prefs", "Settings { NetworkSnapToGridX = 20  NetworkSnapToGridY = 20 }");
        _environment->start();
        // Earlier versions stored all defaults.
        orvaPrefs->setRegistryValue("NetworkSnapToGridX", "8");
        orvaPrefs->setRegistryValue("NetworkSnapToGridY", "12");
        orvaPrefs->writeRegistry();
        ORVAPrefs::cleanup();
        ORVAPrefs::init();
        _environment->start();
        QCOMPARE(orvaPrefs->variableToInt("NetworkSnapToGridX", 0), 20);
        QCOMPARE(orvaPrefs->variableToInt("NetworkSnapToGridY", 0), 12);
        QCOMPARE(orvaPrefs->variable("NetworkDefaultFontSize"), QString("12"));
        QCOMPARE(orvaPrefs->registryInt("NetworkDefaultFontSize"), 12);
    }

    void misspeltSettingsAreReported()
    {
        _environment->write("Modules/.orvaidtag", "");
        _environment->write("Modules/Language.def", R"(OrvaneValidatorDefinition {
            Group _Any { allowAny = yes }
            Group Settings { allowGroupForAnyChild = _Any  allowChildren { SetEnv = "" }
                allowTags { NetworkGridX = int  NetworkGridY = int  Path = STRING } }
            Group SetEnv { allowTags { PORT = int } } })");
        _environment->write("orvane.prefs", R"(Settings {
            ModulePath = $(HOME)/Modules
            NetworkGirdY = 4  networkgridx = 4  NetworkGridX = wide  MyPath = a  Paths = b  Pith { a = b }
            NetworkGridX2 = a  SetEnvs { PORT = 1 }  SetEnv { PORT = west } })");
        _environment->start();
        _environment->reported({});
        orvaPrefs->reloadGlobalTree();
        const QString messages = QStringList(ORVADiagnosis::self()->messages()).join('\n');
        QVERIFY2(messages.contains("Is NetworkGridY meant"), qPrintable(messages));
        QVERIFY2(messages.contains("Is NetworkGridX meant"), qPrintable(messages));
        QVERIFY2(messages.contains("Is SetEnv meant"), qPrintable(messages));
        QCOMPARE(_environment->reported("There is no such setting"), 3);
        QCOMPARE(messages.count("not an integer"), 2);
        orvaPrefs->reloadGlobalTree();
        QCOMPARE(_environment->reported("setting|integer"), 0);
    }

    void fileNamesAreAbbreviated_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("shortened");
        QTest::newRow("below a variable") << "/home/al/x/../y.def"
                                          << "$(Base)/y.def";
        QTest::newRow("first key in order") << "/home/al/mods/a.def"
                                            << "$(Base)/mods/a.def";
        QTest::newRow("longer name beside it") << "/home/alice/x"
                                               << "/home/alice/x";
        QTest::newRow("other letter case") << "/Home/al/x"
                                           << "/Home/al/x";
        QTest::newRow("the map comes first") << "/net/a/b"
                                             << "$(NETWORK)/b";
    }

    void fileNamesAreAbbreviated()
    {
        QFETCH(QString, file);
        QFETCH(QString, shortened);
        orvaPrefs->setVariable("Base", "/home/al/");
        orvaPrefs->setVariable("Mods", "/home/al/mods");
        orvaPrefs->setVariable("Relative", "home");
        orvaPrefs->setVariable("Switch", "1");
        orvaPrefs->setVariable("ZNet", "/net");
        const QMap<QString, QString> map{{"NETWORK", "/net/a"}};
        QCOMPARE(orvaPrefs->unexpandFilename(file, map), shortened);
        QCOMPARE(orvaPrefs->expandFilename(shortened, map), QDir::cleanPath(file));
    }

    void rememberedFoldersAbbreviateNothing()
    {
        _environment->start();
        const QString file = _environment->home() + "/scans/ct.dcm";
        QCOMPARE(orvaPrefs->unexpandFilename(file, {}), QString("$(HOME)/scans/ct.dcm"));
        QCOMPARE(orvaPrefs->expandFilename("$(ScreenShotGallerySaveAsPath)/scans/ct.dcm"), file);
    }

    void unknownVariablesStayInFileNames()
    {
        QCOMPARE(orvaPrefs->expandFilename("$(Nothing)/a//b"), QString("$(Nothing)/a/b"));
        QCOMPARE(orvaPrefs->expandFilename("$(Nothing/a//b"), QString("$(Nothing/a/b"));
    }

    void kernelSideReadsPropertiesByName()
    {
        _environment->start();
        orvaPrefs->setRegistryValue("Fast", "1");
        QCOMPARE(kx::ApplicationProperties::getInt("TextureMemoryInMB", 1), 128);
        QCOMPARE(kx::ApplicationProperties::getString("TextureMemoryInMB", nullptr), "128");
        QVERIFY(kx::ApplicationProperties::getBool("Fast", false));
        orvaPrefs->setVariable("Folder", "папка");
        QCOMPARE(kx::ApplicationProperties::getString("Folder", nullptr), "папка");
        QCOMPARE(kx::ApplicationProperties::getDouble("Absent", 2.5), 2.5);
        QVERIFY(!kx::ApplicationProperties::getString("OverrideCursorDirectory", nullptr));
        ORVAPrefs::cleanup();
        QCOMPARE(kx::ApplicationProperties::getInt("TextureMemoryInMB", 1), 1);
    }

    void filesOpenWhereTheyBelong()
    {
        class Editor : public ORVAIDEServiceDefault
        {
            QWidget* mainWindow() override { return &_window; }
            QWidget _window;
        };
        _environment->start();
        ORVACoreServices::installIDEService(new Editor);
        QSignalSpy networks(orvaPrefs, &ORVAPrefs::requestLoadNetworkDocument);
        const QString network = _environment->write("a net.orva", "");
        QVERIFY(orvaPrefs->openFileAtPath(network));
        QVERIFY(orvaPrefs->openFileAtPath(QUrl::fromLocalFile(network).toString()));
        QCOMPARE(networks.count(), 2);
        QCOMPARE(networks.last().first().toString(), network);
        // An application has nothing to load it.
        ORVACoreServices::installIDEService(nullptr);

        orvaPrefs->setVariable("ImageViewer_Ext", "png,jpg,orva");
        orvaPrefs->setVariable("ImageViewer_Cmd", notingProgram());
        orvaPrefs->setVariable("ImageViewer_Args", "+%l x%f");
        const QString image = _environment->write("scan 12:30 %l $(id).png", "");
        QVERIFY(orvaPrefs->runCommandOnFile("open", image, 7));
        QTRY_COMPARE(notedArguments(), QString("+7\nx%1\n").arg(image));
        QVERIFY(orvaPrefs->openFileAtPath(network));
        QTRY_COMPARE(notedArguments(), QString("+0\nx%1\n").arg(network));

        QVERIFY(!orvaPrefs->openFileAtPath(_environment->home() + "/gone.png"));
        QCOMPARE(_environment->reported("File does not exist: "), 1);
        QVERIFY(!orvaPrefs->openFileAtPath("application:xterm"));
    }

    void preferenceFilesNameCommands()
    {
        _environment->write(
            "orvane.prefs", QString(R"(Settings { ExternalCommands { Extension "txt, py" {
            Command edit { executable = "%1"  args = "edit %f" }
            Command default { executable = "%1"  args = "other %l" } } } })")
                                .arg(notingProgram())
                                .toUtf8());
        _environment->start();
        const QString text = _environment->write("a b.txt", "");
        QVERIFY(orvaPrefs->runCommandOnFile("edit", text));
        QTRY_COMPARE(notedArguments(), "edit\n" + text + '\n');

        const QString script = _environment->write("script.py", "");
        QVERIFY(orvaPrefs->runCommandOnFileWithLineNo("open", script + "$12", nullptr, true));
        QTRY_COMPARE(notedArguments(), QString("other\n12\n"));
    }

    void coloursHaveNames()
    {
        const ORVATreePtr colors = new ORVATree("Colors");
        colors->addTree("half", "0.5 0.5 1");
        colors->addTree("whole", "2 200");
        colors->addTree("red", "#102030");
        orvaPrefs->addColorsToMap(colors);
        QCOMPARE(orvaPrefs->getColor("half"), QColor(128, 128, 255));
        QCOMPARE(orvaPrefs->getColor("whole"), QColor(2, 200, 0));
        QCOMPARE(orvaPrefs->getColor("red"), QColor(16, 32, 48));
        QCOMPARE(orvaPrefs->getColor("blue"), QColor(Qt::blue));
        QVERIFY(!orvaPrefs->getColor("none such").isValid());
    }

    void plugInsLoadByName()
    {
        const QString name = "TestPlugin";
        orvaPrefs->setVariable("UserLibraryPath", QString(buildFolder()) + "/tests/plugin");
        QVERIFY(orvaPrefs->loadLibrary(name));
        QVERIFY(orvaPrefs->isLibraryLoaded(name));
        QCOMPARE(orvaPrefs->variable("TestPlugin"), QString("registered"));

        const QString broken = _environment->write("libBroken.so", "no library");
        orvaPrefs->setVariable("UserLibraryPath", _environment->home());
        for (const QString& library : {QString("Broken"), QString("Missing")}) {
            _environment->reported({});
            QVERIFY(!orvaPrefs->loadLibrary(library));
            QVERIFY(!orvaPrefs->isLibraryLoaded(library));
            QCOMPARE(_environment->reported("LoadLibrary failed: .*" + library), 1);
        }
        QVERIFY(orvaPrefs->unloadLibrary(name));
        QVERIFY(!orvaPrefs->unloadLibrary(name));
    }

private:
    /// A program that notes its arguments, one on each line.
    QString notingProgram() const
    {
        const QString program = _environment->write("program", "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"$HOME/noted\"\n");
        QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        return program;
    }

    QString notedArguments() const { return ORVAFile::readFileAsBytes(_environment->home() + "/noted"); }

    std::unique_ptr<PreferencesEnvironment> _environment;
};

QTEST_MAIN(TestORVAPrefs)
#include "TestORVAPrefs.moc"
