#include "NetworkEnvironment.h"
#include "ORVAField.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"
#include "ORVAModuleGroup.h"
#include "ORVAUndoManager.h"

#include <QDir>
#include <QRandomGenerator>
#include <QSignalSpy>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

/// Networks as documents: edited, undone, copied, saved and loaded.
class TestNetworkDocument : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void staysTheSameThroughEditing();
    void undoRestoresRemovedModulesWithTheirConnections();
    void plainRemovalLeavesNoUndoSteps();
    void undoneModuleGetsFreeName();
    void keepsWhatMissingModulesHeld();
    void keepsWhatMacrosAroundMissingModulesHeld();
    void keepsWhatDamagedMacrosHeld_data();
    void keepsWhatDamagedMacrosHeld();
    void randomEditsAreUndoneAndRedone();
    void documentRunsTheScriptBesideIt();
    void refusesEveryCutOfAFile();
    void savedFileIsOldOrNewWhenKilled();
    void aFailedSaveSaysWhy();
    void refusesBadFiles_data();
    void refusesBadFiles();
    void refusesMacrosThatContainThemselves();
    void pastesUnderNewNames();
    void namesStayValidAndUnique();
    void keepsTextsOfAllLanguages();
    void watchListFollowsSavedNames();
    void groupsFollowTheirModules();
    void redrawsOnceForABurst();

private:
    /// Without the marks of what has no place at the moment.
    QString tree(ORVANetwork& network)
    {
        const ORVATreePtr root = network.storeToTree()->treeCopy();
        ORVATreeVector marks;
        root->findAllDown(marks, QStringLiteral("kept"));
        for (ORVATree* mark : marks) {
            root->findParentOfTree(mark)->remove(mark);
        }
        return root->writeToString();
    }
    static ORVAField* field(ORVANetwork& network, const QString& name)
    {
        bool caseWarning = false;
        bool deprecated = false;
        return network.lookupField(name, caseWarning, deprecated);
    }
    static bool connect(ORVANetwork& network, const QString& target, const QString& source)
    {
        return field(network, target)->connectFromUndoable(field(network, source));
    }
    /// Makes one undo step at most.
    static void editAtRandom(ORVANetwork& network, QRandomGenerator& random);
    /// A macro module around one module, with its first image in- and output and one parameter.
    void defineMacro(
        const QString& name, const QString& inner, const QString& input, const QString& output,
        const QString& parameter);

    std::unique_ptr<NetworkEnvironment> _environment;
};

void TestNetworkDocument::defineMacro(
    const QString& name, const QString& inner, const QString& input, const QString& output, const QString& parameter)
{
    ORVANetwork network;
    QVERIFY(network.createModule(inner));
    QVERIFY(network.saveToFile(_environment->path(name + QStringLiteral(".orva"))));
    const QString script = _environment->write(
        name + QStringLiteral(".script"), QStringLiteral("Interface {\n"
                                                         "  Inputs { Field image { internalName = %1.%2 } }\n"
                                                         "  Outputs { Field result { internalName = %1.%3 } }\n"
                                                         "  Parameters { Field amount { internalName = %1.%4 } }\n"
                                                         "}\n")
                                              .arg(inner, input, output, parameter));
    _environment->define(
        name + QStringLiteral(".def"),
        QStringLiteral("MacroModule %1 { externalDefinition = \"%2\" }\n").arg(name, script));
}

