/*
 * Tests ORVAFieldExpressionEvaluator on the fields of one macro module that is built from text. In
 * both tables the name of a row is the expression itself; the tests fetch it with currentDataTag()
 * and make it the value of a definition node. One table holds truth values, the other the messages
 * for faulty expressions and whether these still give a result. The last test changes fields and
 * records the signals of the evaluator.
 */
#include "NetworkEnvironment.h"
#include "ORVABoolField.h"
#include "ORVAFieldExpressionEvaluator.h"

#include <QSignalSpy>

/// The conditions under which panel controls are enabled and visible.
class TestFieldExpressions : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase() { _network.reset(); }
    void results_data();
    void results();
    void errors_data();
    void errors();
    void followsItsFields();

private:
    // Declared before the network so that it is destroyed after it. cleanupTestCase() drops the
    // network earlier still, and _module, which belongs to it, dangles from then on.
    std::unique_ptr<NetworkEnvironment> _environment;
    std::unique_ptr<ORVANetwork> _network;
    ORVAModule* _module = nullptr;
};

void TestFieldExpressions::initTestCase()
{
    _environment = std::make_unique<NetworkEnvironment>();
    _network = std::make_unique<ORVANetwork>();
    _module = _network->createMacroModuleFromString(QStringLiteral(R"(scriptOnly = yes
Interface { Parameters {
  Field on { type = bool value = yes }
  Field off { type = bool }
  Field level { type = int value = 3 }
  Field scale { type = double value = 0.5 }
  Field text { type = string value = "Left Lung" }
  Field empty { type = string }
  Field word { type = string value = true }
} })"));
    QVERIFY(_module);
    NetworkEnvironment::takeMessages();
}

void TestFieldExpressions::results_data()
{
    QTest::addColumn<bool>("result");
    const auto add = [](const char* expression, bool result) { QTest::newRow(expression) << result; };
    add("on", true);
    add("!on", false);
    add("!!off", false);
    add("on && off", false);
    add("on || off && off", false); // from the left, with equal precedence
    // The brackets change the outcome: true || (false) is true, while the row above is (true ||
    // false) && false.
    add("on || (off && off)", true);
    add("!(on && off)", true);
    add("level == 3", true);
    // Numbers are compared by value: as texts, "3" and "3.0" would differ.
    add("level != 3.0", false);
    add("level == -3", false);
    add("scale == .5", true);
    add("0 || 1", true);
    add("text == 'Left Lung'", true);
    add("text == \"left lung\"", false);
    add("!(text == 'x') && text != 'x'", true);
    add("text == /lung/", false);
    // A pattern may match anywhere in "Left Lung", and the i makes it ignore case. The next row is
    // anchored at the start, where "Left" stands.
    add("text == /lung/i", true);
    add("text == /^Lung/", false);
    add("empty == ''", true);
    // An empty text counts as false. Any wording is not read as a truth value here: the text 'no'
    // below is true because it is not empty.
    add("empty", false);
    add("on == 'anything'", true); // truth values, as a bool stands on the left
    add("off == 'FALSE'", true);
    add("word == on", true); // texts
    add("text == on", false);
    add("'no'", true);
    // A field that does not exist counts as false and leaves the rest of the expression working.
    add("unknown || on", true);
    add("unknown", false);
}

void TestFieldExpressions::results()
{
    QFETCH(bool, result);
    const ORVATreePtr tree = new ORVATree(QStringLiteral("dependsOn"), QLatin1String(QTest::currentDataTag()));
    ORVAFieldExpressionEvaluator evaluator(nullptr, tree, _module);
    QCOMPARE(evaluator.evaluate().toBool(), result);
}

void TestFieldExpressions::errors_data()
{
    QTest::addColumn<QString>("message");
    QTest::addColumn<bool>("evaluates");
    const auto add = [](const char* expression, const char* message, bool evaluates) {
        QTest::newRow(expression) << QString::fromLatin1(message) << evaluates;
    };
    add("on &&", "missing statement after &&", false);
    add("level ==", "missing statement after ==", false);
    add("(on", "missing close brace", false);
    add("()", "missing expression after (", false);
    // With true in the last column, the part before the unexpected token still gives a result; an
    // operator without its right side gives none.
    add("on off", "unexpected token Field(off)", true);
    add("on == on == on", "unexpected token ==", true);
    add("nothing", "field not found nothing", true);
    add("", "unexpected token EndOfFile", false);
    add("text == /(/", "invalid regular expression /(/", true);
}

void TestFieldExpressions::errors()
{
    QFETCH(QString, message);
    QFETCH(bool, evaluates);
    const ORVATreePtr tree = new ORVATree(QStringLiteral("dependsOn"), QLatin1String(QTest::currentDataTag()));
    // Drops older messages, so that the next call returns just those of the constructor. Even an
    // unknown field must be reported there, before anything is evaluated.
    NetworkEnvironment::takeMessages();
    ORVAFieldExpressionEvaluator evaluator(nullptr, tree, _module);
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
    QSignalSpy results(&evaluator, qOverload<bool>(&ORVAFieldExpressionEvaluator::resultChanged));
    QCOMPARE(evaluator.evaluate().isValid(), evaluates);
    // The spy starts after construction, so it counts the one signal that evaluate() sends for a
    // valid result.
    QCOMPARE(results.size(), evaluates ? 1 : 0);
}

// Changes the fields that the tables rely on and does not restore them, so it has to stay the last
// test.
void TestFieldExpressions::followsItsFields()
{
    // The field appears twice, yet each change of it must send one signal. The values are true
    // with off set, false after it is cleared, and true again once level is 4.
    const ORVATreePtr tree = new ORVATree(QStringLiteral("visibleOn"), QStringLiteral("off || off || level == 4"));
    auto evaluator = std::make_unique<ORVAFieldExpressionEvaluator>(nullptr, tree, _module);
    QSignalSpy results(evaluator.get(), qOverload<bool>(&ORVAFieldExpressionEvaluator::resultChanged));
    auto* off = qobject_cast<ORVABoolField*>(_module->field(QStringLiteral("off")));
    off->setValue(true);
    off->setValue(false);
    _module->field(QStringLiteral("level"))->setStringValue(QStringLiteral("4"));
    QCOMPARE(results, QList<QVariantList>({{true}, {false}, {true}}));
    evaluator.reset();
    // A change after the evaluator is gone must not reach it; a connection left behind would show
    // here as a crash.
    off->setValue(true);
}

QTEST_MAIN(TestFieldExpressions)
#include "TestFieldExpressions.moc"
