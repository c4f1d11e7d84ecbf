#include "ORVAField.h"
#include "ORVAFieldListener.h"
#include "ORVAModule.h"
#include "ORVAScriptContextFactory.h"
#include "PanelEnvironment.h"
#include "ScriptClass.h"
#include "ScriptWatch.h"

#include <QAbstractButton>
#include <QPointer>
#include <thread>

class SomethingElse;

/// Has slots for the types that those of modules and controls have.
class Toy : public QObject
{
    Q_OBJECT
    Q_PROPERTY(QString both READ bothText)

public:
    enum Kind { First = 1, Second };
    Q_ENUM(Kind)

    Toy()
    {
        (new QObject(this))->setObjectName(QStringLiteral("child"));
        setProperty("extra", 7);
    }
    QString bothText() const { return QStringLiteral("property"); }

public slots:
    QString both() const { return QStringLiteral("slot"); }
    QString take(int n) { return QStringLiteral("int %1").arg(n); }
    QString take(double n) { return QStringLiteral("double %1").arg(n); }
    QString take(const QString& text) { return QStringLiteral("text ") + text; }
    QString take(bool flag) { return QStringLiteral("bool %1").arg(flag); }
    QString take(const QStringList& texts) { return QStringLiteral("texts ") + texts.join(QLatin1Char(',')); }
    QString take(const QVariantList& list) { return QStringLiteral("list %1").arg(list.size()); }
    QString take(const QVariantMap& map) { return QStringLiteral("map ") + map.firstKey(); }
    QString take(Toy* toy) { return QStringLiteral("Toy ") + toy->metaObject()->className(); }
    QString take(QObject* object) { return QStringLiteral("object ") + object->metaObject()->className(); }
    QString take(ORVAField* field) { return QStringLiteral("field ") + field->getName(); }
    QString takePlaces(const QPoint& point, const QSize& size, const QRectF& rect)
    {
        return QStringLiteral("%1,%2 %3x%4 %5,%6 %7x%8")
            .arg(point.x())
            .arg(point.y())
            .arg(size.width())
            .arg(size.height())
            .arg(rect.x())
            .arg(rect.y())
            .arg(rect.width())
            .arg(rect.height());
    }
    QPointF point() { return {1, 2}; }
    QSize size() { return {3, 4}; }
    QRect rect() { return {5, 6, 7, 8}; }
    QString takeColor(const QColor& color) { return color.name(); }
    QColor color() { return Qt::blue; }
    QString takeText(const QString& text) { return text.isNull() ? QStringLiteral("null") : text; }
    QString takeFields(const QList<ORVAField*>& fields)
    {
        QStringList names;
        for (const ORVAField* field : fields) {
            names += field->getName();
        }
        return names.join(QLatin1Char(','));
    }
    QList<ORVAField*> fields(ORVAModule* module) { return {module->instanceNameField()}; }
    QString takeNumbers(float a, uint b, qint64 c) { return QStringLiteral("%1 %2 %3").arg(a).arg(b).arg(c); }
    int takeKind(Toy::Kind kind) { return kind; }
    SomethingElse* pointer() { return reinterpret_cast<SomethingElse*>(this); }
    int passPointer(SomethingElse* pointer) { return pointer == reinterpret_cast<SomethingElse*>(this); }
    QVariant anything(const QVariant& value) { return value; }
    QObject* findChildNamed(const QString& name) { return findChild<QObject*>(name); }
};

/// What authors script in modules and panels works in the same way in both languages.
class TestScripts : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init() { NetworkEnvironment::takeMessages(); }

    void panelsRunCommands_data() { languages(); }
    void panelsRunCommands();
    void commandsRunInOrder_data() { languages(); }
    void commandsRunInOrder();
    void scriptsOfModulesAreApart_data() { languages(); }
    void scriptsOfModulesAreApart();
    void errorsLeadToTheirLine_data();
    void errorsLeadToTheirLine();
    void inlineCodeIsPlacedInItsDefinition_data() { languages(); }
    void inlineCodeIsPlacedInItsDefinition();
    void inlineCodeRunsInItsLanguage();
    void signalsAreConnectedAndDisconnected_data() { languages(); }
    void signalsAreConnectedAndDisconnected();
    void modulesMayVanishAtAnyMoment_data();
    void modulesMayVanishAtAnyMoment();
    void networksAreCopiedAndBearNothing_data() { languages(); }
    void networksAreCopiedAndBearNothing();
    void removedModulesLastAsLongAsNeeded_data() { languages(); }
    void removedModulesLastAsLongAsNeeded();
    void timersAreStoppedByTheirNumber_data() { languages(); }
    void timersAreStoppedByTheirNumber();
    void timersRestWhileTheirModuleIsGone();
    void languagesAreChosenByName();
    void pythonImportsFromArchives();
    void scriptsMayEndTheirModule_data();
    void scriptsMayEndTheirModule();
    void scriptsAreStopped_data();
    void scriptsAreStopped();
    void modulesImportTheirOwnFiles();
    void objectsGoWithTheirLastReference_data() { languages(); }
    void objectsGoWithTheirLastReference();
    void completionKnowsNames_data();
    void completionKnowsNames();
    void valuesArrive_data();
    void valuesArrive();
    void slotsTakeWhatScriptsHave();

