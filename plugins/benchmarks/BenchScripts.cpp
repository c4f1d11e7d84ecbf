// What it costs to run script commands, against bare calls of the same functions in the same engines.
#include "PythonValue.h"

#include "JavaScriptObjects.h"
#include "ORVAField.h"
#include "ORVAModule.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAScriptSignalHandler.h"
#include "PanelEnvironment.h"

#include <ctime>
#include <functional>
#include <QJSEngine>

namespace {

double processorTime()
{
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e9 + double(time.tv_nsec);
}

/// Nanoseconds a call: the best of some rounds, since others use the machine, too.
double measure(const std::function<void()>& call, int count = 100000)
{
    double best = 1e300;
    for (int round = 0; round < 7; ++round) {
        const double start = processorTime();
        for (int i = 0; i < count; ++i) {
            call();
        }
        best = std::min(best, (processorTime() - start) / count);
    }
    return best;
}

qint64 residentKilobytes()
{
    QFile file(QStringLiteral("/proc/self/statm"));
    return file.open(QFile::ReadOnly) ? file.readAll().split(' ')[1].toLongLong() * 4 : 0;
}

constexpr int many = 100;

struct Cost
{
    double milliseconds;
    qint64 kilobytes;
};

/// Of making what the function returns: the best time, and the memory of the first round.
template <class Make> Cost measureMany(Make make)
{
    Cost cost{1e300, 0};
    for (int round = 0; round < 7; ++round) {
        const qint64 before = residentKilobytes();
        const double start = processorTime();
        const auto made = make();
        cost.milliseconds = std::min(cost.milliseconds, (processorTime() - start) / 1e6);
        if (round == 0) {
            cost.kilobytes = residentKilobytes() - before;
        }
    }
    return cost;
}

const QString javaScript = QStringLiteral(R"(
function nothing(f) {}
function read(f) { return f.value; }
function init() { ctx.field("a").value = 1; }
function copy(f) { ctx.field("result").value = f.value + 1; }
function changed() { return ctx.field("source"); }
)");

const QString python = QStringLiteral(R"(
def nothing(f): pass
def read(f): return f.value
def init(): ctx.field("a").value = 1
def copy(f): ctx.field("result").value = f.value + 1
def changed(): return ctx.field("source")
)");

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    PanelEnvironment environment;
    orvaPrefs->setVariable(
        QStringLiteral("UserLibraryPath"), QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib"));
    for (const auto& [extension, library] : {std::pair("js", "ORVAQSA"), std::pair("py", "ORVAPython")}) {
        ORVAScriptContextFactory::self()->addScriptLanguage(
            QLatin1String(extension),
            new ORVAScriptContextCreatorProxy(QLatin1String(extension), QLatin1String(library)));
    }
    environment.write(QStringLiteral("bench.js"), javaScript);
    environment.write(QStringLiteral("bench.py"), python);

    for (const QString& language : {QStringLiteral("js"), QStringLiteral("py")}) {
        for (const QString& function : {QStringLiteral("nothing"), QStringLiteral("read"), QStringLiteral("copy")}) {
            ORVAModule* const module = environment.createModule(
                QStringLiteral("scriptOnly = yes Interface { Parameters { Field source { type = int } Field result { "
                               "type = int } Field unheard { type = int } } }\n"
                               "Commands { source = \"%1\" FieldListener source { command = %2 } }")
                    .arg(environment.path(QStringLiteral("bench.") + language), function));
            ORVAField* const source = module->field(QStringLiteral("source"));
            ORVAField* const unheard = module->field(QStringLiteral("unheard"));
            const double silent = measure([&] { unheard->touch(); });
            const double fired = measure([&] { source->touch(); }) - silent;

            const QVariant bare = module->scriptContext()->variable(language, function);
            double called = 0;
            if (language == QLatin1String("js")) {
                QJSValue bareFunction = *bare.value<JavaScriptValue>().value;
                const QJSValue argument = module->scriptContext()
                                              ->variable(language, QStringLiteral("changed"))
                                              .value<JavaScriptValue>()
                                              .value->call();
                const QJSValueList arguments{argument};
                called = measure([&] { bareFunction.call(arguments); });
            } else {
                const auto bareFunction = bare.value<PythonReference>();
                const PythonReference argument(PyObject_CallNoArgs(module->scriptContext()
                                                                       ->variable(language, QStringLiteral("changed"))
                                                                       .value<PythonReference>()
                                                                       .get()));
                PyObject* const arguments[] = {argument.get()};
                called = measure([&] { Py_DECREF(PyObject_Vectorcall(bareFunction.get(), arguments, 1, nullptr)); });
            }
            printf(
                "%s %-8s command on a field's change %6.0f ns, bare call %6.0f ns, ratio %.2f\n", qPrintable(language),
                qPrintable(function), fired, called, fired / called);
        }
    }

    for (const QString& command : {QStringLiteral("js:ctx.name"), QStringLiteral("py:ctx.name")}) {
        ORVAModule* const module = environment.createModule(QStringLiteral("scriptOnly = yes"));
        const ORVATreePtr tree(new ORVATree(QStringLiteral("command"), command));
        const auto run = [&](int count) {
            for (int i = 0; i < count; ++i) {
                ORVAScriptSignalHandler::callScript(tree, nullptr, module, 0);
            }
        };
        run(100000);
        const qint64 before = residentKilobytes();
        const double start = processorTime();
        run(1000000);
        printf(
            "1,000,000 inline commands \"%s\": %.0f ns each, memory grew by %lld KB\n", qPrintable(command),
            (processorTime() - start) / 1e6, residentKilobytes() - before);
    }

    environment.define(
        QStringLiteral("Many.def"),
        QStringLiteral("MacroModule Many { scriptOnly = yes Interface { Parameters { Field a { type = int } } } "
                       "Commands { source = \"%1\" initCommand = init } }")
            .arg(environment.path(QStringLiteral("bench.js"))));
    const Cost modules = measureMany([] {
        auto network = std::make_unique<ORVANetwork>();
        for (int i = 0; i < many; ++i) {
            network->createModule(QStringLiteral("Many"));
        }
        return network;
    });
    const Cost engines = measureMany([] {
        std::vector<std::unique_ptr<QJSEngine>> result(many);
        for (auto& engine : result) {
            engine = std::make_unique<QJSEngine>();
            engine->evaluate(javaScript);
        }
        return result;
    });
    printf(
        "%d modules with a JavaScript each: %.0f ms, %lld KB; as many bare engines: %.0f ms, %lld KB; ratio %.2f\n",
        many, modules.milliseconds, modules.kilobytes, engines.milliseconds, engines.kilobytes,
        modules.milliseconds / engines.milliseconds);
    // Figures of scripts that failed are worth nothing.
    return NetworkEnvironment::takeMessages().contains(QLatin1String("Error")) ? 1 : 0;
}
