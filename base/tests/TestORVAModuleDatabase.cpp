/*
 * Checks how the module database finds modules in .def files, keeps them in a cache between
 * program starts and reads them again once their files change. Each test, and each data row,
 * starts in a new environment with a small module tree, whose first loading also writes the cache.
 * restart() then plays the next program run on the same files, and isParsed() tells whether an
 * entry was read from its file or came from the cache. Further tests cover names defined twice,
 * former names, groups, searching, and reloads that fail.
 */
#include "PreferencesEnvironment.h"

#include <QScopeGuard>
#include <QSignalSpy>
#include <QtTest>

namespace {

// The smallest definition of the language that the tests need: through _Any, modules may contain
// children that are not described. Without a usable definition a reload is refused, as
// failedReloadLeavesTheSessionAsItWas() shows.
const QByteArray language = R"(
    OrvaneValidatorDefinition {
      Group _Children { }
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
        // The module path is accepted only with this marker file.
        _environment->write("Modules/.orvaidtag", "");
        _environment->write("Modules/Core/Language.def", language);
        // Hidden is read but never listed by names(), so the lists expected below contain Blur and
        // not Hidden.
        _environment->write("Modules/Core/Blur.def", R"(
            KXModule Blur { genre = Filter  keywords = "smooth, soft"  deprecatedName = OldBlur  Interface { } }
            KXModule Hidden { hideModule = yes })");
        // Modules below the images folder must not turn up in the lists.
        _environment->write("Modules/images/NotScanned.def", "KXModule NotScanned { genre = Filter }");
        // Found in spite of the upper-case extension and the enclosing Scope.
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
        // restart() destroys the preferences object, so the setting must be stored to reach the
        // next start.
        orvaPrefs->writeRegistry();
        restart();
        QVERIFY(orvaPrefs->validator());
        QCOMPARE(names(), QStringList({"Blur", "Sharpen"}));
        // The first start in init() has filled the cache, and no file has changed since.
        QVERIFY(!entry("Blur")->isParsed());
        QVERIFY(!entry("Sharpen")->isParsed());
        QCOMPARE(database()->findModule("OldBlur"), database()->findModule("Blur"));

        // Its full definition is read when it is wanted.
        bool readAgain = false;
        // Asking by a former name also gets the full tree. The cached entry is not enough here, so
        // the file is parsed and readAgain is set.
        const ORVATree* blur = database()->findUpdatedModule("OldBlur", &readAgain);
        QVERIFY(readAgain);
        QVERIFY(blur && blur->findLocal("Interface"));

        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = Other } KXModule New { genre = Other }");
        restart();
        // A release-optimized start does not look for changed files: Blur still comes from the
        // cache and New stays unknown. Otherwise only the edited file is parsed.
        QCOMPARE(entry("Blur")->isParsed(), !optimized);
        QVERIFY(!entry("Sharpen")->isParsed());
        QCOMPARE(names().contains("New"), !optimized);
        // Holds in both modes, because findUpdatedModule() checks the module's file when it is
        // asked.
        QCOMPARE(database()->findUpdatedModule("Blur")->findLocal("genre")->getValue(), QString("Other"));
    }

    void editedFileIsReadAgainAlone()
    {
        ORVATree* before = database()->findUpdatedModule("Blur");
        ORVATree* sharpen = database()->findUpdatedModule("Sharpen");
        QVERIFY(database()->isModuleTreeUpToDate(before));

        // Keeps the old tree alive after the database has let go of it. Otherwise the later checks
        // would use a dangling pointer, and a new tree could even get the same address.
        const ORVATreePtr keep = before;
        const QString file = _environment->edit("Modules/Core/Blur.def", "KXModule Blur { broken");
        QVERIFY(!database()->isModuleTreeUpToDate(before));
        // A file that cannot be parsed gives no module, rather than the outdated one.
        QVERIFY(!database()->findUpdatedModule("Blur"));
        // The same tree as before: trouble in one file leaves the modules of other files alone.
        QCOMPARE(database()->findUpdatedModule("Sharpen"), sharpen);

        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = New }");
        ORVATree* after = database()->findUpdatedModule("Blur");
        QVERIFY(after && after != before);
        QCOMPARE(after->getFile(), file);
        QVERIFY(!database()->isModuleTreeUpToDate(before));
    }

    void moduleThatLeftItsFileIsGone()
    {
        const ORVATreePtr blur = database()->findUpdatedModule("Blur");
        _environment->edit("Modules/Core/Blur.def", "KXModule Renamed { genre = New }");
        QVERIFY(!database()->findUpdatedModule("Blur"));
        ORVATree* renamed = database()->findUpdatedModule("Renamed");
        // Asked again, because finding Renamed in the same file must not bring Blur back.
        QVERIFY(!database()->findUpdatedModule("Blur"));
        QVERIFY(database()->isModuleTreeUpToDate(renamed));

        QVERIFY(QFile::remove(_environment->home() + "/Modules/core2/Sharp.DEF"));
        orvaPrefs->reloadGlobalTree();
        QCOMPARE(names(), QStringList("Renamed"));
        // The cache must have forgotten the removed modules too, or they would return at this
        // start.
        restart();
        QCOMPARE(names(), QStringList("Renamed"));
    }

    void secondReadingFindsTheSameModules_data()
    {
        QTest::addColumn<QString>("path");
        QTest::newRow("relative path") << "Mine";
        QTest::newRow("relative path of an archive") << "./Packs/";
        QTest::newRow("other letter case in the archive") << "PACKS";
        QTest::newRow("module in an included file") << "Includes";
    }

    void secondReadingFindsTheSameModules()
    {
        QFETCH(QString, path);
        const QByteArray definition = "KXModule Found { genre = Other }";
        _environment->write("Mine/Found.def", definition);
        // The module's definition lies in another file than the one found on the path, and the
        // cache has to cope with that.
        _environment->write("Includes/Found.def", "#include $(LOCAL)/../Mine/Found.def");
        _environment->write("Packs/Sub/Found.def", definition);
        _environment->moveIntoArchive("Packs");
        // The entries in this copy still begin with "Packs", so the path PACKS finds an archive
        // whose inner names differ in case.
        QVERIFY(QFile::copy(_environment->home() + "/Packs.zip", _environment->home() + "/PACKS.zip"));
        // Restores the working directory on each way out, including a failed check, which returns
        // early.
        const auto goBack = qScopeGuard([before = QDir::currentPath()] { QDir::setCurrent(before); });
        orvaPrefs->setVariable("DefaultPath", _environment->home());
        orvaPrefs->setVariable("UserModulePath", path);
        orvaPrefs->setupFromPrefs();
        orvaPrefs->reloadGlobalTree();
        // The first reload writes the cache and this one reads it; a path recorded in another form
        // than the one looked up would lose the module.
        orvaPrefs->reloadGlobalTree();
        QVERIFY(database()->findUpdatedModule("Found"));
    }

    void damagedCacheIsReplaced()
    {
        QFile cache(_environment->home() + "/Modules.orva.cache");
        // Half a file still looks like a cache at its beginning, but ends too early.
        QVERIFY(cache.resize(cache.size() / 2));
        _environment->reported({});
        restart();
        QCOMPARE(_environment->reported("Modules.orva.cache was corrupted and is ignored!"), 1);
        // Without a usable cache the files are parsed, and a new cache is written for the next
        // start.
        QVERIFY(entry("Blur")->isParsed());
        restart();
        QVERIFY(!entry("Blur")->isParsed());
    }

    void thousandsOfModulesAreKnown_data() { secondStartParsesOnlyWhatChanged_data(); }

    void thousandsOfModulesAreKnown()
    {
        QFETCH(bool, optimized);
        // Each third module goes to Packs, the others to Modules: 299 gives
        // Modules/Group5/subGROUP49/Made299.def.
        const auto fileOf = [](int i) {
            return QString("%1/Group%2/subGROUP%3/Made%4.def")
                .arg(i % 3 ? "Modules" : "Packs")
                .arg(i % 7)
                .arg(i % 50)
                .arg(i);
        };
        // Each tenth module is in the group "secret", which makes 300 of 3000. The underscore ends
        // the keyword, so that word299_ is not the beginning of word2990_.
        const auto definition = [](int i, const QString& genre) {
            return QString("KXModule Made%1 { genre = %2  keywords = word%1_  group = %3 }")
                .arg(i)
                .arg(genre, i % 10 ? "lab" : "secret")
                .toUtf8();
        };
        for (int i = 0; i < 3000; ++i) {
            _environment->write(fileOf(i), definition(i, "Old"));
        }
        _environment->moveIntoArchive("Packs");
        orvaPrefs->setRegistryValue("UserModulePath", _environment->home() + "/Packs");
        orvaPrefs->setRegistryValue("EnabledGroups", "lab");
        orvaPrefs->setRegistryBool("ReleaseOptimized", optimized);
        orvaPrefs->writeRegistry();
        // A start with scanning parses all files, in release-optimized mode too, and so fills the
        // cache for the starts that follow.
        restart(true);
        QCOMPARE(parsedNames().filter("Made").size(), 3000);

        // 1 is not divisible by 3, so this file lies on disk and not in the archive.
        _environment->edit(fileOf(1), definition(1, "New"));
        restart();
        QCOMPARE(parsedNames(), optimized ? QStringList() : QStringList("Made1"));
        QCOMPARE(names().filter("Made").size(), 3000);
        // Only "lab" is enabled, which hides the 300 modules in "secret"; release-optimized mode
        // does not filter by group.
        QCOMPARE(database()->getAllModules(true).keys().filter("Made").size(), optimized ? 3000 : 2700);
        // Made299 and Made2990 to Made2999 make 11 matches. Made2990 is in "secret" and drops out
        // where groups are filtered.
        QCOMPARE(database()->searchModules("made299", 0).size(), optimized ? 11 : 10);
        QCOMPARE(database()->searchModules("word2997_", 2), QStringList("Made2997"));

        QCOMPARE(database()->findUpdatedModule("Made1")->findLocal("genre")->getValue(), QString("New"));
        QVERIFY(database()->findUpdatedModule("Made3"));
        // Only the two modules asked for have been parsed, Made1 from disk and Made3 from the
        // archive; the other 2998 are still cached entries.
        QCOMPARE(parsedNames(), QStringList({"Made1", "Made3"}));
    }

    void theCacheDoesNotChangeWhoHasAName()
    {
        // Starts twice, first with a scan that renews the cache and then from that cache, so the
        // result shows whether the cache preserves which definition counts.
        const auto genreAtNextStart = [this] {
            restart(true);
            restart();
            // Reading a file for one module must not bring its others to the front.
            database()->findUpdatedModule("Blur");
            const ORVATree* twin = database()->findUpdatedModule("Twin");
            return twin ? twin->findLocal("genre")->getValue() : QString();
        };
        const QString last = _environment->write("Modules/z.def", "KXModule Twin { genre = Last }");
        QCOMPARE(genreAtNextStart(), "Last");
        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = Filter } KXModule Twin { genre = First }");
        // z.def still wins although Blur.def was edited later: the order in which files are found
        // decides, not their age.
        QCOMPARE(genreAtNextStart(), "Last");
        QVERIFY(QFile::remove(last));
        // With the winning file gone, the definition it had covered must come forward.
        QCOMPARE(genreAtNextStart(), "First");

        _environment->write("Mine/twin.def", "KXModule Twin { genre = Mine }");
        orvaPrefs->setRegistryValue("UserModulePath", _environment->home() + "/Mine");
        orvaPrefs->writeRegistry();
        // Definitions on the user's path come after those on ModulePath and replace them.
        QCOMPARE(genreAtNextStart(), "Mine");
    }

    void validatedTreesOutliveAReload()
    {
        _environment->write(
            "Modules/Gauge.def", "WidgetControl Gauge { validator { Group Gauge { odlHelp = dial } } }");
        orvaPrefs->reloadGlobalTree();
        const ORVATreePtr gauge = new ORVATree("Gauge");
        // Ties the tree to the rules in force now, in which the help for Gauge is "dial".
        orvaPrefs->runValidatorOnTree(gauge);
        const ORVATreePtr blur = database()->findUpdatedModule("Blur");

        _environment->edit(
            "Modules/Gauge.def", "WidgetControl Gauge { validator { Group Gauge { odlHelp = other } } }");
        _environment->edit("Modules/Core/Blur.def", "KXModule Blur { genre = ");
        _environment->reported({});
        orvaPrefs->reloadGlobalTree();
        QVERIFY(_environment->reported("ParserError.*Blur.def") > 0);
        // gauge was checked by the earlier rules and must still answer with "dial", though the
        // file says "other" by now. The trees and what they refer to have to outlive the reloads
        // for as long as someone holds them.
        orvaPrefs->reloadGlobalTree();
        QVERIFY(orvaPrefs->getODLHelpURL(gauge).endsWith("#dial"));
        QVERIFY(orvaPrefs->getODLHelpURL(blur).endsWith("#odl_KXModule"));
        QVERIFY(blur->findLocal("Interface"));
    }

    void laterDefinitionWins()
    {
        _environment->write("Mine/Blur.def", "KXModule Blur { genre = Mine  deprecatedName = Softer }");
        orvaPrefs->setVariable("UserModulePath", _environment->home() + "/Mine");
        _environment->reported({});
        orvaPrefs->reloadGlobalTree();
        // The conflict is reported once and names both files, the one that counts first.
        QCOMPARE(_environment->reported("Mine/Blur.def.* counts, and not the one in .*Core/Blur.def"), 1);
        QCOMPARE(database()->findModule("Blur")->findLocal("genre")->getValue(), QString("Mine"));
        QVERIFY(database()->isDeprecatedModule("Softer"));
        // A definition that loses takes its former names with it.
        QVERIFY(!database()->isDeprecatedModule("OldBlur"));
    }

    void overlappingPathsAreNoConflict()
    {
        _environment->write("Mine/Sub/One.def", "KXModule One { genre = Mine }");
        const QString path = _environment->home() + "/Mine";
        // One.def is reached through both paths. Meeting the same file twice is no second
        // definition and must not cause a warning.
        orvaPrefs->setVariable("UserModulePath", path + ',' + path + "/Sub");
        _environment->reported({});
        for (int i = 0; i < 2; ++i) {
            orvaPrefs->reloadGlobalTree(); // the second time from the cache
            QVERIFY(database()->findModule("One"));
            QCOMPARE(_environment->reported("Warning"), 0);
        }
    }

    void aFormerNameLeadsAlwaysToTheSameModule()
    {
        _environment->write("Modules/Core/Zoom.def", "KXModule Zoom { deprecatedName = OldBlur }");
        _environment->reported({});
        orvaPrefs->reloadGlobalTree();
        // Two modules claim the same former name; one is chosen and the choice reported.
        QCOMPARE(_environment->reported("OldBlur: Zoom counts, and not Blur"), 1);
        // As when a network with this module is opened.
        const QString file = database()->findModule("Blur")->getFile();
        // Blur's file is forgotten and read again on its own, now after Zoom's. The former name
        // must still lead to Zoom, and not to whichever module was read last.
        database()->markModulesUnknownForFile(file);
        database()->parseFileAndUpdateModules(file, false, false);
        QCOMPARE(database()->findModule("OldBlur")->getValue(), QString("Zoom"));
    }

    void groupsDecideWhatIsShown_data()
    {
        QTest::addColumn<QString>("groups");
        QTest::addColumn<bool>("visible");
        QTest::newRow("released") << "release" << true;
        // One enabled group is enough, even next to a disabled one.
        QTest::newRow("enabled and disabled") << "release, one, two" << true;
        QTest::newRow("disabled") << "two" << false;
        QTest::newRow("deprecated") << "deprecated" << false;
        // "deprecated" hides a module regardless of its other groups.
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
        // The number after # says how often a module was used. Search results follow this number
        // and not the order of the list, so BlurSlow with 12 comes before BlurFast with 1.
        database()->setRecentModules({"BlurFast#1", "BlurSlow#12"});
        QCOMPARE(
            database()->searchModules("blur", 6), QStringList({"BlurSlow", "BlurFast", "Blur", "ImageBlur", "Median"}));
        // ImageBlur drops out because its name only ends with the text, and Median because it has
        // it only as a keyword.
        QCOMPARE(database()->searchModules("Blur", 1), QStringList({"BlurSlow", "BlurFast", "Blur"}));
        QCOMPARE(database()->searchModules("image blur", 4), QStringList("ImageBlur"));

        database()->addRecentModule("BlurFast");
        // The count rises from 1 to 2, and the list itself is not sorted by it.
        QCOMPARE(database()->recentModules(), QStringList({"BlurFast#2", "BlurSlow#12"}));
    }

    void failedReloadLeavesTheSessionAsItWas_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QByteArray>("text");
        // The first 100 bytes end inside the definition, with its braces still open.
        QTest::newRow("validator definition half edited") << "Core/Language.def" << language.left(100);
        // Empty text stands for removing the file.
        QTest::newRow("validator definition gone") << "Core/Language.def" << QByteArray();
        QTest::newRow("no marker file") << ".orvaidtag" << QByteArray();
    }

    void failedReloadLeavesTheSessionAsItWas()
    {
        QFETCH(QString, file);
        QFETCH(QByteArray, text);
        // The addresses are compared after the reload: tree, validator and modules must be the
        // very same objects, since other code may still hold pointers to them.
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
        // Listeners must not be told of a new tree when the old one stays.
        QCOMPARE(reloaded.count(), 0);
        QCOMPARE(orvaPrefs->globalTree(), tree);
        QCOMPARE(orvaPrefs->validator(), validator);
        QCOMPARE(database()->findModule("Blur"), blur);
    }

    void cacheKeepsToItsOwnPath()
    {
        // "Mod" is also the beginning of "Modules", so a comparison of path beginnings without the
        // separator would take in the cached modules of the other folder.
        _environment->write("Mod/Other.def", "KXModule Other { genre = A }");
        orvaPrefs->setVariable("UserModulePath", _environment->home() + "/Mod");
        orvaPrefs->reloadGlobalTreeNoCache();
        database()->clearModules();
        database()->loadModulesAtPath(_environment->home() + "/Mod", QString(), false);
        QCOMPARE(names(), QStringList("Other"));
    }

