// Speed of networks: loading, saving, removing and undoing, field changes, expressions.
// Each figure stands beside what Qt needs for the same kind of work in the same run.

#include "NetworkEnvironment.h"
#include "ORVAFieldExpressionEvaluator.h"
#include "ORVAFieldListener.h"
#include "ORVAIntegerField.h"
#include "ORVAModule.h"
#include "ORVAODLParser.h"
#include "ORVAUndoManager.h"

#include <QApplication>
#include <QBuffer>
#include <QElapsedTimer>
#include <QJSEngine>
#include <QUiLoader>
#include <QUndoStack>
#include <QWidget>

#include <cstdio>
#include <libxml/parser.h>
#include <sys/resource.h>

namespace {

double milliseconds(const QElapsedTimer& timer)
{
    return static_cast<double>(timer.nsecsElapsed()) / 1e6;
}

/// The best of some runs: what the machine does meanwhile only makes it slower.
template <class Function> double best(int runs, Function function)
{
    double result = 1e9;
    for (int i = 0; i < runs; ++i) {
        QElapsedTimer timer;
        timer.start();
        function();
        result = qMin(result, milliseconds(timer));
    }
    return result;
}

QString networkText(const QString& type, int modules, const QStringList& connected)
{
    QString text = QStringLiteral("// ODL v1 utf8\nnetwork { watchlist = \"\" }\n");
    for (int i = 0; i < modules; ++i) {
        text += QStringLiteral("module %1 { internal { frame = \"%2 0 10 10\" } fields { instanceName = m%2 } }\n")
                    .arg(type)
                    .arg(i);
    }
    text += QStringLiteral("connections {\n");
    for (int i = 1; i < modules; ++i) {
        for (const QString& field : connected) {
            text += QStringLiteral("m%1.%3 = m%2.%3\n").arg(i).arg(i / 2).arg(field);
        }
    }
    return text + QStringLiteral("}\n");
}

/// A form of as many named objects with as many properties, and their connections.
QByteArray formText(int modules, int fields, int connectionsEach)
{
    QByteArray text = "<ui version='4.0'><widget class='QWidget' name='network'>\n";
    for (int i = 0; i < modules; ++i) {
        text += "<action name='m" + QByteArray::number(i) + "'>\n";
        for (int j = 0; j < fields; ++j) {
            text += "<property name='field" + QByteArray::number(j) + "' stdset='0'><number>3</number></property>\n";
        }
        text += "</action>\n";
    }
    text += "</widget><connections>\n";
    for (int i = connectionsEach; i < modules * connectionsEach; ++i) {
        text += "<connection><sender>m" + QByteArray::number(i / connectionsEach / 2) +
                "</sender><signal>triggered()</signal><receiver>m" + QByteArray::number(i / connectionsEach) +
                "</receiver><slot>trigger()</slot></connection>\n";
    }
    return text + "</connections></ui>\n";
}

double loadForm(QByteArray text)
{
    QBuffer buffer(&text);
    buffer.open(QIODevice::ReadOnly);
    std::unique_ptr<QWidget> form;
    const double time = best(1, [&] { form.reset(QUiLoader().load(&buffer)); });
    if (!form || form->children().isEmpty()) {
        qFatal("the form was not loaded");
    }
    return time;
}

void compareWithForms(const QString& file, double load, int modules, int fields, int connectionsEach)
{
    const QByteArray form = formText(modules, fields, connectionsEach);
    const double formLoad = loadForm(form);
    const double unconnected = loadForm(formText(modules, fields, 0));
    const double parse = best(3, [&] { ORVAODLParser(ORVAODLParser::KeepVariables).parseORVAODL(file); });
    const double xml = best(3, [&] { xmlFreeDoc(xmlReadMemory(form.constData(), form.size(), nullptr, nullptr, 0)); });
    std::printf(
        "    QUiLoader %.0f ms, ratio %.2f (without its connections %.0f, ratio %.2f); parsing %.0f, libxml2 %.0f, "
        "ratio %.2f\n",
        formLoad, load / formLoad, unconnected, load / unconnected, parse, xml, parse / xml);
}

void measureFiles(const NetworkEnvironment& environment, const QString& type, const QStringList& connected)
{
    for (const int modules : {5000, 50000}) {
        const QString file = environment.write(QStringLiteral("bench.orva"), networkText(type, modules, connected));
        const int runs = modules > 5000 ? 2 : 3;
        ORVANetwork made;
        made.loadFromFile(file);
        const int fields = made.modules().first()->parameterFields().size();
        const double save = best(runs, [&] { made.saveToFile(file); });
        made.removeAllModules();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        double load = 1e9;
        double close = 1e9;
        for (int i = 0; i < runs; ++i) {
            auto network = std::make_unique<ORVANetwork>();
            load = qMin(load, best(1, [&] { network->loadFromFile(file); }));
            close = qMin(close, best(1, [&] { network.reset(); }));
        }
        std::printf(
            "%-12s %5d modules, %d parameters, %d connections: load %.0f ms, save %.0f, close %.0f\n", qPrintable(type),
            modules, fields, (modules - 1) * connected.size(), load, save, close);
        // The form loader's time grows with the square of the size.
        if (modules == 5000) {
            compareWithForms(file, load, modules, fields, connected.size());
        }
    }
}

void measureUndo(const NetworkEnvironment& environment, const QString& type, const QStringList& connected)
{
    const QString file = environment.write(QStringLiteral("undo.orva"), networkText(type, 5000, connected));
    ORVANetwork network;
    network.loadFromFile(file);
    int selected = 0;
    for (ORVAModule* module : network.modules()) {
        module->setSelected(selected++ % 5 == 0);
    }
    const double remove = best(1, [&] { network.removeSelection(true); });
    const double undo = best(1, [&] { network.undo(); });
    std::printf("%-12s 1000 of 5000 modules: removed in %.0f ms, undone in %.0f\n", qPrintable(type), remove, undo);
}

/// One text field's change and its undo, beside commands that do the same to a plain text.
void measureValueUndo()
{
    constexpr int changes = 10000;
    struct SetText : QUndoCommand
    {
        SetText(QString* text, const QString& value) : target(text), before(*text), after(value) {}
        void undo() override { *target = before; }
        void redo() override { *target = after; }
        QString* target;
        QString before;
        QString after;
    };
    ORVANetwork network;
    network.undoManager()->setMaxUndoStack(-1);
    ORVAModule* module = network.createModule(QStringLiteral("Twenty"));
    ORVAField* field = module->field(QStringLiteral("field0"));
    const double own = best(3, [&] {
        for (int i = 0; i < changes; ++i) {
            module->fieldSetStringValueUndoable(field, QString::number(i));
        }
        for (int i = 0; i < changes; ++i) {
            network.undo();
        }
    });
    QUndoStack stack;
    QString text;
    const double qt = best(3, [&] {
        for (int i = 0; i < changes; ++i) {
            stack.push(new SetText(&text, QString::number(i)));
        }
        for (int i = 0; i < changes; ++i) {
            stack.undo();
        }
    });
    std::printf("%d value changes and their undo: %.1f ms, QUndoStack %.1f, ratio %.1f\n", changes, own, qt, own / qt);
}

void measureExpressions()
{
    constexpr int changes = 100000;
    ORVANetwork network;
    ORVAModule* module = network.createModule(QStringLiteral("Twenty"));
    auto* number = qobject_cast<ORVAIntegerField*>(module->field(QStringLiteral("field1")));
    const ORVATreePtr tree =
        new ORVATree(QStringLiteral("dependsOn"), QStringLiteral("field1 == 3 || field0 == 'on' && field3 != 7"));
    const ORVAFieldExpressionEvaluator evaluator(nullptr, tree, module);
    int hits = 0;
    QObject::connect(
        &evaluator, qOverload<bool>(&ORVAFieldExpressionEvaluator::resultChanged), [&hits](bool on) { hits += on; });
    const double own = best(3, [&] {
        for (int i = 0; i < changes; ++i) {
            number->setValue(i & 7);
        }
    });
    QJSEngine engine;
    QJSValue function =
        engine.evaluate(QStringLiteral("(function(a, b, c) { return a == 3 || b == 'on' && c != 7; })"));
    const double script = best(3, [&] {
        for (int i = 0; i < changes; ++i) {
            hits += function.call({i & 7, QStringLiteral("x"), 3}).toBool();
        }
    });
    std::printf(
        "%d field changes through an expression: %.0f ms, the same condition in QJSEngine %.0f, ratio %.2f (%d)\n",
        changes, own, script, own / script, hits);
}

void measureListeners()
{
    constexpr int changes = 100000;
    ORVANetwork network;
    ORVAModule* module = network.createModule(QStringLiteral("Twenty"));
    auto* number = qobject_cast<ORVAIntegerField*>(module->field(QStringLiteral("field1")));
    for (const int count : {1, 10, 1000}) {
        const int rounds = changes / count;
        qint64 calls = 0;
        std::vector<std::unique_ptr<ORVAFieldListener>> listeners;
        std::vector<std::unique_ptr<QObject>> receivers;
        QObject sender;
        for (int i = 0; i < count; ++i) {
            listeners.push_back(std::make_unique<ORVAFieldListener>(nullptr));
            listeners.back()->addField(number);
            QObject::connect(
                listeners.back().get(), &ORVAFieldListener::fieldChanged, [&calls](ORVAField*) { ++calls; });
            receivers.push_back(std::make_unique<QObject>());
            QObject::connect(
                &sender, &QObject::objectNameChanged, receivers.back().get(), [&calls](const QString&) { ++calls; });
        }
        const double own = best(3, [&] {
            for (int i = 0; i < rounds; ++i) {
                number->setValue(i);
            }
        });
        const double qt = best(3, [&] {
            for (int i = 0; i < rounds; ++i) {
                sender.setObjectName(QString::number(i));
            }
        });
        std::printf(
            "%4d listeners on one field: %.1f million calls a second, Qt's signals %.1f, ratio %.2f\n", count,
            rounds * count / own / 1000, rounds * count / qt / 1000, own / qt);
    }
}

void measureChain()
{
    constexpr int length = 1000;
    constexpr int rounds = 200;
    ORVANetwork network;
    std::vector<ORVAField*> fields;
    std::vector<QObject> objects(length);
    for (size_t i = 0; i < length; ++i) {
        fields.push_back(network.createModule(QStringLiteral("Twenty"))->field(QStringLiteral("field0")));
        if (i > 0) {
            fields[i]->connectFrom(fields[i - 1]);
            QObject::connect(&objects[i - 1], &QObject::objectNameChanged, &objects[i], &QObject::setObjectName);
        }
    }
    const double own = best(3, [&] {
        for (int i = 0; i < rounds; ++i) {
            fields.front()->setStringValue(QString::number(i));
        }
    });
    const double qt = best(3, [&] {
        for (int i = 0; i < rounds; ++i) {
            objects.front().setObjectName(QString::number(i));
        }
    });
    if (fields.back()->stringValue() != objects.back().objectName()) {
        qFatal("the value did not arrive");
    }
    std::printf(
        "a text through %d connected fields: %.0f us, through Qt's signals %.0f, ratio %.2f\n", length,
        own * 1000 / rounds, qt * 1000 / rounds, own / qt);
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const NetworkEnvironment environment;
    QString interface;
    for (int i = 0; i < 19; ++i) {
        interface += QStringLiteral("Field field%1 { type = %2 value = 3 }\n").arg(i).arg(i % 2 ? "int" : "string");
    }
    environment.define(
        QStringLiteral("bench.def"),
        QStringLiteral("MacroModule Twenty { scriptOnly = yes Interface { Parameters { %1 } } }").arg(interface));
    measureFiles(environment, QStringLiteral("TestFields"), {QStringLiteral("int"), QStringLiteral("float")});
    measureFiles(environment, QStringLiteral("Twenty"), {QStringLiteral("field1"), QStringLiteral("field3")});
    measureUndo(environment, QStringLiteral("TestFields"), {QStringLiteral("int"), QStringLiteral("float")});
    measureUndo(environment, QStringLiteral("Twenty"), {QStringLiteral("field1"), QStringLiteral("field3")});
    measureValueUndo();
    measureExpressions();
    measureListeners();
    measureChain();

    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("peak memory %ld MB\n", usage.ru_maxrss / 1024);
}
