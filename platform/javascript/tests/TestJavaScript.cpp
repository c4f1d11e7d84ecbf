#include "JavaScriptInterpreter.h"

#include <QCoreApplication>
#include <QTest>

class TestJavaScript : public QObject
{
    Q_OBJECT

private slots:
    void scriptsShareTheirScope();
};

void TestJavaScript::scriptsShareTheirScope()
{
    JavaScriptInterpreter js;
    QStringList errors;
    connect(&js, &JavaScriptInterpreter::error, this, [&](const QString& text, const QString& file, int line) {
        errors += QStringLiteral("%1 %2:%3").arg(text, file).arg(line);
    });
    js.evaluate(QStringLiteral("let a = 1, {b, c: [d]} = {b: 2, c: [3]}\nconst sum = () => a + b + d;\n"
                               "class K { constructor() { this.x = a; } }\nfunction up() { a++; }"),
                QStringLiteral("one.js"));
    QCOMPARE(js.call(QStringLiteral("sum"), {}), QVariant(6));
    QCOMPARE(js.evaluate(QStringLiteral("up(); a = a * 10; up(); new K().x + sum()"), QStringLiteral("@@x")), QVariant(21 + 26));
    QCOMPARE(errors, QStringList());
}

QTEST_GUILESS_MAIN(TestJavaScript)
#include "TestJavaScript.moc"