public:
    /// For scripts: as a document that closes does it.
    Q_INVOKABLE void end(QObject* object) { delete object; }

private:
    static void languages()
    {
        QTest::addColumn<QString>("language");
        QTest::newRow("JavaScript") << QStringLiteral("js");
        QTest::newRow("Python") << QStringLiteral("py");
    }

    /// A module with a script file that holds the text of the language under test; "SOURCE" stands for its path.
    ORVAModule* createModule(const QString& javaScript, const QString& python, const QString& body);
    ORVAModule* createModule(const QString& script, const QString& body);

    std::unique_ptr<PanelEnvironment> _environment;
    QString _scriptFile;
};

void TestScripts::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
    orvaPrefs->setVariable(
        QStringLiteral("UserLibraryPath"), QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib"));
    ORVAScriptContextFactory* const factory = ORVAScriptContextFactory::self();
    setObjectName(QStringLiteral("Test"));
    factory->addGlobalObject(this);
    factory->addScriptLanguage(
        QStringLiteral("js"), new ORVAScriptContextCreatorProxy(QStringLiteral("js"), QStringLiteral("ORVAQSA")));
    factory->addScriptLanguage(
        QStringLiteral("py"), new ORVAScriptContextCreatorProxy(QStringLiteral("py"), QStringLiteral("ORVAPython")));
}

ORVAModule* TestScripts::createModule(const QString& javaScript, const QString& python, const QString& body)
{
    QFETCH(QString, language);
    return createModule(language == QLatin1String("js") ? javaScript : python, body);
}

ORVAModule* TestScripts::createModule(const QString& script, const QString& body)
{
    QFETCH(QString, language);
    static int number = 0;
    _scriptFile = _environment->write(QStringLiteral("script%1.%2").arg(++number).arg(language), script);
    return _environment->createModule(QString(body).replace(QStringLiteral("SOURCE"), _scriptFile));
}

void TestScripts::panelsRunCommands()
{
    ORVAModule* const module = createModule(
        QStringLiteral("function init() { ctx.field('count').value = 5; }\n"
                       "const up = () => { ctx.field('count').value += 1; };\n"),
        QStringLiteral("def init(): ctx.field('count').value = 5\n"
                       "def up(): ctx.field('count').value += 1\n"),
        QStringLiteral(R"(
            scriptOnly = yes
            Interface { Parameters { Field count { type = int } } }
            Commands { source = "SOURCE" initCommand = init }
            Window { Button { name = up title = Up command = up } }
        )"));
    QVERIFY(module);
    QCOMPARE(module->field(QStringLiteral("count"))->stringValue(), QStringLiteral("5"));
    ORVAWindowControl* const window = module->showWindow();
    QVERIFY(window);
    auto* const button = window->widget()->findChild<QAbstractButton*>();
    QVERIFY(button);
    button->click();
    QCOMPARE(module->field(QStringLiteral("count"))->stringValue(), QStringLiteral("6"));
    QCOMPARE(NetworkEnvironment::takeMessages().count(QStringLiteral("Error")), 0);
}

void TestScripts::commandsRunInOrder()
{
    ORVAModule* const module = createModule(
        QStringLiteral(
            "function note(text) { ctx.field('diary').value += text + ' '; }\n"
            "function init() { note('init'); ctx.field('count').value = 3; ctx.callLater(0.01, 'later', [7]); }\n"
            "function wakeup() { note('wakeup'); ctx.field('count').value += 1; }\n"
            "function heard(f) { note(f.getName() + f.value); }\n"
            "function later(n) { note('timer' + n); }\n"
            "function finalize() { ctx.log('good bye'); }\n"),
        QStringLiteral("def note(text): ctx.field('diary').value += text + ' '\n"
                       "def init():\n"
                       "    note('init'); ctx.field('count').value = 3; ctx.callLater(0.01, 'later', [7])\n"
                       "def wakeup(): note('wakeup'); ctx.field('count').value += 1\n"
                       "def heard(f): note(f.getName() + str(f.value))\n"
                       "def later(n): note('timer' + str(n))\n"
                       "def finalize(): ctx.log('good bye')\n"),
        QStringLiteral(R"(
            scriptOnly = yes
            Interface { Parameters { Field count { type = int } Field diary { type = string } } }
            Commands {
                source = "SOURCE" initCommand = init wakeupCommand = wakeup finalizeCommand = finalize
                FieldListener count { command = heard }
            }
        )"));
    QVERIFY(module);
    ORVAField* const diary = module->field(QStringLiteral("diary"));
    QTRY_COMPARE(diary->stringValue(), QStringLiteral("init wakeup count4 timer7 "));
    _environment->network().removeModule(module);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("good bye")));
}