void TestNetworkDocument::initTestCase()
{
    _environment = std::make_unique<NetworkEnvironment>();
    _environment->define(
        QStringLiteral("scene.def"),
        QStringLiteral("InventorModule SoSeparator { genre = Other }\nInventorModule SoCube { genre = Other }\n"
                       "InventorModule SoMaterial { genre = Other }\n"
                       "KXModule MissingLibrary { class = NoSuchClass }\n"));
    defineMacro(
        QStringLiteral("Inner"), QStringLiteral("TestScale"), QStringLiteral("input0"), QStringLiteral("output0"),
        QStringLiteral("factor"));
    defineMacro(
        QStringLiteral("Middle"), QStringLiteral("Inner"), QStringLiteral("image"), QStringLiteral("result"),
        QStringLiteral("amount"));
    defineMacro(
        QStringLiteral("Outer"), QStringLiteral("Middle"), QStringLiteral("image"), QStringLiteral("result"),
        QStringLiteral("amount"));
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::staysTheSameThroughEditing()
{
    ORVANetwork network;
    const QString empty = tree(network);
    network.createModule(QStringLiteral("TestFormula"));
    network.createModule(QStringLiteral("Outer"));
    network.createModule(QStringLiteral("TestSum"));
    network.createModule(QStringLiteral("SoSeparator"));
    network.createModule(QStringLiteral("SoMaterial"));
    network.createModule(QStringLiteral("SoCube"));
    QVERIFY(connect(network, QStringLiteral("Outer.image"), QStringLiteral("TestFormula.output0")));
    QVERIFY(connect(network, QStringLiteral("TestSum.input0"), QStringLiteral("Outer.result")));
    QVERIFY(connect(network, QStringLiteral("TestSum.input1"), QStringLiteral("TestFormula.output0")));
    auto* group = qobject_cast<ORVAInventorModule*>(network.lookupModule(QStringLiteral("SoSeparator")));
    group->addChild(field(network, QStringLiteral("SoCube.self")));
    group->addChildAtIndex(field(network, QStringLiteral("SoMaterial.self")), 0);
    network.lookupModule(QStringLiteral("TestFormula"))->setName(QStringLiteral("phantom"));
    ORVAField* amount = field(network, QStringLiteral("Outer.amount"));
    amount->owner()->fieldSetStringValueUndoable(amount, QStringLiteral("7"));
    const QString unconnected = tree(network);
    QVERIFY(connect(network, QStringLiteral("SoMaterial.shininess"), QStringLiteral("SoMaterial.transparency")));
    network.undo();
    QCOMPARE(tree(network), unconnected);
    network.redo();

    // Three networks deep.
    QCOMPARE(field(network, QStringLiteral("Outer.Middle.Inner.TestScale.factor"))->stringValue(), QStringLiteral("7"));
    const QString edited = tree(network);
    QVERIFY2(
        edited.contains(QStringLiteral("SoSeparator.children = \"SoMaterial.self SoCube.self\"")), qPrintable(edited));

    while (network.undoManager()->canUndo()) {
        network.undo();
    }
    QCOMPARE(tree(network), empty);
    while (network.undoManager()->canRedo()) {
        network.redo();
    }
    QCOMPARE(tree(network), edited);

    const QString file = _environment->path(QStringLiteral("edited.orva"));
    QVERIFY(network.saveToFile(file));
    ORVANetwork loaded;
    QVERIFY(loaded.loadFromFile(file));
    QCOMPARE(tree(loaded), edited);
    QVERIFY(!loaded.undoManager()->hasChanged());

    loaded.selectAll();
    loaded.copySelection();
    ORVANetwork pasted;
    pasted.pasteSelection();
    QCOMPARE(tree(pasted).size(), edited.size());
    QCOMPARE(pasted.selectedModules().size(), 6);
    pasted.undo();
    QCOMPARE(tree(pasted), empty);
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestNetworkDocument::undoRestoresRemovedModulesWithTheirConnections()
{
    ORVANetwork network;
    for (const char* type : {"TestFormula", "TestScale", "TestSum"}) {
        network.createModule(QLatin1String(type));
    }
    connect(network, QStringLiteral("TestScale.input0"), QStringLiteral("TestFormula.output0"));
    connect(network, QStringLiteral("TestSum.input0"), QStringLiteral("TestScale.output0"));

    network.removeModuleUndoable(network.lookupModule(QStringLiteral("TestScale")));
    QVERIFY(!network.lookupModule(QStringLiteral("TestScale")));
    network.undo();
    QVERIFY(field(network, QStringLiteral("TestScale.input0"))->isConnected());
    QVERIFY(field(network, QStringLiteral("TestSum.input0"))->isConnected());
    QCOMPARE(network.modules().first()->name(), QStringLiteral("TestScale"));

    // A connection that takes the place of another one.
    network.undoManager()->openGroup();
    connect(network, QStringLiteral("TestSum.input0"), QStringLiteral("TestFormula.output0"));
    network.undoManager()->closeGroup();
    network.undo();
    QCOMPARE(
        field(network, QStringLiteral("TestSum.input0"))->connectedField(),
        field(network, QStringLiteral("TestScale.output0")));

    network.selectAll();
    const QString before = tree(network);
    network.removeSelection();
    QVERIFY(network.modules().isEmpty());
    network.undo();
    QCOMPARE(tree(network), before);
}

void TestNetworkDocument::plainRemovalLeavesNoUndoSteps()
{
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"));
    const QPointer<ORVAModule> scale = network.createModule(QStringLiteral("TestScale"));
    connect(network, QStringLiteral("TestScale.input0"), QStringLiteral("TestFormula.output0"));
    network.removeModule(scale);
    QVERIFY2(scale, "a script of the module may still be running");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!scale);
    // Of the three steps made before, two belong to the dead module and do nothing.
    while (network.undoManager()->canUndo()) {
        network.undo();
    }
    QVERIFY(network.modules().isEmpty());
    while (network.undoManager()->canRedo()) {
        network.redo();
    }
    QCOMPARE(network.modules().size(), 1);
}

void TestNetworkDocument::undoneModuleGetsFreeName()
{
    ORVANetwork network;
    ORVAModule* first = network.createModule(QStringLiteral("TestScale"));
    network.removeModuleUndoable(first);
    network.undoManager()->setEnabled(false);
    ORVAModule* second = network.createModule(QStringLiteral("TestScale"));
    network.undoManager()->setEnabled(true);
    network.undo();
    QCOMPARE(network.lookupModule(QStringLiteral("TestScale")), second);
    QCOMPARE(network.lookupModule(QStringLiteral("TestScale1")), first);
    network.removeModule(first);
    QCOMPARE(network.lookupModule(QStringLiteral("TestScale")), second);
}

void TestNetworkDocument::keepsWhatMissingModulesHeld()
{
    // As another machine saved it that has all module libraries.
    const QString file = _environment->write(QStringLiteral("missing.orva"), QStringLiteral(R"(// ODL v1 utf8
network  {
  watchlist  {
    field = lost.level
  }
}
module TypeNobodyHas {
  internal  {
    frame = "10 20 30 40"
    secret = inside
  }
  fields  {
    instanceName = lost
    level 5 {
      ignore = 1
    }
  }
}
module MissingLibrary {
  internal  {
    frame = "1 2 3 4"
  }
  fields  {
    instanceName = noLibrary
    radius = 12
  }
}
module SoSeparator {
  internal  {
    frame = "0 0 0 0"
  }
  fields  {
    instanceName = root
    renderCaching = AUTO
    boundingBoxCaching = AUTO
    renderCulling = AUTO
    pickCulling = AUTO
  }
}
module SoCube {
  internal  {
    frame = "0 0 0 0"
  }
  fields  {
    instanceName = cube
    width = 2
    height = 2
    depth = 2
  }
}
connections  {
  lost.input = noLibrary.output
  noLibrary.children = "cube.self lost.self"
  root.children = "lost.self cube.self noLibrary.self"
}
)"));
    ORVANetwork network;
    QVERIFY(network.loadFromFile(file));
    QVERIFY(network.hasInvalidModules());
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("TypeNobodyHas")));
    const QString again = _environment->path(QStringLiteral("missing2.orva"));
    QVERIFY(network.saveToFile(again));
    QString saved = NetworkEnvironment::read(again);
    QCOMPARE(saved, NetworkEnvironment::read(file));

    // Moved, renamed and copied they keep it as well.
    ORVAModule* lost = network.lookupModule(QStringLiteral("lost"));
    lost->setFrameTopLeft(5, 6);
    lost->setName(QStringLiteral("found"));
    network.selectAll();
    network.copySelection();
    ORVANetwork copy;
    copy.pasteSelection();
    saved = tree(copy);
    for (const char* text :
         {"frame = \"5 6 30 40\"", "secret = inside", "level 5 {",
          "root.children = \"found.self cube.self noLibrary.self\"", "found.input = noLibrary.output"}) {
        QVERIFY2(saved.contains(QLatin1String(text)), text);
    }
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::keepsWhatMacrosAroundMissingModulesHeld()
{
    {
        const QString file = _environment->write(QStringLiteral("own.orva"), QStringLiteral(R"(network {}
            module TypeNobodyHas { fields { instanceName = lost } }
            module SoCube { fields { instanceName = a } }
            module SoCube { fields { instanceName = b } }
            connections { b.width = lost.size })"));
        ORVANetwork network;
        QVERIFY(network.loadFromFile(file));
        QTest::qWait(20);
        field(network, QStringLiteral("a.height"))->setIgnored(true);
        QVERIFY(connect(network, QStringLiteral("b.width"), QStringLiteral("a.width")));
        QVERIFY(network.saveToFile(file));
        QVERIFY(!network.hasFileChanged());
        ORVANetwork again;
        QVERIFY(again.loadFromFile(file));
        QCOMPARE(tree(again).count(QStringLiteral("b.width")), 1);
        QVERIFY(field(again, QStringLiteral("b.width"))->isConnected());
        QVERIFY(field(again, QStringLiteral("a.height"))->isIgnored());
        NetworkEnvironment::takeMessages();
    }
    const auto defineCore = [this](const QString& className) {
        _environment->define(
            QStringLiteral("core.def"),
            QStringLiteral("KXModule Core { class = %1 DLL = KXTestModules }").arg(className));
    };
    defineCore(QStringLiteral("TestScale"));
    defineMacro(
        QStringLiteral("Shell"), QStringLiteral("Core"), QStringLiteral("input0"), QStringLiteral("output0"),
        QStringLiteral("factor"));
    defineMacro(
        QStringLiteral("Crate"), QStringLiteral("Shell"), QStringLiteral("image"), QStringLiteral("result"),
        QStringLiteral("amount"));
    ORVANetwork whole;
    for (const char* type : {"TestFormula", "Crate", "TestSum"}) {
        whole.createModule(QLatin1String(type));
    }
    QVERIFY(connect(whole, QStringLiteral("Crate.image"), QStringLiteral("TestFormula.output0")));
    QVERIFY(connect(whole, QStringLiteral("TestSum.input0"), QStringLiteral("Crate.result")));
    field(whole, QStringLiteral("Crate.amount"))->setStringValue(QStringLiteral("7"));
    whole.insertWatchField(field(whole, QStringLiteral("Crate.amount")));

    defineCore(QStringLiteral("NoSuchClass"));
    ORVANetwork network;
    network.loadFromTree(whole.storeToTree());
    QVERIFY(!field(network, QStringLiteral("Crate.amount")));
    QCOMPARE(tree(network), tree(whole));

    // The library is installed while the document is open.
    defineCore(QStringLiteral("TestScale"));
    network.reloadAllModules();
    QCOMPARE(field(network, QStringLiteral("Crate.Shell.Core.factor"))->stringValue(), QStringLiteral("7"));
    QVERIFY(field(network, QStringLiteral("Crate.image"))->isConnected());
    QVERIFY(field(network, QStringLiteral("TestSum.input0"))->isConnected());
    QCOMPARE(tree(network), tree(whole));
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::keepsWhatDamagedMacrosHeld_data()
{
    QTest::addColumn<QString>("file");
    QTest::addColumn<QString>("damaged");
    QTest::newRow("network missing") << "Frail.orva" << QString();
    QTest::newRow("network cut off") << "Frail.orva"
                                     << "network {} module";
    QTest::newRow("script missing") << "Frail.script" << QString();
    QTest::newRow("script without a brace") << "Frail.script"
                                            << "Interface { Inputs { Parameters { Field own { type = Int } } }";
    QTest::newRow("misspelled tags") << "Frail.script"
                                     << "Interface { Outputs { Feild scene { internalName = cube.self } } Parameters { "
                                        "Feild own { type = Int } } } Persistence { feilds = cube.depth }";
    QTest::newRow("misspelled names") << "Frail.script"
                                      << "Interface { Outputs { Field scen { internalName = cube.self } } Parameters { "
                                         "Field onw { type = Int } Field size { internalName = cub.width } } }";
    QTest::newRow("another type") << "Frail.script"
                                  << "Interface { Outputs { Field scene { type = Image } } Parameters { Field own { "
                                     "type = String } } }";
}

void TestNetworkDocument::keepsWhatDamagedMacrosHeld()
{
    QFETCH(QString, file);
    QFETCH(QString, damaged);
    _environment->write(
        QStringLiteral("Frail.orva"),
        QStringLiteral("network {} module SoCube { fields { instanceName = cube } } connections {}"));
    _environment->write(QStringLiteral("Frail.script"), QStringLiteral(R"(
        Interface {
            Outputs { Field scene { internalName = cube.self } }
            Parameters { Field own { type = Int } Field size { internalName = cube.width } }
        }
        Persistence { fields = cube.depth })"));
    const QString outer = _environment->write(QStringLiteral("frailOuter.orva"), QStringLiteral(R"(network {}
        module Frail { fields { instanceName = frail own = 3 size = 7 } internalFields { cube.depth = 9 } }
        module SoCube { fields { instanceName = left height = 7 } }
        module SoCube { fields { instanceName = right } }
        module SoSeparator { fields { instanceName = root } }
        connections { frail.size = left.height right.width = frail.size root.children = "left.self frail.scene right.self" })"));
    const auto lines = [this](ORVANetwork& network) {
        QStringList all = tree(network).split(QLatin1Char('\n'));
        all.sort();
        return all;
    };
    ORVANetwork reloaded;
    QVERIFY(reloaded.loadFromFile(outer));
    const QStringList whole = lines(reloaded);

    const QString sound = NetworkEnvironment::read(_environment->path(file));
    _environment->write(file, damaged);
    QVERIFY(!damaged.isNull() || QFile::remove(_environment->path(file)));
    reloaded.reloadAllModules();
    reloaded.reloadAllModules();
    QVERIFY(!field(reloaded, QStringLiteral("frail.size")));
    ORVANetwork loaded;
    loaded.setFilename(outer);
    NetworkEnvironment::takeMessages();
    loaded.loadFromTree(reloaded.storeToTree());
    // The reload has told nobody.
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("cant restore connection")));
    ORVANetwork pasted;
    pasted.setFilename(outer);
    reloaded.selectAll();
    reloaded.copySelection();
    pasted.pasteSelection();
    const QList<ORVANetwork*> networks = {&reloaded, &loaded, &pasted};
    for (ORVANetwork* network : networks) {
        // What a misspelled name has made is there as well.
        const QStringList now = lines(*network);
        for (const QString& line : whole) {
            QVERIFY2(now.count(line) >= whole.count(line), qPrintable(line));
        }
    }

    ORVANetwork rewired;
    rewired.setFilename(outer);
    rewired.loadFromTree(reloaded.storeToTree());
    QVERIFY(field(rewired, QStringLiteral("right.width"))->connectFrom(field(rewired, QStringLiteral("left.height"))));

    _environment->write(file, sound);
    rewired.reloadAllModules();
    QCOMPARE(
        field(rewired, QStringLiteral("right.width"))->connectedField(), field(rewired, QStringLiteral("left.height")));
    for (ORVANetwork* network : networks) {
        network->reloadAllModules();
        QCOMPARE(lines(*network), whole);
        if (network->hasInvalidModules()) {
            // Its type was unknown when it was made.
            continue;
        }
        QCOMPARE(field(*network, QStringLiteral("frail.cube.depth"))->stringValue(), QStringLiteral("9"));
        QVERIFY(field(*network, QStringLiteral("right.width"))->isConnected());
        QCOMPARE(field(*network, QStringLiteral("frail.scene"))->outputCount(), 1);
    }
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::aFailedSaveSaysWhy()
{
    /// Makes the very last step fail, by putting a folder in the place of the file.
    class Saboteur : public ORVAMacroModule
    {
    public:
        using ORVAMacroModule::ORVAMacroModule;
        void storeMacroModulePersistentFields(ORVATree*) override { QDir().mkpath(file + QStringLiteral("/inside")); }
        QString file;
    };
    ORVANetwork network;
    auto* const saboteur = new Saboteur(&network);
    saboteur->file = _environment->path(QStringLiteral("blocked.orva"));
    network.addModule(saboteur, true);
    QVERIFY(!network.saveToFile(saboteur->file));
    QVERIFY(!network.saveError().isEmpty());
}

void TestNetworkDocument::editAtRandom(ORVANetwork& network, QRandomGenerator& random)
{
    const auto any = [&random](const auto& list) { return list.at(random.bounded(list.size())); };
    const auto isScene = [](ORVAModule* module) { return module->inherits("ORVAInventorModule"); };
    const int edit = network.modules().size() < 3 ? 0 : random.bounded(12);
    if (edit < 2) {
        network.createModule(any(QStringList{"SoSeparator", "SoCube", "SoCube", "TestScale", "Outer"}));
        return;
    }
    ORVAModule* module = any(network.modules());
    ORVAModule* other = any(network.modules());
    if (edit < 9 && !module->inputFields().isEmpty()) {
        ORVAField* input = any(module->inputFields());
        ORVAField* output = other->outputFields().first();
        if (input->isConnected()) {
            input->disconnectUndoable();
        } else if (other->name() < module->name() && isScene(module) == isScene(other)) {
            // The order of the names keeps loops out.
            input->connectFromUndoable(output);
        }
    } else if (edit == 9) {
        network.removeModuleUndoable(module);
    } else if (edit == 10) {
        network.selectSingleModule(module);
        other->setSelected(true);
        random.bounded(2) ? network.cloneSelection() : network.cutSelection();
    } else if (ORVAField* number = module->lookupField(any(QStringList{"factor", "amount", "width"}))) {
        module->fieldSetStringValueUndoable(number, QString::number(random.bounded(9)));
    }
}

void TestNetworkDocument::randomEditsAreUndoneAndRedone()
{
    // Modules come back at the front of the list, so their order is left out.
    const auto state = [](ORVANetwork& network) {
        QStringList entries;
        const ORVATreePtr root = network.storeToTree();
        for (const ORVATree* entry : root->children()) {
            if (entry->getName() == QLatin1String("module")) {
                entries += entry->writeToString();
            }
        }
        for (const ORVATree* entry : root->findLocal(QStringLiteral("connections"))->children()) {
            entries += entry->getName() + QLatin1Char('=') + entry->getValue();
        }
        entries.sort();
        return entries;
    };
    for (quint32 seed = 0; seed < 20; ++seed) {
        QRandomGenerator random(seed);
        ORVANetwork network;
        ORVAUndoManager* history = network.undoManager();
        history->setMaxUndoStack(-1);
        QList<QStringList> states = {state(network)};
        for (int i = 0; i < 150; ++i) {
            history->setAutoSaved();
            editAtRandom(network, random);
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            if (!history->isAutoSaveValid()) {
                states.append(state(network));
            }
        }
        for (const bool back : {true, false, true}) {
            for (int i = 1; i < states.size(); ++i) {
                back ? network.undo() : network.redo();
                QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                QCOMPARE(state(network), states.at(back ? states.size() - 1 - i : i));
            }
        }
    }
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestNetworkDocument::documentRunsTheScriptBesideIt()
{
    _environment->write(
        QStringLiteral("my study.script"),
        QStringLiteral("Interface { Parameters { Field amount { internalName = TestScale.factor } } }"));
    ORVANetwork network;
    network.createModule(QStringLiteral("TestScale"));
    network.setFilename(_environment->path(QStringLiteral("my study.orva")));
    ORVAMacroModule document(nullptr);
    document.setInnerNetwork(&network);
    document.forceReload();
    QVERIFY(document.hasField(QStringLiteral("amount")));
    network.setFilename(_environment->path(QStringLiteral("my other study.orva")));
    QCOMPARE(document.name(), QStringLiteral("my other study"));
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestNetworkDocument::savedFileIsOldOrNewWhenKilled()
{
    const QString file = _environment->path(QStringLiteral("killed.orva"));
    ORVANetwork network;
    for (int i = 0; i < 20; ++i) {
        network.createModule(QStringLiteral("TestFormula"));
    }
    QVERIFY(network.saveToFile(file));
    const QString first = NetworkEnvironment::read(file);
    network.modules().first()->setFrame(QRect(1, 2, 3, 4));
    const QString second =
        QString(first).replace(first.indexOf(QStringLiteral("0 0 0 0")), 7, QStringLiteral("1 2 3 4"));

    QSet<QString> seen;
    // Every save waits for the disk, so the long trial is run by hand: ORVANE_KILLS=500.
    const int kills = qMax(50, qEnvironmentVariableIntValue("ORVANE_KILLS"));
    for (int i = 0; i < kills; ++i) {
        int started[2] = {};
        QCOMPARE(pipe(started), 0);
        const pid_t saver = fork();
        QVERIFY(saver >= 0);
        if (saver == 0) {
            // The moments that count lie behind the first save, however busy the machine is.
            for (int round = i;; ++round) {
                network.modules().first()->setFrame(round % 2 ? QRect(1, 2, 3, 4) : QRect());
                network.saveToFile(file);
                if (round == i) {
                    close(started[1]);
                }
            }
        }
        close(started[1]);
        char nothing = 0;
        QCOMPARE(read(started[0], &nothing, 1), 0);
        close(started[0]);
        usleep(QRandomGenerator::global()->bounded(3000));
        kill(saver, SIGKILL);
        waitpid(saver, nullptr, 0);
        seen.insert(NetworkEnvironment::read(file));
    }
    QCOMPARE(seen, QSet<QString>({first, second}));
}

void TestNetworkDocument::refusesEveryCutOfAFile()
{
    ORVANetwork whole;
    whole.createModule(QStringLiteral("TestFormula"));
    whole.createModule(QStringLiteral("TestScale"));
    connect(whole, QStringLiteral("TestScale.input0"), QStringLiteral("TestFormula.output0"));
    const QString file = _environment->path(QStringLiteral("cut.orva"));
    QVERIFY(whole.saveToFile(file));
    const QString text = NetworkEnvironment::read(file).trimmed();
    for (int length = text.indexOf(QStringLiteral("network")) + 1; length < text.size(); ++length) {
        _environment->write(QStringLiteral("cut.orva"), text.left(length));
        ORVANetwork network;
        QVERIFY2(!network.loadFromFile(file), qPrintable(text.left(length).right(60)));
    }
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::refusesBadFiles_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<bool>("loads");
    QTest::addColumn<QString>("message");
    const QString module = QStringLiteral("module %1 { fields { instanceName = x } }\nconnections = \"\"\n");
    const QString saved = QStringLiteral("network { watchlist = \"\" }\n") + module.arg(QStringLiteral("TestScale"));

    QTest::newRow("half a file") << saved.left(60) << false << "damaged or incomplete";
    QTest::newRow("cut between two entries") << saved.section('\n', 0, 1) << false << "damaged or incomplete";
    QTest::newRow("a definition") << "MacroModule x { scriptOnly = yes }\n" << false << "damaged or incomplete";
    QTest::newRow("path upwards") << module.arg(QStringLiteral("\"../../evil\"")) << true << "may not name a path";
    QTest::newRow("absolute script") << module.arg(QStringLiteral("/tmp/evil.script")) << true << "may not name a path";
    QTest::newRow("script beside it") << module.arg(QStringLiteral("evil.script")) << true << "may not name a path";
}

void TestNetworkDocument::refusesBadFiles()
{
    QFETCH(QString, text);
    QFETCH(bool, loads);
    QFETCH(QString, message);
    _environment->write(QStringLiteral("evil.script"), QStringLiteral("scriptOnly = yes"));
    const QString file = _environment->write(QStringLiteral("bad.orva"), text);

    ORVANetwork network;
    NetworkEnvironment::takeMessages();
    QCOMPARE(network.loadFromFile(file), loads);
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
    if (loads) {
        QVERIFY(network.modules().isEmpty());
    } else {
        // Nothing may be saved over the damaged file by itself.
        QCOMPARE(network.filename(), QString());
        QVERIFY(network.undoManager()->hasChanged());
    }
}

void TestNetworkDocument::refusesMacrosThatContainThemselves()
{
    // By its name in the database, and by the local script that another type name leads to.
    const QString inner = QStringLiteral("module %1 { fields { instanceName = again } }\nconnections = \"\"\n");
    _environment->write(QStringLiteral("Snake.orva"), inner.arg(QStringLiteral("Snake")));
    const QString script = _environment->write(QStringLiteral("Snake.script"), QStringLiteral("comment = x\n"));
    _environment->define(
        QStringLiteral("Snake.def"), QStringLiteral("MacroModule Snake { externalDefinition = \"%1\" }").arg(script));
    _environment->write(QStringLiteral("Ring.orva"), inner.arg(QStringLiteral("Ring")));
    const QString ring = _environment->write(QStringLiteral("Ring.script"), QStringLiteral("comment = x\n"));

    for (const QString& type : {QStringLiteral("Snake"), ring}) {
        ORVANetwork network;
        NetworkEnvironment::takeMessages();
        ORVAModule* macro = network.createModule(type);
        QVERIFY(macro && macro->isValid());
        QVERIFY(macro->network()->modules().isEmpty());
        const QString messages = NetworkEnvironment::takeMessages();
        QVERIFY2(messages.contains(QStringLiteral("Tried to create MacroModule recursively")), qPrintable(messages));
        QVERIFY(messages.contains(QStringLiteral("creation stack: %1(").arg(macro->type())));
    }
}

void TestNetworkDocument::pastesUnderNewNames()
{
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"));
    network.createModule(QStringLiteral("TestScale"));
    connect(network, QStringLiteral("TestScale.input0"), QStringLiteral("TestFormula.output0"));
    network.selectAll();
    network.cloneSelection();
    QCOMPARE(network.modules().size(), 4);
    ORVAField* input = field(network, QStringLiteral("TestScale1.input0"));
    QCOMPARE(input->connectedField(), field(network, QStringLiteral("TestFormula1.output0")));
    QCOMPARE(network.lookupModule(QStringLiteral("TestScale1"))->frame().topLeft(), QPoint(16, 16));
    network.undo();
    QCOMPARE(network.modules().size(), 2);

    // Type names with a number up to 19, then numbers that never come again.
    QSet<QString> names;
    for (int i = 0; i < 30; ++i) {
        names.insert(network.createModule(QStringLiteral("TestScale"))->name());
    }
    QCOMPARE(names.size(), 30);
    QVERIFY(names.contains(QStringLiteral("TestScale19")));
}

void TestNetworkDocument::namesStayValidAndUnique()
{
    ORVANetwork network;
    ORVAModule* first = network.createModule(QStringLiteral("TestScale"));
    ORVAModule* second = network.createModule(QStringLiteral("TestScale"));
    const QSignalSpy renamed(first, &ORVAModule::moduleInstanceNameChanged);
    first->setName(QStringLiteral("left"));
    first->field(QStringLiteral("instanceName"))->setStringValue(QStringLiteral("right"));
    QCOMPARE(renamed.size(), 2);
    QCOMPARE(first->getDrawText(), QStringLiteral("right\nTestScale"));
    QCOMPARE(second->getDrawText(), QStringLiteral("TestScale1"));

    // Nobody is there to be asked.
    second->setName(QStringLiteral("right"));
    QCOMPARE(second->name(), QStringLiteral("right1"));
    second->setName(QStringLiteral("left lung"));
    QCOMPARE(second->name(), QStringLiteral("left_lung"));
    QCOMPARE(second->field(QStringLiteral("instanceName"))->stringValue(), second->name());
    QCOMPARE(network.lookupModule(QStringLiteral("left_lung")), second);
    QVERIFY(!network.lookupModule(QStringLiteral("right1")));
    network.undo();
    network.undo();
    QCOMPARE(second->name(), QStringLiteral("TestScale1"));
    NetworkEnvironment::takeMessages();
}

void TestNetworkDocument::keepsTextsOfAllLanguages()
{
    const QString text = QString::fromUtf8("L\u00e4sion \u80ba \"x\" \\ {\n  $(HOME) // end");
    const QString file = _environment->path(QStringLiteral("texts.orva"));
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFields"))->field(QStringLiteral("string"))->setStringValue(text);
    QVERIFY(network.saveToFile(file));
    ORVANetwork loaded;
    QVERIFY(loaded.loadFromFile(file));
    QCOMPARE(field(loaded, QStringLiteral("TestFields.string"))->stringValue(), text);
}

void TestNetworkDocument::watchListFollowsSavedNames()
{
    ORVANetwork saved;
    saved.createModule(QStringLiteral("TestScale"));
    saved.insertWatchField(field(saved, QStringLiteral("TestScale.factor")));
    ORVANetwork network;
    ORVAModule* resident = network.createModule(QStringLiteral("TestScale"));
    const QSignalSpy changes(&network, &ORVANetwork::watchListChanged);
    network.loadFromTree(saved.storeToTree());
    QCOMPARE(network.fieldWatchList().size(), 1);
    QVERIFY(network.fieldWatchList().first()->owner() != resident);
    QCOMPARE(changes.size(), 1);

    network.removeModule(network.modules().last());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!tree(network).contains(QStringLiteral("field =")));
}

void TestNetworkDocument::groupsFollowTheirModules()
{
    ORVANetwork network;
    ORVAModule* module = network.createModule(QStringLiteral("TestScale"));
    ORVAModuleGroup* views = network.appendModuleGroup(QStringLiteral("views"));
    ORVAModuleGroup* data = network.appendModuleGroup(QStringLiteral("data"));
    const QSignalSpy emptied(views, &ORVAModuleGroup::gotEmpty);
    views->addModule(module);
    data->addModule(module);
    QCOMPARE(emptied.size(), 1);
    QCOMPARE(module->group(), data);
    network.removeModuleUndoable(module);
    QVERIFY(data->modules().isEmpty());
    network.undo();
    QVERIFY(data->containsModule(module));
}

void TestNetworkDocument::redrawsOnceForABurst()
{
    ORVANetwork network;
    QSignalSpy redraws(&network, &ORVANetwork::needsRedraw);
    network.selectAll();
    QTest::qWait(250);
    QCOMPARE(redraws.size(), 0);
    network.createVisuals();
    network.createModule(QStringLiteral("TestScale"));
    network.selectAll();
    network.translateSelection(QPoint(1, 1));
    QTRY_COMPARE(redraws.size(), 1);
    QTest::qWait(250);
    QCOMPARE(redraws.size(), 1);
    network.modules()[0]->setFrameCenter(5, 5);
    QTRY_COMPARE(redraws.size(), 2);
}

QTEST_MAIN(TestNetworkDocument)
#include "TestNetworkDocument.moc"
