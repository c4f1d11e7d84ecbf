#include "PythonInterpreter.h"
#include "PythonModule.h"

#include <csignal>
#include <QTest>

class TestPython : public QObject
{
    Q_OBJECT

private slots:
    void scriptsReachObjects();
};

void TestPython::scriptsReachObjects()
{
    std::signal(SIGINT, SIG_DFL);
    PythonInterpreter::init(QString());
    QVERIFY2(std::signal(SIGINT, SIG_DFL) == SIG_DFL, "Ctrl+C must still end the program");
    QString output;
    connect(
        PythonInterpreter::self(), &PythonInterpreter::standardOutput, this, [&](const QString& t) { output += t; });
    connect(PythonInterpreter::self(), &PythonInterpreter::standardError, this, [&](const QString& t) { output += t; });
    PythonModule module(QStringLiteral("ORVA_0"));
    module.setVariable(QStringLiteral("ctx"), QVariant::fromValue<QObject*>(this));
    module.run(
        QStringLiteral("ctx.objectName = 'x' * 3\nprint(ctx, ctx is ctx)\ndef f(a): return a + 1\n1/0"),
        QStringLiteral("a.py$10"), PythonModule::Code::File);
    QCOMPARE(objectName(), QStringLiteral("xxx"));
    QCOMPARE(module.call(QStringLiteral("f"), {3}), QVariant(4));
    QCOMPARE(
        output,
        QStringLiteral(
            "TestPython(xxx) True\nTraceback (most recent call last):\n  File \"a.py$10\", line 4, in <module>\n"
            "ZeroDivisionError: division by zero\n"));
}

QTEST_GUILESS_MAIN(TestPython)
#include "TestPython.moc"