void TestScripts::scriptsOfModulesAreApart()
{
    const QString body = QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }");
    const QString javaScript =
        QStringLiteral("var name = ctx.name; mine = name; function get() { return name + mine; }");
    const QString python = QStringLiteral("name = ctx.name\nmine = name\ndef get(): return name + mine\n");
    ORVAModule* const first = createModule(javaScript, python, body);
    ORVAModule* const second = createModule(javaScript, python, body);
    QVERIFY(first && second && first->name() != second->name());
    QCOMPARE(first->call(QStringLiteral("get")).toString(), first->name() + first->name());
    QCOMPARE(second->call(QStringLiteral("get")).toString(), second->name() + second->name());
}

void TestScripts::errorsLeadToTheirLine_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("message");
    QTest::addColumn<int>("line");
    QTest::newRow("JavaScript, when it is read") << "js"
                                                 << "var a = 1;\nnone.x();\n"
                                                 << "f"
                                                 << "none is not defined" << 2;
    QTest::newRow("Python, when it is read") << "py"
                                             << "a = 1\nnone.x()\n"
                                             << "f"
                                             << "name 'none' is not defined" << 2;
    QTest::newRow("JavaScript that can't be read") << "js"
                                                   << "\n\nvar = 1;\n"
                                                   << "f"
                                                   << "SyntaxError" << 3;
    QTest::newRow("Python that can't be read") << "py"
                                               << "\n\nif = 1\n"
                                               << "f"
                                               << "invalid syntax" << 3;
    QTest::newRow("JavaScript function") << "js"
                                         << "function f() {\n  g();\n}\nfunction g() {\n  ctx.field(1, 2, 3);\n}\n"
                                         << "f"
                                         << "ORVAMacroModule.field can't be called with (int, int, int)" << 5;
    QTest::newRow("Python function") << "py"
                                     << "def f():\n  g()\ndef g():\n  ctx.field(1, 2, 3)\n"
                                     << "f"
                                     << "ORVAMacroModule.field can't be called with (int, int, int)" << 4;
    QTest::newRow("JavaScript property") << "js"
                                         << "function f() {\n  ctx.a.value = 'x';\n}\n"
                                         << "f"
                                         << "ORVAIntegerField.value takes int, not string" << 2;
    QTest::newRow("Python property") << "py"
                                     << "def f():\n  ctx.a.value = 'x'\n"
                                     << "f"
                                     << "ORVAIntegerField.value takes int, not string" << 2;
    QTest::newRow("JavaScript text") << "js"
                                     << "\nfunction f() {\n  throw 'no reason';\n}\n"
                                     << "f"
                                     << "no reason" << 3;
    QTest::newRow("JavaScript text, when it is read") << "js"
                                                      << "function f() {}\nthrow('early');\n"
                                                      << "f"
                                                      << "early" << 2;
    QTest::newRow("JavaScript that ends too soon") << "js"
                                                   << "function f() {\n  g();\n"
                                                   << "f"
                                                   << "SyntaxError" << 2;
    QTest::newRow("Python that wants more arguments") << "py"
                                                      << "a = 1\n\ndef f(x):\n  pass\n"
                                                      << "f"
                                                      << "missing 1 required" << 3;
    QTest::newRow("JavaScript method") << "js"
                                       << "var o = {\n  m() { none(); } };\n"
                                       << "o.m"
                                       << "none is not defined" << 2;
    QTest::newRow("Python method") << "py"
                                   << "class C:\n  def m(self): none()\no = C()\n"
                                   << "o.m"
                                   << "'none' is not defined" << 2;
    QTest::newRow("JavaScript handler")
        << "js"
        << "function f() {\n  ctx.moduleReloaded.connect(() => {\n    none(); });\n  ctx.moduleReloaded();\n}\n"
        << "f"
        << "none is not defined" << 3;
    QTest::newRow("Python handler")
        << "py"
        << "def h(): none()\ndef f():\n  ctx.moduleReloaded.connect(h)\n  ctx.moduleReloaded()\n"
        << "f"
        << "name 'none' is not defined" << 1;
}

void TestScripts::errorsLeadToTheirLine()
{
    QFETCH(QString, script);
    QFETCH(QString, command);
    QFETCH(QString, message);
    QFETCH(int, line);
    const int before = ORVADiagnosis::self()->messages().size();
    ORVAModule* const module = createModule(
        script,
        QStringLiteral(
            "scriptOnly = yes Interface { Parameters { Field a { type = int } } } Commands { source = \"SOURCE\" "
            "initCommand = %1 }")
            .arg(command));
    QVERIFY(module);
    const QString link = QStringLiteral("href=\"orva_open:%1$%2\"").arg(_scriptFile).arg(line);
    const QStringList messages = ORVADiagnosis::self()->messages().mid(before);
    const bool isFound = std::any_of(messages.begin(), messages.end(), [&](QString text) {
        const bool isLinked = text.contains(link);
        text.replace(QStringLiteral("&nbsp;"), QStringLiteral(" "))
            .replace(QStringLiteral("&#39;"), QStringLiteral("'"));
        return isLinked && text.contains(message);
    });
    QVERIFY2(isFound, qPrintable(messages.join(QLatin1Char('\n'))));
}

