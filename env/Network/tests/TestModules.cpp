#include "NetworkEnvironment.h"
#include "ORVAEnumField.h"
#include "ORVAFieldListener.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"
#include "ORVANumberField.h"
#include "ORVAQtCommandHandler.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAQtScriptContext.h"
#include "ORVAScriptContextCreator.h"
#include "ORVAScriptContextFactory.h"
#include "ORVASoNodeField.h"
#include "ORVAUndoManager.h"

#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <QSignalSpy>

/// Writes down which script commands run, and in which order.
class Diary : public ORVAQtCommandHandler
{
    Q_OBJECT

public:
    using ORVAQtCommandHandler::ORVAQtCommandHandler;
    static QStringList entries;

public slots:
    void init() { add("init"); }
    void wakeup() { add("wakeup"); }
    void parentWakeup() { add("parentWakeup"); }
    void finalize() { add("finalize"); }
    void changed() { add("changed"); }
    void note(const QString& text) { entries.append(text); }
    /// A command that removes its own module and listener.
    void vanish()
    {
        add("vanish");
        for (ORVAFieldListener* listener : QList<ORVAFieldListener*>(_module->fieldListeners())) {
            _module->removeFieldListener(listener);
        }
        _module->remove();
        add("still here");
    }

    /// A command inside a macro module that rebuilds the network it runs in.
    void reloadParent()
    {
        add("reload");
        _module->parent()->reload();
        add("still here");
    }

private:
    void add(const char* event) { entries.append(_module->type() + QLatin1Char(' ') + QLatin1String(event)); }
};

QStringList Diary::entries;

class DiaryCreator : public ORVAQtCommandHandlerCreatorBase
{
public:
    ORVAQtCommandHandler* create(ORVAModule* module) override { return new Diary(module); }
};

/// Modules of all kinds: their fields, children, scripts and reloads.
class TestModules : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void kernelFieldsAreSortedByKind();
    void commandsRunInTheirOrder();
    void reloadKeepsValuesAndConnections();
    void badInterfaceEntriesAreRefused_data();
    void badInterfaceEntriesAreRefused();
    void fieldsFollowTheirDescription();
    void groupInputsFollowTheChildren();
    void sceneModulesShowWhatTheyWrap();
    void namesReachIntoAndOutOfMacros();
    void persistentInnerFieldsAreStored();
    void scriptMayRemoveItsOwnModule();
    void scriptMayReloadTheMacroAroundIt();
    void delayedListenerRunsOnceForABurst();
    void textsAreCollectedForTranslation();
    void translatedItemsHaveTheirTitles();
    void windowsAreFoundByName();
    void filesBesideTheDefinition();
    void dependenciesOfModulesThatDeployEachOther();

private:
    void defineMacro(const QString& name, const QString& script, const QString& network = QString())
    {
        const QString file = _environment->write(name + QStringLiteral(".script"), script);
        if (!network.isEmpty()) {
            _environment->write(name + QStringLiteral(".orva"), network);
        }
        _environment->define(
            name + QStringLiteral(".def"),
            QStringLiteral("MacroModule %1 { externalDefinition = \"%2\" }").arg(name, file));
    }

    std::unique_ptr<NetworkEnvironment> _environment;
};

namespace {

const QString diary = QStringLiteral(R"(
  CommandHandler diary { type = qt class = Diary DLL = KXTestModules }
  initCommand = "qt:diary.init"
  wakeupCommand = "qt:diary.wakeup"
  parentWakeupCommand = "qt:diary.parentWakeup"
  finalizeCommand = "qt:diary.finalize"
)");

QString module(const QString& type, const QString& name)
{
    return QStringLiteral("module %1 { fields { instanceName = %2 } }\n").arg(type, name);
}

} // namespace

