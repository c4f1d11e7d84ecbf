#include "ORVAField.h"
#include "ORVAModule.h"
#include "ORVAScriptContextFactory.h"
#include "PanelEnvironment.h"

#include <QPushButton>

/// What authors script in modules and panels works in the same way in both languages.
class TestScripts : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void panelsRunCommands_data() { languages(); }
    void panelsRunCommands();

private:
    static void languages()
    {
        QTest::addColumn<QString>("language");
        QTest::newRow("JavaScript") << QStringLiteral("js");
        QTest::newRow("Python") << QStringLiteral("py");
    }

    /// A module with a script file that holds the text of the language under test.
    ORVAModule* createModule(const QString& javaScript, const QString& python, const QString& body);

    std::unique_ptr<PanelEnvironment> _environment;
};

void TestScripts::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
    const QString library = QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib");
    orvaPrefs->setVariable(QStringLiteral("UserLibraryPath"), library);
    ORVAScriptContextFactory* const factory = ORVAScriptContextFactory::self();
    factory->addScriptLanguage(
        QStringLiteral("js"), new ORVAScriptContextCreatorProxy(QStringLiteral("js"), QStringLiteral("ORVAQSA")));
    factory->addScriptLanguage(
        QStringLiteral("py"), new ORVAScriptContextCreatorProxy(QStringLiteral("py"), QStringLiteral("ORVAPython")));
}

ORVAModule* TestScripts::createModule(const QString& javaScript, const QString& python, const QString& body)
{
    QFETCH(QString, language);
    static int number = 0;
    const QString file = QStringLiteral("script%1.%2").arg(++number).arg(language);
    const QString path = _environment->write(file, language == QLatin1String("js") ? javaScript : python);
    NetworkEnvironment::takeMessages();
    return _environment->createModule(QString(body).replace(QStringLiteral("SOURCE"), path));
}

void TestScripts::panelsRunCommands()
{
    ORVAModule* const module = createModule(
        QStringLiteral("function init() { ctx.field('count').value = 5; }\n"
                       "function up() { ctx.field('count').value += 1; }\n"),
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

QTEST_MAIN(TestScripts)
#include "TestScripts.moc"