void TestScripts::inlineCodeIsPlacedInItsDefinition()
{
    QFETCH(QString, language);
    const int before = ORVADiagnosis::self()->messages().size();
    const QString comment = language == QLatin1String("js") ? QStringLiteral("//") : QStringLiteral("#");
    const ORVAModule* const module = _environment->createModule(
        QStringLiteral("scriptOnly = yes Commands {\n initCommand = \"%1: missing() %2 why\" }")
            .arg(language, comment));
    const QString messages = QStringList(ORVADiagnosis::self()->messages().mid(before)).join(QLatin1Char('\n'));
    QVERIFY2(messages.contains(module->odlTree()->getFile() + QStringLiteral("$3\"")), qPrintable(messages));
    QVERIFY2(messages.contains(QStringLiteral("defined")), qPrintable(messages));
}

void TestScripts::inlineCodeRunsInItsLanguage()
{
    // Each line is a command of its own. The file makes Python the module's first language.
    const QString listeners = QStringLiteral("\nFieldListener a { command = \"js: ctx.b.value += 1\" }"
                                             "\nFieldListener a { command = \"py: ctx.c.value += 1\" }")
                                  .repeated(50);
    ORVAModule* const module = _environment->createModule(
        QStringLiteral(
            "scriptOnly = yes Commands { source = \"%1\" %2 } "
            "Interface { Parameters { Field a { type = string } Field b { type = int } Field c { type = int } } }")
            .arg(_environment->write(QStringLiteral("first.py"), QStringLiteral("a = 1\n")), listeners));
    module->field(QStringLiteral("a"))->setStringValue(QStringLiteral("new"));
    QCOMPARE(module->field(QStringLiteral("b"))->stringValue(), QStringLiteral("50"));
    QCOMPARE(module->field(QStringLiteral("c"))->stringValue(), QStringLiteral("50"));
    QVERIFY(!NetworkEnvironment::takeMessages().contains(QStringLiteral("Error")));
}

void TestScripts::signalsAreConnectedAndDisconnected()
{
    ORVAModule* const module = createModule(
        QStringLiteral(
            "var heard = ''; function hear(args, path) { heard += args[1] + path; }\n"
            "function f() { ctx.batchCommand.connect(x => { throw 'bad'; }); ctx.batchCommand.connect(hear);\n"
            "  ctx.runBatchCommand(['a', 'b'], '/c'); ctx.batchCommand.disconnect(hear);\n"
            "  ctx.runBatchCommand(['d', 'e'], '/f'); return heard; }"),
        QStringLiteral("heard = []\ndef hear(args, path): heard.append(args[1] + path)\n"
                       "def f():\n  ctx.batchCommand.connect(lambda x: 1 / 0); ctx.batchCommand.connect(hear)\n"
                       "  ctx.runBatchCommand(['a', 'b'], '/c'); ctx.batchCommand.disconnect(hear)\n"
                       "  ctx.runBatchCommand(['d', 'e'], '/f'); return ''.join(heard)\n"),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    QCOMPARE(module->call(QStringLiteral("f")).toString(), QStringLiteral("b/c"));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("ScriptError")));
}

void TestScripts::modulesMayVanishAtAnyMoment_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("command");
    for (const char* language : {"js", "py"}) {
        for (const char* command :
             {"initCommand = vanish", "wakeupCommand = vanish", "parentWakeupCommand = vanish",
              "finalizeCommand = vanish", "initCommand = later", "initCommand = whenRemoved",
              "FieldListener instanceName { command = vanish init = yes }"}) {
            QTest::addRow("%s %s", language, command) << language << command;
        }
    }
}

void TestScripts::modulesMayVanishAtAnyMoment()
{
    QFETCH(QString, command);
    const int before = _environment->network().modules().size();
    const QPointer<ORVAModule> module = createModule(
        QStringLiteral("function vanish() { ctx.remove(); } function bye() { ctx.log('good bye'); }\n"
                       "function later() { ctx.callLater(0, 'vanish'); }\n"
                       "function whenRemoved() { ctx.moduleRemoving.connect(vanish); }"),
        QStringLiteral("def vanish(): ctx.remove()\ndef bye(): ctx.log('good bye')\n"
                       "def later(): ctx.callLater(0, 'vanish')\n"
                       "def whenRemoved(): ctx.moduleRemoving.connect(vanish)\n"),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" finalizeCommand = bye %1 }").arg(command));
    if (module && !command.endsWith(QLatin1String("later"))) {
        module->remove();
    }
    QTRY_VERIFY(!module);
    QCOMPARE(_environment->network().modules().size(), before);
    QCOMPARE(NetworkEnvironment::takeMessages().count(QStringLiteral("good bye")), 1);
}