void TestModules::initTestCase()
{
    _environment = std::make_unique<NetworkEnvironment>();
    ORVAScriptContextFactory::self()->addScriptLanguage(
        QStringLiteral("qt"), new ORVAScriptContextCreator<ORVAQtScriptContext>);
    ORVAQtCommandHandlerFactory::init();
    ORVAQtCommandHandlerFactory::self()->addCommandHandler(QStringLiteral("Diary"), new DiaryCreator);
    QString scene;
    for (const char* type :
         {"SoSeparator", "SoCube", "SoMaterial", "SoPerspectiveCamera", "SoCalculator", "SoHandleBoxDragger"}) {
        scene += QStringLiteral("InventorModule %1 { genre = Other }\n").arg(QLatin1String(type));
    }
    scene +=
        QStringLiteral("InventorModule PlainSwitch { class = SoSwitch hasGroupInputs = false hasViewer = true }\n");
    _environment->define(QStringLiteral("scene.def"), scene);
    defineMacro(QStringLiteral("Talker"), QStringLiteral("scriptOnly = yes\nCommands { %1 }").arg(diary));
    defineMacro(
        QStringLiteral("Family"), QStringLiteral("Commands { %1 }").arg(diary),
        module(QStringLiteral("Talker"), QStringLiteral("child")));
    NetworkEnvironment::takeMessages();
}

void TestModules::kernelFieldsAreSortedByKind()
{
    ORVANetwork network;
    ORVAModule* fields = network.createModule(QStringLiteral("TestFields"));
    QCOMPARE(fields->parameters().mid(0, 5), QStringList({"instanceName", "bool", "toggle", "int", "enum"}));
    QCOMPARE(fields->inputs(), QStringList({"input0", "base", "soNode"}));
    QCOMPARE(fields->outputs(), QStringList({"output0"}));
    auto* items = qobject_cast<ORVAEnumField*>(fields->field(QStringLiteral("enum")));
    QCOMPARE(items->items(), QStringList({"Red", "Green", "Deep Blue"}));
    // Only lower-case "out" makes an output of an object.
    ORVAModule* objects = network.createModule(QStringLiteral("TestObjects"));
    QCOMPARE(objects->outputs(), QStringList({"outObject"}));
    QVERIFY(objects->inputs().contains(QStringLiteral("OutObject")));

    // Each has its own name.
    const QString name = objects->name();
    QVERIFY(
        !objects->field(QStringLiteral("instanceName"))->connectFrom(fields->field(QStringLiteral("instanceName"))));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("it takes no connections")));
    QCOMPARE(objects->name(), name);

    ORVAModule* failing = network.createModule(QStringLiteral("TestFailure"));
    QVERIFY(failing && !failing->isValid());
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("Could not create KX Module TestFailure")));
    failing->reload();
    QVERIFY(!failing->isValid());
}

void TestModules::commandsRunInTheirOrder()
{
    Diary::entries.clear();
    {
        ORVANetwork network;
        ORVAModule* family = network.createModule(QStringLiteral("Family"));
        const QStringList created = {"Talker init",   "Talker wakeup",       "Family init",
                                     "Family wakeup", "Talker parentWakeup", "Family parentWakeup"};
        QCOMPARE(Diary::entries, created);
        Diary::entries.clear();
        family->reload();
        QCOMPARE(Diary::entries, QStringList({"Family finalize", "Talker finalize"}) + created);
        Diary::entries.clear();
    }
    QCOMPARE(Diary::entries, QStringList({"Family finalize", "Talker finalize"}));
}

