// How long people wait for the program with 3,000 modules known, beside a bare Qt program that shows a window.

#include <algorithm>
#include <cstdio>
#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QMainWindow>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>
#include <vector>

namespace {

constexpr int moduleCount = 3000;
constexpr int modulesInFile = 5;
constexpr int rounds = 9;
constexpr int idleSeconds = 10;

void write(const QString& name, const QString& text)
{
    QFile file(name);
    file.open(QIODevice::WriteOnly);
    file.write(text.toUtf8());
}

/// "Empty" does nothing; "Shown" says a word after the windows have had their turn to be painted.
void makeModules(const QDir& home)
{
    home.mkdir("modules");
    for (int first = 0; first < moduleCount; first += modulesInFile) {
        QString text;
        for (int i = first; i < first + modulesInFile; ++i) {
            text +=
                QString("KXModule Filter%1 { DLL = Filters genre = Filter author = Someone keywords = \"a b\"\n"
                        "  comment = \"Filter number %1.\" Window { Category { Field sigma { slider = yes } } } }\n")
                    .arg(i);
        }
        write(home.filePath(QString("modules/filters%1.def").arg(first)), text);
    }
    write(
        home.filePath("modules/own.js"), "function run() {}\n"
                                         "function wait() { ctx.callLater(0.05, 'say') }\n"
                                         "function say() { ORVA.log('usable') }\n");
    write(
        home.filePath("modules/own.def"),
        "MacroModule Empty { Commands { source = $(LOCAL)/own.js runApplicationCommand = run } }\n"
        "MacroModule Shown { Commands { source = $(LOCAL)/own.js consoleCommand = wait } }\n");
    write(home.filePath("orvane.prefs"), QString("Settings { UserModulePath = \"%1\" }").arg(home.filePath("modules")));
}

/// Until the process has said the word, or has ended well when there is none; it is left running.
double millisecondsUntil(QProcess& process, const QString& program, const QStringList& arguments, const char* word)
{
    QElapsedTimer clock;
    clock.start();
    process.start(program, arguments);
    QByteArray said;
    while (word && !said.contains(word) && process.waitForReadyRead()) {
        said += process.readAll();
    }
    if (word ? !said.contains(word) : !process.waitForFinished() || process.exitCode() != 0) {
        qFatal("%s failed: %s", qPrintable(arguments.join(' ')), (said + process.readAllStandardError()).constData());
    }
    return double(clock.nsecsElapsed()) / 1e6;
}

double median(const QString& program, const QStringList& arguments, const char* word)
{
    std::vector<double> times;
    for (int i = 0; i < rounds; ++i) {
        QProcess process;
        times.push_back(millisecondsUntil(process, program, arguments, word));
        process.kill();
        process.waitForFinished();
    }
    std::sort(times.begin(), times.end());
    return times[rounds / 2];
}

double processorMilliseconds(qint64 process)
{
    double sum = 0;
    const QDir tasks(QString("/proc/%1/task").arg(process));
    for (const QString& task : tasks.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile file(tasks.filePath(task + "/schedstat"));
        if (!file.open(QIODevice::ReadOnly)) {
            qFatal("The system does not tell processor times");
        }
        sum += file.readAll().split(' ').value(0).toDouble() / 1e6;
    }
    return sum;
}

int showBareWindow(int argc, char** argv)
{
    const QApplication application(argc, argv);
    QMainWindow window;
    window.resize(1280, 860);
    window.show();
    QTimer::singleShot(50, [] {
        std::puts("usable");
        std::fflush(stdout);
    });
    return QApplication::exec();
}

} // namespace

int main(int argc, char** argv)
{
    if (argc > 1) {
        return showBareWindow(argc, argv);
    }
    const QCoreApplication application(argc, argv);
    const QTemporaryDir home;
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"}) {
        qputenv(variable, home.path().toLocal8Bit());
    }
    makeModules(home.path());
    const QString orvane = QCoreApplication::applicationDirPath() + "/../bin/orvane";
    const QStringList editor{"-console", "-runmacro", "Shown"};

    const double bare = median(QCoreApplication::applicationFilePath(), {"bare"}, "usable");
    const double welcome = median(orvane, editor, "usable");
    const double network = median(orvane, QStringList("-nowelcome") + editor, "usable");
    std::printf("bare Qt window            %6.0f ms\n", bare);
    std::printf("editor, welcome page      %6.0f ms  %.1f times that\n", welcome, welcome / bare);
    std::printf("editor, empty network     %6.0f ms  %.1f times that\n", network, network / bare);
    std::printf("-runappbatch to its end   %6.0f ms\n", median(orvane, {"-runappbatch", "Empty"}, nullptr));

    QProcess idle;
    millisecondsUntil(idle, orvane, QStringList("-nowelcome") + editor, "usable");
    QThread::sleep(idleSeconds);
    const double before = processorMilliseconds(idle.processId());
    QThread::sleep(idleSeconds);
    std::printf(
        "idle for %d s             %6.2f ms of processor time\n", idleSeconds,
        processorMilliseconds(idle.processId()) - before);
    idle.kill();
    idle.waitForFinished();
}
