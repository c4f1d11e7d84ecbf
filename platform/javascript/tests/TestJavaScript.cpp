#include "JavaScriptInterpreter.h"

#include <QTest>

class TestJavaScript : public QObject
{
    Q_OBJECT

private slots:
    void scriptsShareTheirNames_data();
    void scriptsShareTheirNames();
    void scriptsMayDeleteTheirInterpreter();
    void objectsMayFollowOthersAtTheirAddress();
    void aValueThatContainsItselfIsRefusedAtOnce();
};

void TestJavaScript::scriptsShareTheirNames_data()
{
    QTest::addColumn<QString>("first");
    QTest::addColumn<QString>("second");
    QTest::addColumn<QVariant>("result");
    QTest::newRow("variables") << "let a = 1, b = [2, 3]\nconst c = 4"
                               << "a + b[1] + c" << QVariant(8);
    QTest::newRow("changed from both sides") << "let a = 1; function up() { a++; }"
                                             << "up(); a *= 10; up(); a" << QVariant(21);
    QTest::newRow("functions") << "const f = x => x * 2;\nfunction* g() {}"
                               << "f(4) + typeof g" << QVariant("8function");
    QTest::newRow("classes") << "class A { get x() { return 1; } }\nclass B extends A {}"
                             << "new B().x" << QVariant(1);
    QTest::newRow("patterns") << "const {a, b: c, d = [7, 8]} = {a: 1, b: 2}, [e, [f]] = [3, [4]]"
                              << "[a, c, d[1], e, f].join()" << QVariant("1,2,8,3,4");
    QTest::newRow("no semicolons") << "let a = 5\n  + 1\nlet b = a\nlet c"
                                   << "[a, b, c].join()" << QVariant("6,6,");
    QTest::newRow("nothing of blocks") << "{ let a = 1; } function f() { const a = 2; }"
                                       << "typeof a" << QVariant("undefined");
    QTest::newRow("nothing of texts")
        << "var x = 'let a = 1;', y = `let a ${'}'} = 1`, z = /let a[/]'/; // let a\n/* let a */"
        << "typeof a" << QVariant("undefined");
    QTest::newRow("value before a declaration") << ""
                                                << "const a = 4; a + 1; let b = 2" << QVariant(5);
    QTest::newRow("caught values") << "var r; try { throw 'a' + 1; } catch (e) { r = e; }"
                                   << "r" << QVariant("a1");
    QTest::newRow("members named throw") << "var o = {throw(x) { return x; }, p: {throw: ' throw up'}}"
                                         << "o.throw (1) + o.p.throw" << QVariant("1 throw up");
    QTest::newRow("behind texts") << "var x = '{', y = `${`{`}{`, z = /[/]{/; const a = 1 / 2 / 1;"
                                  << "a" << QVariant(0.5);
    QTest::newRow("class expressions") << "class Base {}; var A = class extends Base {}, B = class C {}; let a = 3"
                                       << "a + typeof C" << QVariant("3undefined");
    QTest::newRow("a last value that contains itself") << "var o = {}; o.a = o.b = o"
                                                       << "o.a === o" << QVariant(true);
    QTest::newRow("divisions") << "var n = 5; Math.floor(n-- / 2);\nconst a = n++ / 2"
                               << "a" << QVariant(2);
    QTest::newRow("regular expressions") << "if (true) /[{]/.test('');\n{} /'/.test(''); const a = 1"
                                         << "a" << QVariant(1);
    QTest::newRow("keywords as names")
        << "var o = {class: 1, const: 2}; o.class\nvar b = o.const\nvar Reflect = 0; let a = b"
        << "a" << QVariant(2);
}

void TestJavaScript::scriptsShareTheirNames()
{
    QFETCH(QString, first);
    QFETCH(QString, second);
    QFETCH(QVariant, result);
    JavaScriptInterpreter js;
    QStringList errors;
    connect(&js, &JavaScriptInterpreter::error, this, [&errors](const QString& text) { errors += text; });
    js.run(first, QStringLiteral("first.js"));
    QCOMPARE(js.evaluate(second, QStringLiteral("second.js")), result);
    QCOMPARE(errors, QStringList());
}

void TestJavaScript::scriptsMayDeleteTheirInterpreter()
{
    auto* const js = new JavaScriptInterpreter;
    js->setVariable(QStringLiteral("interpreter"), QVariant::fromValue<QObject*>(js));
    setObjectName(QString());
    js->setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    connect(this, &QObject::objectNameChanged, js, [js] { delete js; });
    js->evaluate(
        QStringLiteral("function f() { test.objectName = 'a'; test.objectName += 'b'; }"), QStringLiteral("a.js"));
    js->call(QStringLiteral("f"), {});
    QCOMPARE(objectName(), QStringLiteral("ab"));
}

void TestJavaScript::objectsMayFollowOthersAtTheirAddress()
{
    // The handles wait for the collector until the interpreter ends.
    for (int round = 0; round < 20; ++round) {
        JavaScriptInterpreter js;
        js.run(QStringLiteral("var kept = []; function keep(o) { kept.push(o); return o.objectName; }"), QString());
        alignas(QObject) char place[sizeof(QObject)];
        for (int i = 0; i < 50; ++i) {
            auto* const object = new (place) QObject;
            object->setObjectName(QString::number(i));
            QCOMPARE(js.call(QStringLiteral("keep"), {QVariant::fromValue(object)}).toInt(), i);
            object->~QObject();
        }
    }
}

void TestJavaScript::aValueThatContainsItselfIsRefusedAtOnce()
{
    JavaScriptInterpreter js;
    js.setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    const QString code = QStringLiteral(
        "var o = {}, said; o.a = o.b = o; try { test.objectName = o; } catch (e) { said = e.message; } said");
    QVERIFY(!js.evaluate(code, QStringLiteral("a.js")).toString().isEmpty());
}

QTEST_GUILESS_MAIN(TestJavaScript)
#include "TestJavaScript.moc"