void TestModules::reloadKeepsValuesAndConnections()
{
    const QString script = QStringLiteral(R"(Interface {
  Inputs { Field image { internalName = scale.input0 } }
  Outputs { Field result { internalName = scale.output0 } }
  Parameters {
    Field factor { internalName = scale.factor }
    Field mode { type = enum values = "fast , exact,best" }
    Field size { type = %1 value = 5 }
    Field level { internalName = inner.level }
  }
})");
    defineMacro(
        QStringLiteral("Limited"),
        QStringLiteral("scriptOnly = yes\nInterface { Parameters { Field level { type = int min = 0 max = 10 } } }"));
    defineMacro(
        QStringLiteral("Reloaded"), script.arg(QStringLiteral("int")),
        module(QStringLiteral("TestScale"), QStringLiteral("scale")) +
            module(QStringLiteral("Limited"), QStringLiteral("inner")));
    ORVANetwork network;
    ORVAModule* macro = network.createModule(QStringLiteral("Reloaded"));
    ORVAModule* source = network.createModule(QStringLiteral("TestFormula"));
    ORVAModule* target = network.createModule(QStringLiteral("TestScale"));
    QVERIFY(macro->field(QStringLiteral("image"))->connectFrom(source->field(QStringLiteral("output0"))));
    QVERIFY(target->field(QStringLiteral("input0"))->connectFrom(macro->field(QStringLiteral("result"))));
    QVERIFY(target->field(QStringLiteral("factor"))->connectFrom(macro->field(QStringLiteral("factor"))));
    macro->field(QStringLiteral("factor"))->setStringValue(QStringLiteral("4"));
    macro->field(QStringLiteral("mode"))->setStringValue(QStringLiteral("exact"));
    macro->field(QStringLiteral("size"))->setStringValue(QStringLiteral("6"));
    const QPointer<ORVAField> factor = macro->field(QStringLiteral("factor"));
    const QPointer<ORVAField> size = macro->field(QStringLiteral("size"));
    QCOMPARE(
        qobject_cast<ORVAEnumField*>(macro->field(QStringLiteral("mode")))->items(),
        QStringList({"fast", "exact", "best"}));
    NetworkEnvironment::takeMessages();

    _environment->write(QStringLiteral("Reloaded.script"), script.arg(QStringLiteral("string")));
    macro->forceReload();
    QCOMPARE(macro->field(QStringLiteral("factor")), factor.data());
    QCOMPARE(
        macro->module(QStringLiteral("scale"))->field(QStringLiteral("factor"))->stringValue(), QStringLiteral("4"));
    QCOMPARE(target->field(QStringLiteral("factor"))->stringValue(), QStringLiteral("4"));
    QCOMPARE(macro->field(QStringLiteral("mode"))->stringValue(), QStringLiteral("exact"));
    QVERIFY(macro->field(QStringLiteral("image"))->isConnected());
    QVERIFY(macro->module(QStringLiteral("scale"))->field(QStringLiteral("input0"))->isConnected());
    QVERIFY(target->field(QStringLiteral("input0"))->isConnected());
    QVERIFY2(!size, "its class changed");
    QCOMPARE(macro->field(QStringLiteral("size"))->stringValue(), QStringLiteral("6"));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(
        messages.contains(QStringLiteral("size changed type: ORVAIntegerField -> ORVAStringField")),
        qPrintable(messages));

    // The limits of the inner field hold outside, before and after.
    macro->field(QStringLiteral("level"))->setStringValue(QStringLiteral("25"));
    QCOMPARE(macro->field(QStringLiteral("level"))->stringValue(), QStringLiteral("10"));
    defineMacro(
        QStringLiteral("Limited"),
        QStringLiteral("scriptOnly = yes\nInterface { Parameters { Field level { type = float } } }"));
    macro->forceReload();
    QCOMPARE(macro->field(QStringLiteral("level"))->stringValue(), QStringLiteral("10"));

    // A name that stands for the inner field of another by mistake doesn't write its old value over the other's.
    QString slip = script.arg(QStringLiteral("string"));
    slip.replace(QLatin1String("Field mode { type = enum"), QLatin1String("Field mode { internalName = scale.factor"));
    _environment->write(QStringLiteral("Reloaded.script"), slip);
    macro->forceReload();
    QCOMPARE(macro->field(QStringLiteral("mode"))->stringValue(), QStringLiteral("4"));
    QCOMPARE(macro->field(QStringLiteral("factor"))->stringValue(), QStringLiteral("4"));
    NetworkEnvironment::takeMessages();
}

void TestModules::badInterfaceEntriesAreRefused_data()
{
    QTest::addColumn<QString>("interface");
    QTest::addColumn<QString>("message");
    QTest::newRow("unknown inner field") << "Parameters { Field a { internalName = scale.none } }"
                                         << "internal field not found: scale.none";
    QTest::newRow("no type") << "Parameters { Field a { value = 3 } }"
                             << "missing type or internalName tag";
    QTest::newRow("twice") << "Parameters { Field a { type = int } Field a { type = int } }"
                           << "field declared a second time";
    QTest::newRow("output as input") << "Inputs { Field a { internalName = scale.output0 } }"
                                     << "is not an input";
    QTest::newRow("input as output") << "Outputs { Field a { internalName = scale.input0 } }"
                                     << "is not an output";
    QTest::newRow("image as parameter") << "Parameters { Field a { internalName = scale.input0 } }"
                                        << "is not a parameter field";
    QTest::newRow("number as input") << "Inputs { Field a { type = int } }"
                                     << "move to Parameters section";
    QTest::newRow("limits of a text") << "Parameters { Field a { type = string min = 3 } }"
                                      << "min/max values can only be assigned to number fields";
    QTest::newRow("unknown limit") << "Parameters { Field a { type = int max = nothing } }"
                                   << "max field not found: nothing";
}