void TestScripts::networksAreCopiedAndBearNothing()
{
    const QString statements = QStringLiteral(
        "n = ctx.network(); ctx.addModule('TestScale').factor.value = 6; n.addFromTree(n.storeToTree()); "
        "n.loadFromTree(null); n.addFromTree(null); n.insertWatchField(null); n.removeModule(null); "
        "n.removeModule(ctx); "
        "ctx.setInnerNetwork(null); ctx.setExternalTree(null); ctx.storeMacroModulePersistentFields(null); "
        "ctx.restoreMacroModulePersistentFields(null); ctx.setFieldValues(null); ctx.removeFieldListener(null); "
        "return ctx.field('TestScale1.factor').value");
    ORVAModule* const module = createModule(
        QStringLiteral("function f() { %1; }").arg(statements),
        QStringLiteral("null = None\ndef f(): %1").arg(statements),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    QVERIFY2(module->call(QStringLiteral("f")).toInt() == 6, qPrintable(NetworkEnvironment::takeMessages()));
    QCOMPARE(_environment->network().lookupModule(module->name()), module);
}

void TestScripts::removedModulesLastAsLongAsNeeded()
{
    const QString file = _environment->write(
        QStringLiteral("one.orva"), QStringLiteral("network {} module TestScale {} connections {}"));
    const QString statements = QStringLiteral("m = ctx.addMacroModuleFromString('MacroModule Gone {}'); m.remove(); "
                                              "name = m.addModule('TestScale').name; n = ctx.network(); %1return name")
                                   .arg(QStringLiteral("n.clear(); n.loadFromFile('%1'); ").arg(file).repeated(3));
    ORVAModule* const module = createModule(
        QStringLiteral("function f() { %1; }").arg(statements), QStringLiteral("def f(): %1").arg(statements),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    QCOMPARE(module->call(QStringLiteral("f")).toString(), QStringLiteral("TestScale"));
    QCOMPARE(module->network()->findChildren<ORVAModule*>().size(), 1);
}

void TestScripts::timersAreStoppedByTheirNumber()
{
    ORVAModule* const module = createModule(
        QStringLiteral("var ticks = 0; function tick() { ++ticks; } function never() { ticks = -1e6; }"),
        QStringLiteral(
            "ticks = 0\ndef tick():\n  global ticks\n  ticks += 1\ndef never():\n  global ticks\n  ticks = -1e6\n"),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    const auto ticks = [module] {
        return module->scriptContext()->variable(QString(), QStringLiteral("ticks")).toInt();
    };
    const int lasting = module->callWithInterval(0.001, QStringLiteral("tick"));
    for (int i = 0; i < 300; ++i) {
        module->removeTimer(module->callLater(0, QStringLiteral("never")));
    }
    QTRY_VERIFY(ticks() >= 3);
    module->removeTimer(lasting);
    const int last = ticks();
    QTest::qWait(20);
    QCOMPARE(ticks(), last);
}

void TestScripts::timersRestWhileTheirModuleIsGone()
{
    ORVAModule* const type = _environment->createModule(
        QStringLiteral("scriptOnly = yes Interface { Parameters { Field ticks { type = int } } } "
                       "Commands { source = \"%1\" }")
            .arg(_environment->write(
                QStringLiteral("tick.js"), QStringLiteral("function tick() { ctx.field('ticks').value += 1; }"))));
    ORVAModule* const macro = _environment->createModule(QStringLiteral("Interface {}"));
    ORVAModule* const inner = macro->addModule(type->type());
    QVERIFY(inner);
    ORVAField* const ticks = inner->field(QStringLiteral("ticks"));
    inner->callWithInterval(0, QStringLiteral("tick"));
    QTRY_VERIFY(ticks->stringValue() != QLatin1String("0"));
    _environment->network().removeModuleUndoable(macro);
    inner->callWithInterval(0, QStringLiteral("tick"));
    const QString before = ticks->stringValue();
    QTest::qWait(20);
    QCOMPARE(ticks->stringValue(), before);
    _environment->network().undo();
    QTRY_VERIFY(ticks->stringValue() != before);
}

void TestScripts::languagesAreChosenByName()
{
    const QString javaScript = _environment->write(
        QStringLiteral("both.js"),
        QStringLiteral("function who() { return 'js'; } function ask() { return ctx.call('py:who'); }\n"
                       "function make() { return () => 'made'; } function use() { return ctx.call('make')(); }"));
    const QString python = _environment->write(QStringLiteral("both.py"), QStringLiteral("def who(): return 'py'\n"));
    ORVAModule* const module = _environment->createModule(
        QStringLiteral("scriptOnly = yes Commands { source = \"%1\" source = \"%2\" }").arg(javaScript, python));
    QCOMPARE(module->call(QStringLiteral("js:who")).toString(), QStringLiteral("js"));
    QCOMPARE(module->call(QStringLiteral("ask")).toString(), QStringLiteral("py"));
    QCOMPARE(module->call(QStringLiteral("use")).toString(), QStringLiteral("made"));
    QVERIFY(!NetworkEnvironment::takeMessages().contains(QStringLiteral("Error")));
    QCOMPARE(module->call(QStringLiteral("who")).toString(), QStringLiteral("py"));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("defined in multiple script languages")));
    QVERIFY(!module->scriptContext()->evaluate(QStringLiteral("lua"), QStringLiteral("1"), QString(), 0).isValid());
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("unkown/unavailable: lua")));

    module->call(QStringLiteral("<a href=x>"));
    QVERIFY(!ORVADiagnosis::self()->messages().last().contains(QStringLiteral("<a href=x>")));
}

