#include "PreferencesEnvironment.h"

#include <QProcess>
#include <QSignalSpy>
#include <QtTest>

namespace {

const QByteArray language = R"(
    OrvaneValidatorDefinition {
      Group _Any { allowGroupForAnyChild = _Any }
      Group root { allowGroupForAnyChild = _Any }
      Group KXModule { allowGroupForAnyChild = _Any }
      Group MacroModule { allowGroupForAnyChild = _Any }
    })";

}

class TestORVAModuleDatabase : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        _environment = std::make_unique<PreferencesEnvironment>();
        _environment->write("Modules/.orvaidtag", "");
        _environment->write("Modules/Core/Language.def", language);
        _environment->write("Modules/Core/Blur.def", R"(
            KXModule Blur { genre = Filter  keywords = "smooth, soft"  deprecatedName = OldBlur  Interface { } }
            KXModule Hidden { hideModule = yes })");
        _environment->write("Modules/images/NotScanned.def", "KXModule NotScanned { genre = Filter }");
        _environment->write("Modules/core2/Sharp.DEF", "Scope { MacroModule Sharpen { group = lab } }");
        start();
    }
    void cleanup() { _environment.reset(); }

    void secondStartParsesOnlyWhatChanged_data()
    {
        QTest::addColumn<bool>("optimized");
        QTest::newRow("usual") << false;
        QTest::newRow("release-optimized") << true;
    }

    void secondStartParsesOnlyWhatChanged()
    {
        QFETCH(bool, optimized);
        orvaPrefs->setRegistryBool("ReleaseOptimized", optimized);
        orvaPrefs->writeRegistry();
        restart();
        QVERIFY(orvaPrefs->validator());
        QCOMPARE(names(), QStringList({"Blur", "Sharpen"}));
        QVERIFY(!entry("Blur")->isParsed());
        QVERIFY(!entry("Sharpen")->isParsed());
        QCOMPARE(database()->findModule("OldBlur"), database()->findModule("Blur"));

        // Its full definition is read when it is wanted.
        bool readAgain = false;
        const ORVATree* blur = database()->findUpdatedModule("OldBlur", &readAgain);
        QVERIFY(readAgain);
        QVERIFY(blur && blur->findLocal("Interface"));

        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = Other } KXModule New { genre = Other }");
        restart();
        QCOMPARE(entry("Blur")->isParsed(), !optimized);
        QVERIFY(!entry("Sharpen")->isParsed());
        QCOMPARE(names().contains("New"), !optimized);
        QCOMPARE(database()->findUpdatedModule("Blur")->findLocal("genre")->getValue(), QString("Other"));
    }

    void editedFileIsReadAgainAlone()
    {
        ORVATree* before = database()->findUpdatedModule("Blur");
        ORVATree* sharpen = database()->findUpdatedModule("Sharpen");
        QVERIFY(database()->isModuleTreeUpToDate(before));

        const ORVATreePtr keep = before;
        const QString file = _environment->edit("Modules/Core/Blur.def", "KXModule Blur { broken");
        QVERIFY(!database()->isModuleTreeUpToDate(before));
        QVERIFY(!database()->findUpdatedModule("Blur"));
        QCOMPARE(database()->findUpdatedModule("Sharpen"), sharpen);

        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = New }");
        ORVATree* after = database()->findUpdatedModule("Blur");
        QVERIFY(after && after != before);
        QCOMPARE(after->getFile(), file);
        QVERIFY(!database()->isModuleTreeUpToDate(before));
    }

    void archiveIsAModulePath()
    {
        _environment->write("Packs/Sub/Zipped.def", "KXModule Zipped { genre = Other }");
        QProcess zip;
        zip.setWorkingDirectory(_environment->home());
        zip.start("/usr/bin/python3", {"-m", "zipfile", "-c", "Packs.zip", "Packs"});
        QVERIFY(zip.waitForFinished());
        QVERIFY(QDir(_environment->home() + "/Packs").removeRecursively());
        orvaPrefs->setVariable("UserModulePath", _environment->home() + "/Packs/");
        orvaPrefs->setupFromPrefs();
        orvaPrefs->reloadGlobalTree();
        QVERIFY(entry("Zipped")->isParsed());
        orvaPrefs->reloadGlobalTree();
        QVERIFY(!entry("Zipped")->isParsed());
        QVERIFY(database()->findUpdatedModule("Zipped"));
    }

    void laterDefinitionWins()
    {
        _environment->write("Mine/Blur.def", "KXModule Blur { genre = Mine  deprecatedName = Softer }");
        orvaPrefs->setVariable("UserModulePath", _environment->home() + "/Mine");
        _environment->reported({});
        orvaPrefs->reloadGlobalTree();
        QCOMPARE(_environment->reported("module overwrit"), 2);
        QCOMPARE(database()->findModule("Blur")->findLocal("genre")->getValue(), QString("Mine"));
        QVERIFY(database()->isDeprecatedModule("Softer"));
        QVERIFY(!database()->isDeprecatedModule("OldBlur"));
    }

    void groupsDecideWhatIsShown_data()
    {
        QTest::addColumn<QString>("groups");
        QTest::addColumn<bool>("visible");
        QTest::newRow("released") << "release" << true;
        QTest::newRow("enabled and disabled") << "release, one, two" << true;
        QTest::newRow("disabled") << "two" << false;
        QTest::newRow("deprecated") << "deprecated" << false;
        QTest::newRow("deprecated and enabled") << "one deprecated" << false;
    }

    void groupsDecideWhatIsShown()
    {
        QFETCH(QString, groups);
        QFETCH(bool, visible);
        orvaPrefs->setVariable("EnabledGroups", "one, three");
        orvaPrefs->setupFromPrefs();
        const ORVATreePtr module = new ORVATree("KXModule", "M");
        module->addTree("Group", groups);
        QCOMPARE(ORVAModuleEntry(module, true).isVisibleToUser(), visible);
    }

    void searchPutsUsedModulesFirst()
    {
        _environment->write("Modules/More.def", R"(
            KXModule ImageBlur { genre = A } KXModule BlurFast { genre = A } KXModule BlurSlow { genre = A }
            KXModule Median { keywords = "blur" })");
        orvaPrefs->reloadGlobalTree();
        database()->setRecentModules({"BlurFast#1", "BlurSlow#12"});
        QCOMPARE(
            database()->searchModules("blur", 6), QStringList({"BlurSlow", "BlurFast", "Blur", "ImageBlur", "Median"}));
        QCOMPARE(database()->searchModules("Blur", 1), QStringList({"BlurSlow", "BlurFast", "Blur"}));
        QCOMPARE(database()->searchModules("image blur", 4), QStringList("ImageBlur"));

        database()->addRecentModule("BlurFast");
        QCOMPARE(database()->recentModules(), QStringList({"BlurFast#2", "BlurSlow#12"}));
    }

    void failedReloadLeavesTheSessionAsItWas_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QByteArray>("text");
        QTest::newRow("validator definition half edited") << "Core/Language.def" << language.left(100);
        QTest::newRow("validator definition gone") << "Core/Language.def" << QByteArray();
        QTest::newRow("no marker file") << ".orvaidtag" << QByteArray();
    }

    void failedReloadLeavesTheSessionAsItWas()
    {
        QFETCH(QString, file);
        QFETCH(QByteArray, text);
        const ORVATree* tree = orvaPrefs->globalTree();
        const ORVATreeValidator* validator = orvaPrefs->validator();
        const ORVATree* blur = database()->findModule("Blur");
        QSignalSpy reloaded(orvaPrefs, &ORVAPrefs::globalTreeReloaded);
        _environment->reported({});
        if (text.isEmpty()) {
            QFile::remove(_environment->home() + "/Modules/" + file);
        } else {
            _environment->write("Modules/" + file, text);
        }
        orvaPrefs->reloadGlobalTree();
        QCOMPARE(_environment->reported("definition of the language|ModulePath does not exist"), 1);
        QCOMPARE(reloaded.count(), 0);
        QCOMPARE(orvaPrefs->globalTree(), tree);
        QCOMPARE(orvaPrefs->validator(), validator);
        QCOMPARE(database()->findModule("Blur"), blur);
    }

    void readOnlyInstallationKeepsItsCacheElsewhere()
    {
        const QString beside = _environment->home() + "/Modules.orva.cache";
        QVERIFY(QFile::remove(beside));
        QVERIFY(QDir().mkdir(beside)); // No file can take its place, whoever runs this.
        orvaPrefs->reloadGlobalTreeNoCache();
        restart();
        QVERIFY(!entry("Blur")->isParsed());
    }

    void cacheKeepsToItsOwnPath()
    {
        _environment->write("Mod/Other.def", "KXModule Other { genre = A }");
        orvaPrefs->setVariable("UserModulePath", _environment->home() + "/Mod");
        orvaPrefs->reloadGlobalTreeNoCache();
        database()->clearModules();
        database()->loadModulesAtPath(_environment->home() + "/Mod", QString(), false);
        QCOMPARE(names(), QStringList("Other"));
    }

private:
    static ORVAModuleDatabase* database() { return ORVAModuleDatabase::self(); }
    static ORVAModuleEntry* entry(const QString& name) { return database()->findModuleEntry(name); }
    static QStringList names() { return database()->getAllModules(false).keys(); }

    void start() const
    {
        _environment->start();
        orvaPrefs->setVariable("ModulePath", _environment->home() + "/Modules");
        orvaPrefs->reloadGlobalTree();
    }

    /// As the next run of the program would.
    void restart() const
    {
        ORVAModuleDatabase::cleanup();
        ORVAPrefs::cleanup();
        ORVAPrefs::init();
        ORVAModuleDatabase::init();
        _environment->start();
        orvaPrefs->setVariable("ModulePath", _environment->home() + "/Modules");
        orvaPrefs->setScanFiles(false);
        orvaPrefs->reloadGlobalTree();
    }

    std::unique_ptr<PreferencesEnvironment> _environment;
};

QTEST_MAIN(TestORVAModuleDatabase)
#include "TestORVAModuleDatabase.moc"