void TestModules::badInterfaceEntriesAreRefused()
{
    QFETCH(QString, interface);
    QFETCH(QString, message);
    defineMacro(
        QStringLiteral("Bad"), QStringLiteral("Interface { %1 }").arg(interface),
        module(QStringLiteral("TestScale"), QStringLiteral("scale")));
    ORVANetwork network;
    NetworkEnvironment::takeMessages();
    QVERIFY(network.createModule(QStringLiteral("Bad"))->isValid());
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
}

void TestModules::fieldsFollowTheirDescription()
{
    _environment->define(QStringLiteral("described.def"), QStringLiteral(R"(KXModule Described {
  class = TestFields DLL = KXTestModules
  Description {
    Field int { value = 4 deprecatedName = oldInt min = 0 max = double legacyValue = 2 }
    Field enum { items { item Red { title = Rot deprecatedName = Crimson } item Blue { title = Blau } } }
    Field gone { removed = yes }
    Field float { hidden = yes persistent = no comment = "A number." max = double clamp = no }
  }
})"));
    NetworkEnvironment::takeMessages();
    ORVANetwork network;
    ORVAModule* described = network.createModule(QStringLiteral("Described"));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("item is unknown")));
    ORVAField* number = described->field(QStringLiteral("INT"));
    QVERIFY(number);
    QCOMPARE(described->field(QStringLiteral("OldInt")), number);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("fieldname is deprecated: OldInt")));
    QCOMPARE(described->deprecatedFieldNames(QStringLiteral("int")), QVariantList({"oldInt"}));

    auto* limited = qobject_cast<ORVANumberField*>(number);
    auto* limit = qobject_cast<ORVANumberField*>(described->field(QStringLiteral("double")));
    limit->setIntValue(50);
    limited->setIntValue(60);
    QCOMPARE(limited->intValue(), limit->intValue());
    auto* ranged = qobject_cast<ORVANumberField*>(described->field(QStringLiteral("float")));
    ranged->setIntValue(60);
    limit->setIntValue(40);
    QCOMPARE(ranged->intValue(), 60);
    QCOMPARE(ranged->maxValue(), 40.0);

    auto* colour = qobject_cast<ORVAEnumField*>(described->field(QStringLiteral("enum")));
    QCOMPARE(colour->titleForItem(QStringLiteral("Red")), QStringLiteral("Rot"));
    colour->setStringValue(QStringLiteral("Green"));
    colour->setStringValue(QStringLiteral("Crimson"));
    QCOMPARE(colour->stringValue(), QStringLiteral("Red"));
    QVERIFY(!network.storeToTree()->writeToString().contains(QStringLiteral("float =")));

    // Stored values of the removed field go without a word, those of others don't.
    const ORVATreePtr stored = new ORVATree(QStringLiteral("fields"));
    stored->addTree(QStringLiteral("GONE"), QStringLiteral("1"));
    NetworkEnvironment::takeMessages();
    described->setFieldValues(stored);
    defineMacro(
        QStringLiteral("Shrunk"),
        QStringLiteral("scriptOnly = yes\nInterface { Parameters { Field gone { type = int removed = yes } "
                       "Field back { type = int removed = no } } Inputs { Field past { removed = yes } } }"));
    ORVAModule* shrunk = network.createModule(QStringLiteral("Shrunk"));
    shrunk->setFieldValues(stored);
    QCOMPARE(shrunk->parameters() + shrunk->inputs(), QStringList({"instanceName", "back"}));
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
    stored->addTree(QStringLiteral("never"), QStringLiteral("1"));
    described->setFieldValues(stored);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("field not found: never")));

    // What a network holds for a field or from a source that may come back stays there. A value is told of once, and a
    // connection is an error once.
    const QString file = _environment->write(QStringLiteral("old.orva"), QStringLiteral(R"(network {}
        module Described { fields { instanceName = a gone = 1 older = 2 } }
        module Described { fields { instanceName = b } }
        connections { b.double = a.older b.older = a.double })"));
    for (const bool isTold : {true, false}) {
        ORVANetwork old;
        old.loadFromFile(file);
        const QString messages = NetworkEnvironment::takeMessages();
        QCOMPARE(messages.contains(QStringLiteral("stored value could not be restored")), isTold);
        QCOMPARE(messages.count(QStringLiteral("SemanticError: old.orva")), isTold ? 2 : 0);
        QVERIFY(messages.contains(QStringLiteral("cant restore connection, field not found: a.older")));
        QVERIFY(messages.contains(QStringLiteral("cant restore connection, field not found: older")));
        QVERIFY(!messages.contains(QStringLiteral("gone")));
        old.saveToFile(file);
        // Where its modules are pasted, nobody knows of it.
        old.selectAll();
        old.copySelection();
        ORVANetwork other;
        other.pasteSelection();
        QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("cant restore connection")));
    }
    const QString saved = NetworkEnvironment::read(file);
    for (const char* kept : {"older 2", "b.double a.older", "b.older a.double"}) {
        QVERIFY2(saved.contains(QLatin1String(kept)), kept);
    }
    QVERIFY(!saved.contains(QStringLiteral("gone")));
}