void TestScripts::pythonImportsFromArchives()
{
    const QString archive = _environment->path(QStringLiteral("pack.zip"));
    _environment->createModule(QStringLiteral("scriptOnly = yes"))
        ->scriptContext()
        ->evaluate(
            QStringLiteral("py"),
            QStringLiteral("import zipfile\nwith zipfile.ZipFile('%1', 'w') as z:\n"
                           "  z.writestr('packed/main.py', 'from tools.sums import seven')\n"
                           "  z.writestr('packed/tools/__init__.py', '')\n"
                           "  z.writestr('packed/tools/sums.py', 'def seven(): return 7')\n")
                .arg(archive),
            QStringLiteral("pack.py"), 0);
    QVERIFY(ORVAFile::addZipFile(archive));
    ORVAModule* const module = _environment->createModule(
        QStringLiteral("scriptOnly = yes Commands { importPath = \"%1\" source = \"%1/main.py\" }")
            .arg(_environment->path(QStringLiteral("packed"))));
    QVERIFY2(module->call(QStringLiteral("seven")).toInt() == 7, qPrintable(NetworkEnvironment::takeMessages()));
}

void TestScripts::scriptsMayEndTheirModule_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("statement");
    for (const char* language : {"js", "py"}) {
        for (const char* statement : {"ctx.remove()", "ctx.reload()", "ctx.deleteLater()", "Test.end(ctx)"}) {
            QTest::addRow("%s %s", language, statement) << language << statement;
        }
    }
}

void TestScripts::scriptsMayEndTheirModule()
{
    QFETCH(QString, statement);
    const QPointer<ORVAModule> module = createModule(
        QStringLiteral("function end() { %1; ctx.name; }").arg(statement),
        QStringLiteral("from stelmar import Test\ndef end():\n  %1\n  ctx.name\n").arg(statement), QStringLiteral(R"(
            scriptOnly = yes
            Interface { Parameters { Field a { type = trigger } } }
            Commands { source = "SOURCE" FieldListener a { command = end } }
            Window { Button { command = end } }
        )"));
    QVERIFY(module);
    module->field(QStringLiteral("a"))->touch();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QCoreApplication::processEvents();
    QCOMPARE(module.isNull(), statement != QLatin1String("ctx.reload()"));
    QCOMPARE(ORVAScriptContext::commandDepth(), 0);
}

void TestScripts::scriptsAreStopped_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("message");
    const char* const stopped = "nterrupt";
    QTest::newRow("JavaScript recursion") << "js"
                                          << "function f() { f(); }"
                                          << "Maximum call stack size exceeded";
    QTest::newRow("Python recursion") << "py"
                                      << "def f(): f()"
                                      << "maximum recursion depth exceeded";
    QTest::newRow("JavaScript recursion through objects") << "js"
                                                          << "function f() { ctx.call('f'); }"
                                                          << "Maximum call stack";
    QTest::newRow("Python recursion through objects") << "py"
                                                      << "def f(): ctx.call('f')"
                                                      << "recursion";
    QTest::newRow("endless JavaScript") << "js"
                                        << "function f() { while (true); }" << stopped;
    QTest::newRow("endless Python") << "py"
                                    << "def f():\n  while True: pass" << stopped;
    QTest::newRow("Python around endless Python")
        << "py"
        << "def g():\n  while True: pass\ndef f():\n  ctx.call('g')\n  ctx.name" << "ctx.call('g')";
    QTest::newRow("Python that cleans up")
        << "py"
        << "import time\ndef f():\n  try:\n    while True:\n      time.time()\n  finally:\n"
           "    end = time.time() + 0.3\n    while time.time() < end: pass\n    1 / 0"
        << "division by zero";
    QTest::newRow("Python that cleans up by JavaScript")
        << "py"
        << "import time\ndef f():\n  try:\n    while True:\n      time.time()\n  finally:\n"
           "    ctx.field('save').touch()\n    1 / (ctx.field('saved').value - 7)"
        << "division by zero";
    QTest::newRow("endless JavaScript with objects") << "js"
                                                     << "function f() { while (true) ctx.name; }" << stopped;
}

