#include "PythonInterpreter.h"
#include "PythonModule.h"
#include "ScriptWatch.h"

#include <csignal>
#include <QEventLoop>
#include <QTemporaryFile>
#include <QTest>
#include <QTimer>
#include <thread>

class TestPython : public QObject
{
    Q_OBJECT

private slots:
    void scriptsReachObjects();
    void threadsRunWhileTheEventLoopWaits();
    void threadsHavePythonWhileObjectsGo();
    void scriptsLeaveTheProgramRunning();
    void whoStopsAScriptThatMakesModulesStopsIt();

public:
    Q_INVOKABLE void makeModule()
    {
        PythonModule module(QStringLiteral("ORVA_5"));
        module.run(QStringLiteral("print('made')"), QStringLiteral("made.py"), PythonModule::Code::File);
    }
    Q_INVOKABLE void waitForText()
    {
        _text.clear();
        QEventLoop loop;
        connect(PythonInterpreter::self(), &PythonInterpreter::standardOutput, &loop, &QEventLoop::quit);
        QTimer::singleShot(5000, &loop, &QEventLoop::quit);
        loop.exec();
    }

private:
    QString _text;
};

void TestPython::scriptsReachObjects()
{
    std::signal(SIGINT, SIG_DFL);
    PythonInterpreter::init(QString());
    QVERIFY2(std::signal(SIGINT, SIG_DFL) == SIG_DFL, "Ctrl+C must still end the program");
    for (const auto signal : {&PythonInterpreter::standardOutput, &PythonInterpreter::standardError}) {
        connect(PythonInterpreter::self(), signal, this, [this](const QString& text) { _text += text; });
    }
    PythonModule module(QStringLiteral("ORVA_0"));
    module.setVariable(QStringLiteral("ctx"), QVariant::fromValue<QObject*>(this));
    module.run(
        QStringLiteral("ctx.objectName = 'x' * 3\nprint(ctx, ctx is ctx)\ndef f(a): return a + 1\n1/0"),
        QStringLiteral("a.py$10"), PythonModule::Code::File);
    QCOMPARE(objectName(), QStringLiteral("xxx"));
    QCOMPARE(module.call(QStringLiteral("f"), {3}), QVariant(4));
    QCOMPARE(
        _text, QStringLiteral(
                   "TestPython(xxx) True\nTraceback (most recent call last):\n  File \"a.py$10\", line 4, in <module>\n"
                   "ZeroDivisionError: division by zero\n"));
}

void TestPython::threadsRunWhileTheEventLoopWaits()
{
    PythonModule module(QStringLiteral("ORVA_1"));
    module.setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    const auto run = [&module](const char* code) {
        module.run(QString::fromLatin1(code), QStringLiteral("threads.py"), PythonModule::Code::File);
    };
    run("import threading, time\n"
        "def work(last):\n  for i in range(20): time.sleep(0.001)\n  last()\n"
        "def start(last): threading.Thread(target=work, args=[last]).start()\n"
        "start(lambda: print('in between'))");
    waitForText();
    QVERIFY(_text.startsWith(QStringLiteral("in between")));
    run("start(lambda: print('in a call'))\ntest.waitForText()");
    QVERIFY(_text.startsWith(QStringLiteral("in a call")));
    _text.clear();
    run("start(lambda: 1 / 0)\nstart(lambda: test.objectName)\n"
        "from concurrent.futures import ThreadPoolExecutor\npool = ThreadPoolExecutor()\npool.submit(print, 'pooled')");
    QTemporaryFile file;
    QVERIFY(file.open());
    for (const char* results : {"former results", "results"}) {
        PythonModule reloaded(QStringLiteral("ORVA_2"));
        reloaded.setVariable(QStringLiteral("name"), file.fileName());
        reloaded.setVariable(QStringLiteral("results"), QString::fromLatin1(results));
        reloaded.run(
            QStringLiteral("import threading, time\ntext = 'its module is gone'\n"
                           "left_open = open(name, 'w')\nleft_open.write(results)\n"
                           "def work(): time.sleep(0.1); print(text)\nthreading.Thread(target=work).start()"),
            QStringLiteral("reloaded.py"), PythonModule::Code::File);
    }
    run("import os, sys\nsys.full = open(os.pipe()[1], 'wb')\nsys.full.write(bytes(65536))\nsys.full.write(b'more')");
    PythonInterpreter::self()->waitForThreads();
    QCOMPARE(file.readAll(), QByteArray("results"));
    QVERIFY2(_text.contains(QStringLiteral("ZeroDivisionError")), qPrintable(_text));
    QVERIFY2(_text.contains(QStringLiteral("in the main thread only")), qPrintable(_text));
    QVERIFY2(_text.contains(QStringLiteral("pooled")), qPrintable(_text));
    QVERIFY2(_text.contains(QStringLiteral("its module is gone")), qPrintable(_text));
}