void TestModules::groupInputsFollowTheChildren()
{
    ORVANetwork network;
    auto* group = qobject_cast<ORVAInventorModule*>(network.createModule(QStringLiteral("SoSeparator")));
    QList<ORVAField*> nodes;
    for (int i = 0; i < 3; ++i) {
        nodes.append(network.createModule(QStringLiteral("SoCube"))->field(QStringLiteral("self")));
    }
    const auto children = [group] {
        QList<ORVAField*> sources;
        for (int i = 0; i < group->getNumChildren(); ++i) {
            ORVASoNodeField* source = qobject_cast<ORVASoNodeField*>(group->childAtIndex(i)->connectedField());
            // The scene graph has the same children in the same order.
            if (InvGroupGetChildAtIndex(group->internalModule(), i) != source->value()) {
                return QList<ORVAField*>();
            }
            sources.append(source);
        }
        return InvGroupGetNumChildren(group->internalModule()) == sources.size() ? sources : QList<ORVAField*>();
    };
    QCOMPARE(group->inputFields().size(), 1);
    group->addChild(nodes.at(0));
    group->addChild(nodes.at(2));
    group->addChildAtIndex(nodes.at(1), 1);
    QCOMPARE(children(), nodes);
    QCOMPARE(group->inputFields().size(), 7);

    group->removeChildAtIndex(1);
    QCOMPARE(children(), QList<ORVAField*>({nodes.at(0), nodes.at(2)}));
    network.undo();
    QCOMPARE(children(), nodes);
    network.removeModuleUndoable(group);
    network.undo();
    QCOMPARE(children(), nodes);

    // As from a file with a line for each.
    group->removeChildren();
    for (ORVAField* node : nodes) {
        group->restoreFieldConnection(QStringLiteral("children"), node->fullName(), nullptr, nullptr);
    }
    QCOMPARE(children(), nodes);

    group->deleteChild(nodes.at(0));
    QCOMPARE(children(), nodes.mid(1));
    QCOMPARE(network.modules().size(), 3);
    group->removeChildren();
    QCOMPARE(group->inputFields().size(), 1);
    QVERIFY(!group->childAtIndex(0));
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("childAtIndex out of range 0")));
}

void TestModules::sceneModulesShowWhatTheyWrap()
{
    ORVANetwork network;
    const auto create = [&network](const char* type) {
        return qobject_cast<ORVAInventorModule*>(network.createModule(QLatin1String(type)));
    };
    auto* plain = create("PlainSwitch");
    QVERIFY(!plain->isGroup() && plain->findWindowTreeWithName(QStringLiteral("_viewer")));
    auto* camera = create("SoPerspectiveCamera");
    auto* self = qobject_cast<ORVASoNodeField*>(camera->field(QStringLiteral("self")));
    QCOMPARE(self->nodeType(), QStringLiteral("Group"));
    auto* engine = create("SoCalculator");
    QVERIFY(engine->parameters().contains(QStringLiteral("self")));
    QVERIFY(engine->parameters().contains(QStringLiteral("oa")));
    auto* dragger = create("SoHandleBoxDragger");
    QCOMPARE(dragger->outputs(), QStringList({"self"}));

    auto* cube = create("SoCube");
    cube->setOverride(true);
    const ORVATreePtr stored = network.storeToTree();
    ORVANetwork loaded;
    loaded.loadFromTree(stored);
    QVERIFY(qobject_cast<ORVAInventorModule*>(loaded.lookupModule(QStringLiteral("SoCube")))->isOverride());
    QVERIFY(!qobject_cast<ORVAInventorModule*>(loaded.lookupModule(QStringLiteral("SoCalculator")))->isOverride());
}

