/*
 * Checks a module that is both a scene-graph node and a kernel module. The node defined here
 * creates a TestScale and shows it, and one connector of it, through fields. The test registers
 * the node and its definition, then expects one ORVAModule with the fields of both sides, and
 * expects a value and a connection to survive storing and loading.
 */
#include "NetworkEnvironment.h"
#include "ORVAField.h"
#include "ORVAInventorModule.h"
#include "SoSFKXBase.h"
#include "SoSFKXConnector.h"

#include <Inventor/nodes/SoSubNode.h>

/// A scene-graph node that carries a kernel module, and one of its connectors.
class SoTestHybrid : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoTestHybrid);

public:
    static void initClass() { SO_NODE_INIT_CLASS(SoTestHybrid, SoNode, "Node"); }
    SoTestHybrid() : _module(KXCreateModuleFromName("TestScale"))
    {
        // Open Inventor needs this macro before fields are added. The kernel module exists by
        // then, as the initializer has made it.
        SO_NODE_CONSTRUCTOR(SoTestHybrid);
        SO_NODE_ADD_FIELD(outputKXModule, (nullptr));
        SO_NODE_ADD_FIELD(image, (nullptr));
        outputKXModule.setValue(_module);
        image.setValue(KXModuleGetField(_module, "input0"));
    }

    SoSFKXBase outputKXModule;
    SoSFKXConnector image;

private:
    // Private because nodes are counted by reference and delete themselves with the last one.
    ~SoTestHybrid() override { KXDeleteModule(_module); }

    void* _module;
};

SO_NODE_SOURCE(SoTestHybrid)

class TestHybridModule : public QObject
{
    Q_OBJECT

private slots:
    void showsTheFieldsOfBoth();
};

void TestHybridModule::showsTheFieldsOfBoth()
{
    const NetworkEnvironment environment;
    // The node's constructor creates its kernel module by name, so the library comes before any
    // node.
    QVERIFY(orvaPrefs->loadLibrary(QStringLiteral("KXTestModules")));
    SoTestHybrid::initClass();
    environment.define(
        QStringLiteral("hybrid.def"), QStringLiteral("InventorModule SoTestHybrid { hybridKXModule = yes }"));
    ORVANetwork network;
    ORVAModule* hybrid = network.createModule(QStringLiteral("SoTestHybrid"));
    QVERIFY(hybrid && hybrid->isValid());
    // Fields of the node come first, then those of the kernel module. Both "image" and "input0"
    // are listed, though they lead to the same connector.
    QCOMPARE(hybrid->inputs(), QStringList({"image", "input0"}));
    QCOMPARE(hybrid->outputs(), QStringList({"outputKXModule", "self", "output0"}));
    QVERIFY(hybrid->field(QStringLiteral("outputKXModule"))->isHidden());

    ORVAModule* source = network.createModule(QStringLiteral("TestFormula"));
    QVERIFY(hybrid->field(QStringLiteral("image"))->connectFrom(source->field(QStringLiteral("output0"))));
    // The node declares no such field, so this value belongs to the kernel side.
    hybrid->field(QStringLiteral("factor"))->setStringValue(QStringLiteral("6"));
    ORVANetwork loaded;
    loaded.loadFromTree(network.storeToTree());
    ORVAModule* copy = loaded.lookupModule(QStringLiteral("SoTestHybrid"));
    QCOMPARE(copy->field(QStringLiteral("factor"))->stringValue(), QStringLiteral("6"));
    // Holds only if the source module was restored as well.
    QVERIFY(copy->field(QStringLiteral("image"))->isConnected());
}

QTEST_MAIN(TestHybridModule)
#include "TestHybridModule.moc"
