#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAMain.h"
#include "ORVAModuleDatabase.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVATreeValidator.h"
#include "ORVATreeValidatorGroupEntry.h"
#include "ORVAWidgetControl.h"
#include "ORVAWidgetControlFactory.h"
#include "TestLinks.h"

#include <QDesktopServices>
#include <QtTest>

namespace {

QString path(const QString& name)
{
    return QDir::homePath() + '/' + name;
}

void write(const QString& name, const QByteArray& text)
{
    QDir().mkpath(QFileInfo(path(name)).path());
    QFile file(path(name));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(text);
}

QStringList matches(const QString& text, const QString& pattern)
{
    QStringList result;
    for (auto found = QRegularExpression(pattern).globalMatch(text); found.hasNext();) {
        result += found.next().captured(1);
    }
    return result;
}

/// "name|type|default|meaning" for each field.
QStringList rowsOf(const QString& file)
{
    return matches(pageText(file), "<tr><td>(.*)</td></tr>")
        .replaceInStrings("</td><td>", "|")
        .replaceInStrings("<br>", "; ")
        .replaceInStrings(QRegularExpression("<[^>]*>"), "");
}

} // namespace

/// The generated help, asked for in the running program. This object stands in for the web browser.
class TestReference : public QObject
{
    Q_OBJECT

public slots:
    void browse(const QUrl& page) { _opened = page; }

private slots:
    void initTestCase()
    {
        orvaPrefs->globalTree()->findLocal("GlobalHelpPrivate")->setValue(_pages);
        QDesktopServices::setUrlHandler("file", this, "browse");
    }

    void theLinkOfAMessageLeadsToItsTag()
    {
        const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
        parser->parseORVAODLString("MacroModule M { Interface { Inputs { Field a { tpye = Int } } } } Modul N { }");
        for (ORVATree* module : parser->getTree()->children()) {
            orvaPrefs->validator()->validate(module, false, false);
        }
        const QStringList links =
            matches(ORVADiagnosis::self()->messages().join('\n'), "Unknown tag <a href='([^']*)'");
        QCOMPARE(links.size(), 2);
        QVERIFY(QDir(_pages).isEmpty());

        ORVADiagnosis::self()->clearErrorState();
        for (const QString& link : links) {
            QVERIFY(orvaPrefs->runCommandOnFileWithLineNo("open", link));
            QVERIFY2(isAlive(_opened), qPrintable(link));
        }
        QVERIFY2(
            !ORVADiagnosis::self()->hadError() && !ORVADiagnosis::self()->hadWarning(),
            qPrintable(ORVADiagnosis::self()->messages().join('\n')));
        const QString section =
            pageText(_opened.toLocalFile()).section("id=\"" + QUrl(links[0]).fragment() + '"', 1).section("<h2", 0, 0);
        QVERIFY2(section.contains(">type<") && section.contains(">internalName<"), qPrintable(section));
    }

    void everyTagHasItsPlaceAndEveryControlItsClass()
    {
        QStringList faults;
        for (const ORVATreeValidatorGroupEntry* known : orvaPrefs->validator()->groups()) {
            auto* const group = const_cast<ORVATreeValidatorGroupEntry*>(known);
            for (ORVATreeValidatorTagEntry* tag :
                 group->getAllowedSimpleTags().values() + QList<ORVATreeValidatorTagEntry*>{group}) {
                if ((tag == group || tag->parent() == group) && !isAlive(orvaPrefs->getODLHelpURL(tag))) {
                    faults += tag->getODLHelpAnchor();
                }
            }
            // Plug-in libraries would be loaded for this.
            const bool isBuiltIn =
                group->tree()->getFile().endsWith(".odl") && group->name() == group->tree()->getValue();
            auto* const creator =
                isBuiltIn ? ORVAWidgetControlFactory::getWidgetControlCreator(group->name()) : nullptr;
            const std::unique_ptr<ORVAWidgetControl> control(creator ? creator->createControl() : nullptr);
            const QString page = orvaPrefs->getScriptingHelpURL(group);
            if (control && page != orvaPrefs->getScriptingHelpURL(control->metaObject()->className())) {
                faults += group->name() + " is made by " + control->metaObject()->className();
            }
            if ((control || group->tree()->findLocal("scriptingHelp")) && !isAlive(page)) {
                faults += page;
            }
        }
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }

    void classesShowTheirMembers()
    {
        orvaPrefs->showScriptingHelp("ORVAGlobalScriptAccess");
        QVERIFY(rowsOf(_opened.toLocalFile()).contains("variable(name: string)|string"));
        orvaPrefs->showScriptingHelp("ORVAEnumField");
        QVERIFY(rowsOf(_opened.toLocalFile()).contains("value|string|read and write"));
        orvaPrefs->showScriptingHelp("ORVAInterfaceControl");
        QCOMPARE(_opened.toLocalFile(), _pages + "/scripting/index.html");
    }

    void ourModulesAndTheirFieldsHaveComments()
    {
        QStringList missing;
        const QMap<QString, ORVATree*> modules = ORVAModuleDatabase::self()->getAllModules(true);
        for (const ORVATree* module : modules) {
            const QString& name = module->getValue();
            const ORVATree* const comment = module->findLocal("comment");
            if (!comment || comment->getValue().isEmpty()) {
                missing += name;
            }
            // The scene graph's own nodes have its manual.
            if (module->getFile().endsWith("/std/scene/nodes.def") && !module->findLocal("author")) {
                continue;
            }
            for (const QString& row : matches(pageText(_pages + '/' + name + "Fields.html"), "<tr><td>(.*)</tr>")) {
                if (!row.contains("class=\"comment\"") || row.contains("</b></td><td></td>")) {
                    missing += name + '.' + matches(row, "<b>(.*)</b>").value(0);
                }
            }
        }
        if (!missing.isEmpty()) {
            fprintf(stderr, "%s\n", qPrintable(missing.join(' ')));
        }
        QVERIFY2(missing.isEmpty(), "The modules and fields above lack a comment or a type.");
    }