void TestModules::namesReachIntoAndOutOfMacros()
{
    defineMacro(
        QStringLiteral("Nest"), QStringLiteral("Interface { Parameters { Field egg { type = int value = 3 } } }"),
        module(QStringLiteral("Talker"), QStringLiteral("bird")) +
            module(QStringLiteral("TestScale"), QStringLiteral("twig")));
    ORVANetwork network;
    ORVAModule* nest = network.createModule(QStringLiteral("Nest"));
    ORVAModule* bird = nest->module(QStringLiteral("bird"));
    QCOMPARE(network.lookupModule(QStringLiteral("Nest.bird")), bird);
    QCOMPARE(bird->field(QStringLiteral("parent:egg"))->stringValue(), QStringLiteral("3"));
    QCOMPARE(bird->field(QStringLiteral("parent:twig.factor")), nest->field(QStringLiteral("twig.factor")));
    QCOMPARE(bird->module(QStringLiteral("parent:twig")), nest->module(QStringLiteral("twig")));
    QVERIFY(!bird->hasField(QStringLiteral("parent:parent:egg")));
    QCOMPARE(bird->applicationMacro(), nest);
}

void TestModules::persistentInnerFieldsAreStored()
{
    defineMacro(
        QStringLiteral("Keeper"),
        QStringLiteral("Persistence { fields = \"twig.factor\" Module twig { fields = summand } }"),
        module(QStringLiteral("TestScale"), QStringLiteral("twig")));
    ORVANetwork network;
    ORVAModule* keeper = network.createModule(QStringLiteral("Keeper"));
    keeper->field(QStringLiteral("twig.factor"))->setStringValue(QStringLiteral("8"));
    keeper->field(QStringLiteral("twig.summand"))->setStringValue(QStringLiteral("9"));
    keeper->forceReload();
    ORVANetwork loaded;
    loaded.loadFromTree(network.storeToTree());
    for (ORVANetwork* each : {&network, &loaded}) {
        ORVAModule* twig = each->lookupModule(QStringLiteral("Keeper.twig"));
        QCOMPARE(twig->field(QStringLiteral("factor"))->stringValue(), QStringLiteral("8"));
        QCOMPARE(twig->field(QStringLiteral("summand"))->stringValue(), QStringLiteral("9"));
    }
}

void TestModules::scriptMayRemoveItsOwnModule()
{
    defineMacro(QStringLiteral("Suicidal"), QStringLiteral(R"(scriptOnly = yes
Interface { Parameters { Field go { type = trigger } } }
Commands {
  CommandHandler diary { type = qt class = Diary DLL = KXTestModules }
  FieldListener go { command = "qt:diary.vanish" }
})"));
    ORVANetwork network;
    const QPointer<ORVAModule> module = network.createModule(QStringLiteral("Suicidal"));
    Diary::entries.clear();
    module->field(QStringLiteral("go"))->touch();
    QCOMPARE(Diary::entries, QStringList({"Suicidal vanish", "Suicidal still here"}));
    QVERIFY(network.modules().isEmpty());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!module);
}

void TestModules::scriptMayReloadTheMacroAroundIt()
{
    defineMacro(QStringLiteral("Rebel"), QStringLiteral(R"(scriptOnly = yes
Interface { Parameters { Field go { type = trigger } } }
Commands {
  CommandHandler diary { type = qt class = Diary DLL = KXTestModules }
  FieldListener go { command = "qt:diary.reloadParent" }
})"));
    defineMacro(
        QStringLiteral("State"), QStringLiteral("comment = x"),
        module(QStringLiteral("Rebel"), QStringLiteral("rebel")));
    ORVANetwork network;
    ORVAModule* state = network.createModule(QStringLiteral("State"));
    const QPointer<ORVAModule> rebel = state->module(QStringLiteral("rebel"));
    Diary::entries.clear();
    rebel->field(QStringLiteral("go"))->touch();
    QCOMPARE(Diary::entries, QStringList({"Rebel reload", "Rebel still here"}));
    QVERIFY(state->module(QStringLiteral("rebel")) != rebel);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!rebel);
    QVERIFY(state->module(QStringLiteral("rebel")));
}