void TestScripts::scriptsAreStopped()
{
    QFETCH(QString, script);
    QFETCH(QString, message);
    ORVAModule* const module = createModule(script, QStringLiteral(R"(
        scriptOnly = yes
        Interface { Parameters { Field save { type = Trigger } Field saved { type = Int } } }
        Commands {
            source = "SOURCE"
            FieldListener save {
                command = "js:const end = Date.now() + 300; while (Date.now() < end); ctx.field('saved').value = 7"
            }
        }
    )"));
    QVERIFY(module);
    std::atomic<bool> isDone{false};
    // Recursions end by themselves.
    const bool isEndless = script.contains(QLatin1String("while"));
    std::thread user([&] {
        while (isEndless && !isDone) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            ScriptWatch::stop();
        }
    });
    module->call(QStringLiteral("f"));
    isDone = true;
    user.join();
    QString messages = NetworkEnvironment::takeMessages().replace(QStringLiteral("&nbsp;"), QStringLiteral(" "));
    QVERIFY2(messages.contains(message), qPrintable(messages.left(3000)));
    QVERIFY(module->hasFunction(QStringLiteral("f")));
}

void TestScripts::modulesImportTheirOwnFiles()
{
    QDir().mkpath(_environment->path(QStringLiteral("first")));
    QDir().mkpath(_environment->path(QStringLiteral("second")));
    // The first one is in Latin-1.
    QFile helper(_environment->path(QStringLiteral("first/helper.py")));
    QVERIFY(helper.open(QFile::WriteOnly));
    helper.write("import deeper\nname = 'gr\xfc\xdf' + deeper.name\n");
    helper.close();
    _environment->write(QStringLiteral("first/deeper.py"), QStringLiteral("import json\nname = json.dumps(1)\n"));
    _environment->write(QStringLiteral("second/helper.py"), QStringLiteral("name = 'zw\u00f6lf'\n"));
    const QString script = _environment->write(
        QStringLiteral("imports.py"), QStringLiteral("import helper\ndef name(): return helper.name\n"));
    const QString body = QStringLiteral("scriptOnly = yes Commands { importPath = \"%1\" source = \"%2\" }");
    ORVAModule* const first = _environment->createModule(body.arg(_environment->path(QStringLiteral("first")), script));
    ORVAModule* const second =
        _environment->createModule(body.arg(_environment->path(QStringLiteral("second")), script));
    QVERIFY(first && second);
    QCOMPARE(first->call(QStringLiteral("name")).toString(), QStringLiteral("gr\u00fc\u00df1"));
    QCOMPARE(second->call(QStringLiteral("name")).toString(), QStringLiteral("zw\u00f6lf"));
}