    void fieldsAreShownAsTheyReallyAre()
    {
        write("my modules/Mine.def", R"(
            KXModule Soft { class = ImageSmooth  DLL = KXImageFilters  seeAlso = "Outer ImageSmooth"  keywords = soft }
            MacroModule Outer { externalDefinition = $(LOCAL)/Outer.script }
            MacroModule Written { scriptOnly = yes })");
        write(
            "my modules/Sly.def",
            "MacroModule Sly { comment = \"<script>c\" author = \"<script>a\" genre = \"<script>g\" "
            "seeAlso = \"<script>s\" status = \"<script>\" "
            "documentation = \"http:><script>d\" scriptOnly = yes }");
        write("my modules/html/Written.html", "By hand.");
        write("my modules/html/index.html", "By hand.");
        write("my modules/Outer.py", "def init(): ctx.log('Outer runs')");
        write("my modules/Outer.orva", R"(
            module SoCube { fields { instanceName = cube  width = 7 } }
            module Outer { fields { instanceName = again } })");
        const QByteArray interface = R"(
            Commands { source = $(LOCAL)/Outer.py  initCommand = init }
            Interface { Parameters {
                Field width { internalName = cube.width  min = 1  comment = "a < b" }
                Field depth { internalName = cube.depth }
                Field ring { internalName = again.ring }
                Field side { type = Enum  items { item L { title = left } item R {} } } } })";
        write("my modules/Outer.script", interface);
        orvaPrefs->setVariable("UserModulePath", path("my modules"));
        ORVAModuleDatabase::self()->loadModulesAtPath(path("my modules"), orvaExecutablePath(), true);

        orvaPrefs->showHtmlHelpForModule("Outer");
        QCOMPARE(QFileInfo(_opened.toLocalFile()).fileName(), "OuterFrame.html");
        _usersPages = QFileInfo(_opened.toLocalFile()).path();
        QCOMPARE(QDir(path("my modules/html")).entryList(QDir::Files), (QStringList{"index.html", "Written.html"}));
        QCOMPARE(pageText(path("my modules/html/index.html")), "By hand.");
        QVERIFY(pageText(_opened.toLocalFile()).contains("OuterFields.html"));
        const QStringList expected{
            "width|Float|7|a &lt; b; at least 1", "depth|Float|2|", "ring|||", "side|Enum|L|L left; R"};
        QCOMPARE(rowsOf(_usersPages + "/OuterFields.html"), expected);
        QVERIFY(ORVADiagnosis::self()->messages().filter("Outer runs").isEmpty());
        QVERIFY(rowsOf(_usersPages + "/SoftFields.html").contains("sigma|Double|1|"));
        QVERIFY(pageText(_usersPages + "/SoftBanner.html").contains("/ImageSmoothFrame.html\""));
        QVERIFY(pageText(_usersPages + "/WrittenFrame.html").contains("/html/Written.html\""));

        const QFileInfoList pages = QDir(_usersPages).entryInfoList({"*.html"});
        QVERIFY(pageText(_usersPages + "/SlyBanner.html").contains("&lt;script&gt;a"));
        for (const QFileInfo& page : pages) {
            QVERIFY2(!pageText(page.filePath()).contains("<script>"), qPrintable(page.fileName()));
        }

        write("my modules/More.def", "MacroModule Later { scriptOnly = yes }");
        ORVAModuleDatabase::self()->parseFileAndUpdateModules(path("my modules/More.def"), false, false);
        orvaPrefs->showHtmlHelpForModule("Outer");
        QVERIFY(pageText(_usersPages + "/index.html").contains("LaterFrame.html"));
    }

    void hiddenModulesHaveTheirPage()
    {
        write("my modules/Old.def", "MacroModule Old { scriptOnly = yes  group = deprecated }");
        ORVAModuleDatabase::self()->parseFileAndUpdateModules(path("my modules/Old.def"), false, false);
        // The first time with all pages, the second time alone.
        for (int i = 0; i < 2; ++i) {
            orvaPrefs->showHtmlHelpForModule("Old");
            QVERIFY(isAlive(_opened));
            QVERIFY(QFile::remove(_opened.toLocalFile()));
        }
        QVERIFY(!pageText(_usersPages + "/index.html").contains("OldFrame.html"));
    }

    void noLinkIsDead()
    {
        QSet<QString> seen;
        const QStringList dead = deadLinks(_usersPages + "/OuterFrame.html", seen);
        QVERIFY2(dead.isEmpty(), qPrintable(dead.join('\n')));
        for (const char* page : {"/SoCubeFields.html", "/odl/index.html", "/scripting/classORVAModule.html"}) {
            QVERIFY2(seen.contains(_pages + page), page);
        }
    }

private:
    QString _usersPages;
    const QString _pages = path("Jane's help");
    QUrl _opened;
};

int main(int argc, char** argv)
{
    const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "TMPDIR"}) {
        qputenv(variable, home.path().toLocal8Bit());
    }
    int ownCount = 1;
    bool goOn = true;
    if (!ORVAMain::create(ownCount, argv, goOn)->commonStartup(false)) {
        return 1;
    }
    TestReference test;
    const int failures = QTest::qExec(&test, argc, argv);
    ORVAMain::commonCleanup();
    return failures;
}

#include "TestReference.moc"