void TestPython::threadsHavePythonWhileObjectsGo()
{
    int gone = 0;
    const auto letGo = [&gone](QObject* object) {
        connect(object, &QObject::destroyed, [&gone] {
            std::thread([] { ScriptWatch::holdLanguage(); }).join();
            ++gone;
        });
        object->deleteLater();
    };
    letGo(new QObject);
    PythonModule module(QStringLiteral("ORVA_6"));
    module.run( // without Python, as PyQt5 runs events
        QStringLiteral("import ctypes\nctypes.CDLL(None)._ZN16QCoreApplication16sendPostedEventsEP7QObjecti(None, 52)"),
        QStringLiteral("going.py"), PythonModule::Code::File);
    QCOMPARE(gone, 1);

    class sipQObject : public QObject // as PyQt5 names its classes
    {
    };
    letGo(new sipQObject);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QCOMPARE(gone, 2);
}

void TestPython::scriptsLeaveTheProgramRunning()
{
    QString errors;
    connect(PythonInterpreter::self(), &PythonInterpreter::standardError, this, [&errors](const QString& text) {
        errors += PythonInterpreter::self()->isReportingError() ? text : QString();
    });
    PythonModule module(QStringLiteral("ORVA_3"));
    module.run(
        QStringLiteral("import asyncio, os, sys\nfrom vtkmodules.vtkCommonCore import vtkObject\n"
                       "asyncio.run(asyncio.sleep(0))\n"
                       "assert os.system('kill -PIPE $$') != 0, 'other programs must still end'\n"
                       "reader, writer = os.pipe()\nos.close(reader)\n"
                       "for function in lambda *_: sys.exit(3), lambda *_: os.write(writer, b'text'):\n"
                       "  caller = vtkObject()\n  caller.AddObserver('ModifiedEvent', function)\n  caller.Modified()"),
        QStringLiteral("callbacks.py"), PythonModule::Code::File);
    QVERIFY2(errors.contains(QStringLiteral("SystemExit: 3")), qPrintable(errors));
    QVERIFY2(errors.contains(QStringLiteral("BrokenPipeError")), qPrintable(errors));
    QVERIFY2(std::signal(SIGINT, SIG_DFL) == SIG_DFL, "Ctrl+C must still end the program");
}

void TestPython::whoStopsAScriptThatMakesModulesStopsIt()
{
    PythonModule module(QStringLiteral("ORVA_4"));
    module.setVariable(QStringLiteral("test"), QVariant::fromValue<QObject*>(this));
    _text.clear();
    module.run(
        QStringLiteral("import io\nclass Stopped(io.TextIOWrapper):\n  def fileno(self): raise KeyboardInterrupt\n"
                       "test.makeModule()\nleft_open = Stopped(io.BytesIO())\ntest.makeModule()\nprint('went on')"),
        QStringLiteral("stopped.py"), PythonModule::Code::File);
    QCOMPARE(_text.count(QStringLiteral("made")), 2);
    QVERIFY2(!_text.contains(QStringLiteral("went on")), qPrintable(_text));
}

QTEST_GUILESS_MAIN(TestPython)
#include "TestPython.moc"