void TestScripts::objectsGoWithTheirLastReference()
{
    ORVAModule* const module = createModule(
        QStringLiteral("var kept; function keep(o) { kept = o; } function drop() { kept = null; gc(); }"),
        QStringLiteral(
            "kept = None\ndef keep(o):\n  global kept\n  kept = o\ndef drop():\n  global kept\n  kept = None\n"),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    QVERIFY(module);
    const QPointer<QObject> object = ORVAScriptContextFactory::markObjectDisposable(new QObject);
    module->call(QStringLiteral("keep"), object);
    QTest::qWait(20);
    QVERIFY(object);
    module->call(QStringLiteral("drop"));
    QTRY_VERIFY(!object);
}

void TestScripts::completionKnowsNames_data()
{
    using Context = ORVAAbstractScriptContext;
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("name");
    QTest::addColumn<int>("kind");
    QTest::addColumn<QStringList>("some");
    for (const char* language : {"js", "py"}) {
        const auto row = [language](const char* title, const char* name, int kind, const QStringList& some) {
            QTest::addRow("%s: %s", language, title) << language << name << kind << some;
        };
        row("classes", "", Context::ClassNames, {"Shape"});
        row("functions", "", Context::FunctionNames, {"area"});
        row("variables", "", Context::VariableNames, {"ctx", "size"});
        row("everything", "", Context::AllNames, {"Shape", "area", "size"});
        row("members of an object", "ctx", Context::AllNames, {"field", "name", "showWindow"});
        row("ways to call a slot", "ctx.callLater", Context::CallSignatures,
            {"callLater(double,QString)", "callLater(double,QString,QVariantList)"});
        row("unknown object", "none", Context::AllNames, {});
    }
    QTest::newRow("js: mathematics") << "js"
                                     << "Math" << int(Context::AllNames) << QStringList{"abs", "atan2", "tan"};
}

void TestScripts::completionKnowsNames()
{
    QFETCH(QString, language);
    QFETCH(QString, name);
    QFETCH(int, kind);
    QFETCH(QStringList, some);
    ORVAModule* const module = createModule(
        QStringLiteral("class Shape {}\nvar size = 3;\nfunction area(width, height) {}\n"),
        QStringLiteral("class Shape: pass\nsize = 3\ndef area(width, height): pass\n"),
        QStringLiteral("scriptOnly = yes Commands { source = \"SOURCE\" }"));
    QVERIFY(module);
    const QStringList names = module->scriptContext()->introspection(
        language, name, static_cast<ORVAAbstractScriptContext::ObjectType>(kind));
    for (const QString& expected : qAsConst(some)) {
        QVERIFY2(names.count(expected) == 1, qPrintable(expected + " not once in " + names.join(QLatin1Char('|'))));
    }
    QCOMPARE(names.isEmpty(), some.isEmpty());
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestScripts::valuesArrive_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("expression");
    QTest::addColumn<QString>("result");
    const std::pair<const char*, const char*> rows[] = {
        {"toy.take(5)", "int 5"},
        {"toy.take(2.5)", "double 2.5"},
        {"toy.take('5')", "text 5"},
        {"toy.take(true)", "bool 1"},
        {"toy.take(['a', 'b'])", "texts a,b"},
        {"toy.take([1, 'b'])", "list 2"},
        {"toy.take({'a': 1})", "map a"},
        {"toy.take(toy)", "Toy Toy"},
        {"toy.take(ctx)", "object ORVAMacroModule"},
        {"toy.take(ctx.parameter)", "field parameter"},
        {"toy.takePlaces([1, 2], [3, 4], [5, 6, 7, 8])", "1,2 3x4 5,6 7x8"},
        {"toy.takePlaces(toy.point(), toy.size(), toy.rect())", "1,2 3x4 5,6 7x8"},
        {"toy.point().x + toy.size().height + toy.rect().width", "12"},
        {"toy.takeColor('red')", "#ff0000"},
        {"toy.color()", "#0000ff"},
        {"toy.takeText(null)", "null"},
        {"toy.takeFields([ctx.parameter, ctx.instanceName])", "parameter,instanceName"},
        {"toy.fields(ctx)[0].getName()", "instanceName"},
        {"toy.takeNumbers(1, 2, 3000000000)", "1 2 3000000000"},
        {"toy.takeKind('Second')", "2"},
        {"toy.takeKind(toy.First)", "1"},
        {"toy.passPointer(toy.pointer())", "1"},
        {"toy.anything([1, [2, 'x']])[1][1]", "x"},
        {"toy.anything({'a': {'b': 4}})['a']['b']", "4"},
        {"toy.anything('\u00e4\u4e2d')", "\u00e4\u4e2d"},
        {"toy.child.objectName", "child"},
        {"toy.extra", "7"},
        {"toy.both", "property"},
        {"toy.child == toy.findChildNamed('child')", "true"},
    };
    for (const char* language : {"js", "py"}) {
        for (const auto& [expression, result] : rows) {
            QTest::addRow("%s: %s", language, expression) << language << expression << result;
        }
    }
}

void TestScripts::valuesArrive()
{
    QFETCH(QString, expression);
    QFETCH(QString, result);
    ORVAModule* const module = createModule(
        QStringLiteral("function f(toy) { return %1; }").arg(expression),
        QStringLiteral("null = None; true = True\ndef f(toy): return %1").arg(expression),
        QStringLiteral("scriptOnly = yes Interface { Parameters { Field parameter { type = int } } }\n"
                       "Commands { source = \"SOURCE\" }"));
    QVERIFY(module);
    Toy toy;
    const QVariant value = module->call(QStringLiteral("f"), &toy);
    QVERIFY2(
        value.toString() == result,
        qPrintable(value.toString() + QLatin1Char('\n') + NetworkEnvironment::takeMessages()));
}

void TestScripts::slotsTakeWhatScriptsHave()
{
    ORVAWindowControl* const window =
        _environment->show(QStringLiteral("Vertical { Field instanceName {} Button {} CheckBox instanceName {} Slider "
                                          "instanceName {} TabView { Category {} } }"));
    QVERIFY(window);
    QSet<const ScriptClass*> classes;
    for (const QMetaObject* meta : ORVAScriptContextFactory::scriptableMetaObjects()) {
        classes.insert(&ScriptClass::of(meta));
    }
    for (const QObject* control : window->findChildren<ORVAWidgetControl*>()) {
        classes.insert(&ScriptClass::of(control));
    }
    classes.insert(&ScriptClass::of(window));
    QStringList unknown;
    for (const ScriptClass* members : qAsConst(classes)) {
        for (const QByteArray& name : members->names()) {
            const ScriptClass::Member member = members->find(name);
            if (member.kind != ScriptClass::Kind::Method && member.kind != ScriptClass::Kind::Signal) {
                continue;
            }
            for (const ScriptMethod& method : members->methods(member)) {
                bool isKnown = method.result.isKnown();
                for (const ScriptType& type : method.parameters) {
                    isKnown &= type.isKnown();
                }
                if (!isKnown) {
                    unknown += QLatin1String(members->name()) + "." + method.signature;
                }
            }
        }
    }
    // Scripts have getDependency() for it.
    QCOMPARE(unknown.join(QLatin1Char('\n')), QStringLiteral("ORVANetwork.collectDependencies(ORVAModuleDependency&)"));
}

QTEST_MAIN(TestScripts)
#include "TestScripts.moc"