private:
    // Asks for the instance each time, because restart() replaces it and a stored pointer would
    // dangle.
    static ORVAModuleDatabase* database() { return ORVAModuleDatabase::self(); }
    static ORVAModuleEntry* entry(const QString& name) { return database()->findModuleEntry(name); }
    static QStringList names() { return database()->getAllModules(false).keys(); }

    static QStringList parsedNames()
    {
        QStringList parsed = names();
        // entry() looks a module up without parsing its file, so counting the parsed ones does not
        // change their number.
        const auto fromCache = [](const QString& name) { return !entry(name)->isParsed(); };
        parsed.erase(std::remove_if(parsed.begin(), parsed.end(), fromCache), parsed.end());
        return parsed;
    }

    void start() const
    {
        _environment->start();
        // Has to be set before the reload, which searches this path.
        orvaPrefs->setVariable("ModulePath", _environment->home() + "/Modules");
        orvaPrefs->reloadGlobalTree();
    }

    /// As the next run of the program would.
    void restart(bool scan = false) const
    {
        // The database goes before the preferences and is created again after them. Variables set
        // with setVariable() are not carried over; what a test needs afterwards has to be in the
        // registry or in files.
        ORVAModuleDatabase::cleanup();
        ORVAPrefs::cleanup();
        ORVAPrefs::init();
        ORVAModuleDatabase::init();
        _environment->start();
        orvaPrefs->setVariable("ModulePath", _environment->home() + "/Modules");
        orvaPrefs->setScanFiles(scan);
        orvaPrefs->reloadGlobalTree();
    }

    std::unique_ptr<PreferencesEnvironment> _environment;
};

QTEST_MAIN(TestORVAModuleDatabase)
#include "TestORVAModuleDatabase.moc"