void TestModules::textsAreCollectedForTranslation()
{
    _environment->write(
        QStringLiteral("words.js"),
        QString::fromUtf8(
            "ctx.translate(\"Gr\u00f6\u00dfe\"); ctx.translate( 'a\\\\b' ); ctx.translate(\"Size\\n(mm)\")"));
    defineMacro(
        QStringLiteral("Polyglot"), QStringLiteral(R"(scriptOnly = yes
Commands { source = "%1" }
Window A { Field upperLimit { } Button go { title = x } Panel { module = "parent:Polyglot" window = A } })")
                                        .arg(_environment->path(QStringLiteral("words.js"))));
    ORVANetwork network;
    network.createModule(QStringLiteral("Polyglot"))->writeODLTranslationFile();
    const QString written = NetworkEnvironment::read(_environment->path(QStringLiteral("Polyglot.tmp")));
    for (const QString& line :
         {QString::fromUtf8("QT_TRANSLATE_NOOP(\"Polyglot\",\"Gr\u00f6\u00dfe\")\n"),
          QStringLiteral("QT_TRANSLATE_NOOP(\"Polyglot\",\"a\\\\b\")\n"),
          QStringLiteral("QT_TRANSLATE_NOOP(\"Polyglot\",\"Size\\n(mm)\")\n"),
          QStringLiteral("QT_TRANSLATE_NOOP(\"Polyglot\",\"Upper Limit\")\n")}) {
        QVERIFY2(written.contains(line), qPrintable(written));
    }
    NetworkEnvironment::takeMessages();
}

