#include "ORVAODLParser.h"
#include "PreferencesEnvironment.h"
#include "TestFolders.h"
#include "TestLinks.h"

#include <QRegularExpression>
#include <QtTest>

/// The definition files that the program is delivered with.
class TestDefinitions : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        _environment.start();
        orvaPrefs->setVariable("ModulePath", QString(buildFolder()) + "/OrvaModules");
        orvaPrefs->setVariable("ModuleCache", "no");
        orvaPrefs->setVariable("ValidatorFileExistsCheck", "yes");
        orvaPrefs->setupFromPrefs();
        orvaPrefs->reloadGlobalTree();
    }

    void startPrintsNoComplaint()
    {
        orvaPrefs->getGenreScopes();
        const QStringList complaints = ORVADiagnosis::self()->messages().filter(QRegularExpression(complaint));
        QVERIFY2(complaints.isEmpty(), qPrintable(complaints.join('\n')));
        QVERIFY(orvaPrefs->validator());
    }

    void modulesExpand()
    {
        for (const QString& name : ORVAModuleDatabase::self()->getAllModules(false).keys()) {
            _environment.reported({});
            QVERIFY(ORVAModuleDatabase::self()->findUpdatedModule(name));
            QVERIFY2(_environment.reported(complaint) == 0, qPrintable(name));
        }
    }

    void tagsAreKnown_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<int>("unknown");
        QTest::newRow("panel") << R"(KXModule M { window W { w = 10  vertical { Field f { slider = yes }
            button b { popupmenu { MenuItem x { command = f } } } } } })"
                               << 0;
        QTest::newRow("style") << "MacroModule M { Window { Box { style { colors { bg = red } } Label x { } } } }" << 0;
        QTest::newRow("interface") << R"(MacroModule M { Interface { Inputs { Field a { type = int
            items { item x { title = X } } } } } Description { Field a { min = 0 } } })"
                                   << 0;
        QTest::newRow("table") << R"(KXModule M { Window { Table { Row { Label a { colspan = 2 }
            Field f { browseFilter = *.dcm  items { item x { } } } } } } })"
                               << 0;
        QTest::newRow("misplaced") << "KXModule M { Window { Inputs { } } Interface { Button { } } }" << 2;
        QTest::newRow("misspelt") << "KXModule M { Window { Field f { silder = yes } } }" << 1;
    }

    void tagsAreKnown()
    {
        QFETCH(QString, text);
        QFETCH(int, unknown);
        const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
        QVERIFY(parser->parseORVAODLString(text));
        _environment.reported({});
        QCOMPARE(orvaPrefs->validator()->validate(parser->getTree()->getChild(0), false, false), unknown == 0);
        QCOMPARE(_environment.reported("Unknown tag"), unknown);
    }

    void panelsNameTheirOwnColours()
    {
        const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
        QVERIFY(parser->parseORVAODLString(
            "MacroModule M { Window { Colors { mine = #102030 } Label x { style { colors { fg = mine } } } } }"));
        _environment.reported({});
        QVERIFY(orvaPrefs->validator()->validate(parser->getTree()->getChild(0), false, true));
        QCOMPARE(_environment.reported(complaint), 0);
    }

    void documentationHasNoDeadLink()
    {
        const QString folder = _environment.home() + "/pages";
        orvaPrefs->globalTree()->findLocal("GlobalHelpPrivate")->setValue(folder);
        // Only the whole program knows the scriptable classes.
        orvaPrefs->setVariable("ScriptDocUrl", "https://help.example");
        _environment.write("Mine/A B#1/Foo.def", R"(
            KXModule Foo { author = "Jane Doe, Max"  keywords = "Soft, edge"  seeAlso = "Bar Gone Hidden"  genre = Filter
                comment = "holds $(COMMENT) %MODULENAME"  DLL = Foo  status = stable  exampleNetwork = $(LOCAL)/gone.orva }
            MacroModule Bar { author = "jane doe"  keywords = "soft"  genre = Filter  externalDefinition = $(LOCAL)/Bar.script
                documentation = $(LOCAL)/Bar.html }
            KXModule Hidden { group = secret }
            KXModule "bad/name" { genre = Other })");
        _environment.write("Mine/A B#1/Bar.script", "");
        _environment.write("Mine/A B#1/Bar.html", "<html></html>");
        _environment.write(
            "Mine/Packed/P.def", "KXModule Packed { documentation = $(LOCAL)/P.html#use  genre = Other }");
        _environment.write("Mine/Packed/P.html", "<p id=\"use\">");
        _environment.moveIntoArchive("Mine");
        _environment.write("Mine/Loose.def", "KXModule Loose { seeAlso = Packed  genre = Other }");
        orvaPrefs->addZipFileForPath(_environment.home() + "/Mine");
        orvaPrefs->setVariable("UserModulePath", _environment.home() + "/Mine");
        ORVAModuleDatabase::self()->loadModulesAtPath(_environment.home() + "/Mine", QString(), true);

        const QString usersIndex = orvaPrefs->createHtmlForUserModules();
        for (const QString& index : {orvaPrefs->createHtmlForInternalModules(), usersIndex}) {
            QVERIFY(QFileInfo::exists(index));
            QSet<QString> followed;
            const QStringList dead = deadLinks(index, followed);
            QVERIFY2(dead.isEmpty(), qPrintable(dead.join('\n')));
            QVERIFY(followed.size() >= 6);
        }
        const QString usersPages = QFileInfo(usersIndex).path();
        const QString banner = ORVAFile::readFileAsString(usersPages + "/FooBanner.html");
        QVERIFY(banner.contains("holds $(COMMENT) %MODULENAME"));
        QVERIFY(banner.contains("BarFrame.html"));
        QVERIFY(ORVAFile::readFileAsString(usersPages + "/PackedFrame.html").contains("P.html#use"));
        QCOMPARE(_environment.reported("no documentation for a name"), 1);
    }

private:
    /// How errors and warnings of all kinds begin in the log.
    const QString complaint = ">(Semantic|Parser|Fatal)?(Error|Warning):";

    PreferencesEnvironment _environment;
};

QTEST_MAIN(TestDefinitions)
#include "TestDefinitions.moc"
