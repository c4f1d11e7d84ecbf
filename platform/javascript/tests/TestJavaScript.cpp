#include "JavaScriptInterpreter.h"

#include "ScriptWatch.h"

#include <atomic>
#include <chrono>
#include <QEventLoop>
#include <QTest>
#include <QTimer>
#include <thread>

class TestJavaScript : public QObject
{
    Q_OBJECT

private slots:
    void scriptsShareTheirNames_data();
    void scriptsShareTheirNames();
    void aFileThatFailsKeepsItsNames();
    void errorsOfPromisesAreTold();
    void promisesOutliveTheCollector();
    void interpretersHaveNamesOfTheirOwn();
    void interpretersMayChangeTheLanguage_data();
    void interpretersMayChangeTheLanguage();
    void theLastMatchIsTheInterpretersOwn();
    void functionsServeOtherInterpreters();
    void aDialogOutlivesTheStopOfItsScript();
    void scriptsMayDeleteTheirInterpreter();
    void objectsTellWhatTheyHave();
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
    QTest::newRow("texts that seem to be code") << "function f() { return /'/.test('') ? 'throw a' : `${1 ? `throw b` "
                                                   ": ''}`; } function g() { return /[throw]/; }"
                                                << "f() + g().test('s')" << QVariant("throw bfalse");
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
    QTest::newRow("strict code") << "'use strict'; let a = 1; const b = 2; class C {}"
                                 << "a += b; a + typeof C" << QVariant("3function");
    QTest::newRow("names of the language")
        << "const print = 5, Math = 6; let JSON"
        << "print + Math + typeof JSON + typeof Array" << QVariant("11undefinedfunction");
    QTest::newRow("words of comments") << "let \u00fcber = 1 // n\u00b2 and await a\u20dd \u1c8a \u203f"
                                       << "\u00fcber" << QVariant(1);
    QTest::newRow("JSON revived") << "var o = JSON.parse('{\"a\": 1, \"b\": [2, {\"c\": 3}]}', "
                                     "(key, value) => key === 'c' ? undefined : value > 0 ? value * 2 : value)"
                                  << "JSON.stringify(o)" << QVariant("{\"a\":2,\"b\":[4,{}]}");
    QTest::newRow("JSON chosen") << "var o = {b: 1, a: [{a: 2, c: 3}]}"
                                 << "JSON.stringify(o, ['a', 'b'])" << QVariant("{\"a\":[{\"a\":2}],\"b\":1}");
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

void TestJavaScript::aFileThatFailsKeepsItsNames()
{
    JavaScriptInterpreter js;
    js.run(QStringLiteral("let a = 1; const b = 2; class C {}\nnone(); let d = 4"), QStringLiteral("a.js"));
    QCOMPARE(js.evaluate(QStringLiteral("a++; a + b + typeof C"), QString()), QVariant("4function"));
    QCOMPARE(js.evaluate(QStringLiteral("typeof d"), QString()), QVariant("undefined"));
}

void TestJavaScript::errorsOfPromisesAreTold()
{
    JavaScriptInterpreter js;
    QStringList errors;
    connect(&js, &JavaScriptInterpreter::error, this, [&errors](const QString& text, const QString&, int line) {
        errors += QString::number(line) + text;
    });
    js.run(
        QStringLiteral("const done = Promise.resolve(1);\ndone.then(() => a());\ndone.then(() => {\n throw 'b'; });\n"
                       "done.then(() => c()).then(() => 1).catch(() => 2);\nnew Promise(() => d());\n"
                       "done.then(x => new Promise(r => r(x + 1))).then(x => { done.result = x; });\n"
                       "try { throw 'e'; } catch (e) {}\nPromise.reject('f');"),
        QStringLiteral("a.js"));
    QTRY_COMPARE(js.evaluate(QStringLiteral("done.result"), QString()), QVariant(2));
    errors.sort();
    QCOMPARE(
        errors,
        QStringList(
            {"2ReferenceError: a is not defined", "4thrown: b", "6ReferenceError: d is not defined", "9thrown: f"}));
}

void TestJavaScript::promisesOutliveTheCollector()
{
    JavaScriptInterpreter js;
    QStringList errors;
    connect(&js, &JavaScriptInterpreter::error, this, [&errors](const QString& text) { errors += text; });
    js.run(
        QStringLiteral("let sum = 0; const known = typeof WeakSet === 'undefined' ? new Set() : new WeakSet();\n"
                       "for (let i = 0; i < 20000; i++) {\n    known.add({a: [i]});\n"
                       "    Promise.resolve([i]).then(x => { sum++; throw x; }).catch(x => [x, [x]]);\n}\n"
                       "Object.freeze(Promise.reject('told')).catch(() => 0);"),
        QString());
    QTRY_COMPARE(js.evaluate(QStringLiteral("sum"), QString()), QVariant(20000));
    QCoreApplication::processEvents();
    QCOMPARE(errors, QStringList());
}

void TestJavaScript::interpretersHaveNamesOfTheirOwn()
{
    JavaScriptInterpreter first;
    JavaScriptInterpreter second;
    // The first one's function runs the second one's in its middle.
    const QString code = QStringLiteral(
        "var a = me; let b = me; c = me; this.d = me; print = 0; function e() { return me; }\n"
        "function all() { test.objectName += 'x'; f = me; (function () { this.g = me; })();"
        "return [a, b, c, d, e(), f, g, eval('me'), (0, eval)('me'), new Function('return me')()].join(''); }");
    int number = 1;
    for (JavaScriptInterpreter* js : {&first, &second}) {
        js->setVariable(QStringLiteral("me"), number++);
        js->setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
        js->run(code, QStringLiteral("a.js"));
    }
    QVariant inner;
    QVariant newest;
    setObjectName(QString());
    connect(this, &QObject::objectNameChanged, &first, [&](const QString& name) {
        if (name == QLatin1String("x")) {
            inner = second.call(QStringLiteral("all"), {});
            newest = JavaScriptInterpreter().evaluate(QStringLiteral("let h = typeof me + typeof print; h"), QString());
        }
    });
    QCOMPARE(first.call(QStringLiteral("all"), {}).toString(), QString(10, '1'));
    QCOMPARE(inner.toString(), QString(10, '2'));
    QCOMPARE(newest, QVariant("undefinedfunction"));
    first.evaluate(QStringLiteral("Promise.resolve().then(() => { kept = me; }); onlyHere = 1; Math = 0"), QString());
    second.run(QStringLiteral("var unrelated"), QString());
    QCoreApplication::processEvents();
    QCOMPARE(first.variable(QStringLiteral("kept")), QVariant(1));
    QCOMPARE(second.evaluate(QStringLiteral("typeof onlyHere + typeof Math"), QString()), QVariant("undefinedobject"));
}

void TestJavaScript::interpretersMayChangeTheLanguage_data()
{
    QTest::addColumn<QString>("change");
    QTest::addColumn<QString>("use");
    QTest::newRow("a method") << "String.prototype.twice = function () { return this + this + me; }"
                              << "typeof ''.twice";
    QTest::newRow("a function") << "if (!Math.half) Math.half = x => x / 2"
                                << "typeof Math.half";
    QTest::newRow("a definition") << "Object.defineProperty(Array.prototype, 'last', {get() { return this[0]; }})"
                                  << "typeof [1].last";
    QTest::newRow("through a function") << "function add(o, m) { for (var n in m) o[n] = m[n]; }"
                                           "add(Array.prototype, {last() { return this[0]; }})"
                                        << "typeof [1].last";
}

void TestJavaScript::interpretersMayChangeTheLanguage()
{
    QFETCH(QString, change);
    QFETCH(QString, use);
    JavaScriptInterpreter first;
    JavaScriptInterpreter second;
    first.setVariable(QStringLiteral("me"), 1);
    first.run(change, QStringLiteral("a.js"));
    QVERIFY(first.evaluate(use, QString()) != QVariant("undefined"));
    QCOMPARE(first.evaluate(QStringLiteral("me"), QString()), QVariant(1));
    QCOMPARE(second.evaluate(use, QString()), QVariant("undefined"));
}

void TestJavaScript::theLastMatchIsTheInterpretersOwn()
{
    JavaScriptInterpreter first;
    JavaScriptInterpreter second;
    first.run(QStringLiteral("/(a)/.test('a'); function last() { return RegExp.$1; }"), QString());
    second.run(QStringLiteral("/(b)/.test('b')"), QString());
    QCOMPARE(first.call(QStringLiteral("last"), {}), QVariant("a"));
}

void TestJavaScript::functionsServeOtherInterpreters()
{
    JavaScriptInterpreter taker;
    auto giver = std::make_unique<JavaScriptInterpreter>();
    giver->run(QStringLiteral("let sum = 0; function give() { return {add: x => sum += x}; }"), QString());
    taker.setVariable(QStringLiteral("given"), giver->call(QStringLiteral("give"), {}));
    QCOMPARE(taker.evaluate(QStringLiteral("given.add(2); given.add(3)"), QString()), QVariant(5));
    QCOMPARE(giver->evaluate(QStringLiteral("sum"), QString()), QVariant(5));
    giver.reset();
    const QString late = QStringLiteral("try { given.add(1); } catch (e) { e.message }");
    QCOMPARE(taker.evaluate(late, QString()), QVariant("this function was deleted"));
}

void TestJavaScript::aDialogOutlivesTheStopOfItsScript()
{
    JavaScriptInterpreter opener;
    JavaScriptInterpreter dialog;
    setObjectName(QString());
    opener.setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    opener.run(QStringLiteral("function open() { test.objectName = 'open'; return 'closed'; }"), QString());
    dialog.run(QStringLiteral("function work() { while (true); } function answer() { return 42; }"), QString());
    QVariant answer;
    QEventLoop loop;
    const auto work = [&] {
        std::atomic<bool> isDone{false};
        std::thread user([&isDone] {
            while (!isDone) {
                std::this_thread::sleep_for(std::chrono::milliseconds(20));
                ScriptWatch::stop();
            }
        });
        dialog.call(QStringLiteral("work"), {});
        isDone = true;
        user.join();
    };
    connect(this, &QObject::objectNameChanged, &opener, [&] {
        QTimer::singleShot(0, &loop, work);
        QTimer::singleShot(200, &loop, [&] {
            answer = dialog.call(QStringLiteral("answer"), {});
            loop.quit();
        });
        loop.exec();
    });
    opener.call(QStringLiteral("open"), {});
    QCOMPARE(answer, QVariant(42));
    disconnect(this, nullptr, &opener, nullptr);
    QCOMPARE(opener.call(QStringLiteral("open"), {}), QVariant("closed"));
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

    // So may what a promise calls back, which comes without any script around it.
    auto* const late = new JavaScriptInterpreter;
    late->setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    connect(this, &QObject::objectNameChanged, late, [late] { delete late; });
    late->run(
        QStringLiteral("Promise.resolve().then(() => { test.objectName = 'c'; test.objectName += 'd'; })"), QString());
    QCoreApplication::processEvents();
    QCOMPARE(objectName(), QStringLiteral("cd"));
}

void TestJavaScript::objectsTellWhatTheyHave()
{
    JavaScriptInterpreter js;
    js.setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    setObjectName(QStringLiteral("a"));
    const QString code = QStringLiteral("var names = []; for (const name in test) names.push(name);"
                                        "names.indexOf('objectName') >= 0 && Object.assign({}, test).objectName");
    QCOMPARE(js.evaluate(code, QString()), QVariant("a"));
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

    // Nobody may want a function's value, and whoever comes next has nothing to do with it.
    JavaScriptInterpreter other;
    QStringList errors;
    for (JavaScriptInterpreter* interpreter : {&js, &other}) {
        connect(interpreter, &JavaScriptInterpreter::error, this, [&errors](const QString& text) { errors += text; });
    }
    js.run(QStringLiteral("function get() { return o; }"), QString());
    js.call(QStringLiteral("get"), {});
    QCOMPARE(js.evaluate(QStringLiteral("test.objectName = 'a'; 1"), QString()), QVariant(1));
    QCOMPARE(other.evaluate(QStringLiteral("2"), QString()), QVariant(2));
    QCOMPARE(errors, QStringList());
    js.evaluate(QStringLiteral("o"), QString());
    QCOMPARE(errors, QStringList("RangeError: the value contains itself"));
}

QTEST_GUILESS_MAIN(TestJavaScript)
#include "TestJavaScript.moc"