void TestModules::translatedItemsHaveTheirTitles()
{
    // What lrelease makes of "Slow" in the context German, translated as "Langsam".
    QFile translation(_environment->path(QStringLiteral("German_de.qm")));
    QVERIFY(translation.open(QIODevice::WriteOnly));
    translation.write(QByteArray::fromBase64(
        "PLhkGMrvnJXNIRy/YKG93acAAAACZGVCAAAACAAFo2cAAAAAaQAAAC0DAAAADgBMAGEAbgBnAHMAYQBtCAAAAAAG"
        "AAAABFNsb3cHAAAABkdlcm1hbgGIAAAAAgEB"));
    translation.close();
    orvaPrefs->setVariable(QStringLiteral("Locale"), QStringLiteral("de"));
    defineMacro(QStringLiteral("German"), QStringLiteral(R"(scriptOnly = yes
hasTranslation = yes
Interface { Parameters { Field mode { type = enum items { item slow { title = Slow } item fast { } } } } })"));
    ORVANetwork network;
    ORVAModule* const german = network.createModule(QStringLiteral("German"));
    auto* const mode = qobject_cast<ORVAEnumField*>(german->field(QStringLiteral("mode")));
    QCOMPARE(mode->titleForItem(QStringLiteral("slow")), QStringLiteral("Langsam"));
    german->reload();
    QCOMPARE(mode->titleForItem(QStringLiteral("slow")), QStringLiteral("Langsam"));

    // The translations of a macro are those of the modules inside, too.
    orvaPrefs->removeTranslator(QStringLiteral("German"));
    QVERIFY(translation.rename(_environment->path(QStringLiteral("Around_de.qm"))));
    defineMacro(
        QStringLiteral("Around"), QStringLiteral("hasTranslation = yes"),
        module(QStringLiteral("German"), QStringLiteral("inner")));
    ORVAModule* const around = network.createModule(QStringLiteral("Around"));
    auto* const inner = qobject_cast<ORVAEnumField*>(around->field(QStringLiteral("inner.mode")));
    QCOMPARE(inner->titleForItem(QStringLiteral("slow")), QStringLiteral("Langsam"));
}

void TestModules::delayedListenerRunsOnceForABurst()
{
    defineMacro(QStringLiteral("Listening"), QStringLiteral(R"(scriptOnly = yes
Interface { Parameters { Field a { type = int } Field b { type = int } } }
Commands {
  CommandHandler diary { type = qt class = Diary DLL = KXTestModules }
  FieldListener { listenField = a listenField = b command = "qt:diary.changed" callLater = yes init = yes }
  FieldListener a { command = "qt:diary.changed" }
})"));
    ORVANetwork network;
    Diary::entries.clear();
    ORVAModule* module = network.createModule(QStringLiteral("Listening"));
    QCOMPARE(Diary::entries.size(), 1);
    ORVAFieldListener* delayed = module->fieldListeners().first();
    ORVAFieldListener* immediate = module->fieldListeners().last();
    QSignalSpy calls(delayed, &ORVAFieldListener::fieldChanged);
    ORVAField* b = module->field(QStringLiteral("b"));
    for (int i = 0; i < 10; ++i) {
        module->field(QStringLiteral("a"))->touch();
        b->touch();
    }
    QCOMPARE(immediate->callCount(), 10);
    QCOMPARE(delayed->callCount(), 1);
    QCoreApplication::processEvents();
    QCOMPARE(delayed->callCount(), 2);
    QCOMPARE(calls.first().first().value<ORVAField*>(), b);
    QCOMPARE(Diary::entries.size(), 12);
}

void TestModules::windowsAreFoundByName()
{
    defineMacro(
        QStringLiteral("Windowed"), QStringLiteral("scriptOnly = yes\nWindow A { title = a }\nWindow B { title = b }"));
    ORVANetwork network;
    ORVAModule* windowed = network.createModule(QStringLiteral("Windowed"));
    const auto found = [](ORVAModule* module, const char* name) {
        const ORVATreePtr window = module->findWindowTreeWithName(QLatin1String(name));
        return window ? window->getValue() : QStringLiteral("none");
    };
    QCOMPARE(found(windowed, "_default"), QStringLiteral("A"));
    QCOMPARE(found(windowed, "B"), QStringLiteral("B"));
    QCOMPARE(found(windowed, "C"), QStringLiteral("none"));
    ORVAModule* scale = network.createModule(QStringLiteral("TestScale"));
    QCOMPARE(found(scale, ""), QStringLiteral("_automatic"));
    const ORVATreePtr panel = scale->findWindowTreeWithName(QStringLiteral("_automatic"));
    QCOMPARE(panel->getChild(0)->getChild(1)->getValue(), QStringLiteral("factor"));
    QVERIFY(!scale->showWindow(QStringLiteral("_default")));
}

void TestModules::filesBesideTheDefinition()
{
    defineMacro(QStringLiteral("Porter"), QStringLiteral(R"(scriptOnly = yes
Commands {
  CommandHandler diary { type = qt class = Diary DLL = KXTestModules }
  droppedFileCommand = "qt:diary.note"
})"));
    ORVANetwork network;
    ORVAModule* porter = network.createModule(QStringLiteral("Porter"));
    const QString image = _environment->path(QStringLiteral("data/a.tif"));
    QCOMPARE(porter->unexpandFilename(image), QStringLiteral("$(LOCAL)/data/a.tif"));
    QCOMPARE(porter->expandFilename(QStringLiteral("$(LOCAL)/data/a.tif")), image);
    QCOMPARE(porter->getHtmlHelpFile(), _environment->path(QStringLiteral("html/Porter.html")));
    QMenu menu;
    QCOMPARE(porter->fillRelatedFilesMenu(&menu), 2);
    QCOMPARE(menu.actions().first()->text(), QStringLiteral("Porter.def at line 1"));

    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(image), QUrl(QStringLiteral("mailto:nobody")), QUrl::fromLocalFile("/b.dcm")});
    QDropEvent drop(QPoint(), Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    Diary::entries.clear();
    porter->dropEvent(&drop);
    porter->call(QStringLiteral("qt:diary.note"), QVariantList{"called"});
    QCOMPARE(Diary::entries, QStringList({image, "/b.dcm", "called"}));
}

void TestModules::dependenciesOfModulesThatDeployEachOther()
{
    defineMacro(
        QStringLiteral("Ying"),
        QStringLiteral("scriptOnly = yes\nDeployment { module = Yang module = yang directory = /data }"));
    defineMacro(
        QStringLiteral("Yang"),
        QStringLiteral("scriptOnly = yes\nDeployment { module = Ying module = ying module = TestScale }"));
    ORVANetwork network;
    const auto dependency = network.createModule(QStringLiteral("Ying"))->getDependency();
    QCOMPARE(dependency[QStringLiteral("modules")].toStringList(), QStringList({"TestScale", "Yang", "Ying"}));
    QCOMPARE(dependency[QStringLiteral("dlls")].toStringList(), QStringList({"KXTestModules"}));
    QVERIFY(dependency[QStringLiteral("dirs")].toStringList().contains(QStringLiteral("/data")));
}

QTEST_MAIN(TestModules)
#include "TestModules.moc"
