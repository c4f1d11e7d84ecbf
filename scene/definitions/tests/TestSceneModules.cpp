#include "NetworkEnvironment.h"
#include "ORVAInventorModule.h"
#include "ORVASoNodeField.h"

/// The modules that the build makes of the scene graph's nodes and engines.
class TestSceneModules : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void allCanBeCreatedSavedAndLoaded();
    void writtenChildrenStayBesideInputs();
    void sceneIsAssembled();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
};

void TestSceneModules::initTestCase()
{
    _environment = std::make_unique<NetworkEnvironment>();
    _environment->define(
        QStringLiteral("nodes.def"),
        NetworkEnvironment::read(QString::fromLocal8Bit(buildFolder()) + "/OrvaModules/std/scene/nodes.def"));
}

void TestSceneModules::allCanBeCreatedSavedAndLoaded()
{
    ORVANetwork network;
    ORVAField* const cone = network.createModule(QStringLiteral("SoCone"))->field(QStringLiteral("self"));
    int numModules = 0;
    const QStringList names = ORVAModuleDatabase::self()->getAllModules(true).keys();
    for (const QString& name : names) {
        if (!name.startsWith(QLatin1String("So"))) {
            continue;
        }
        NetworkEnvironment::takeMessages();
        ORVAModule* module = network.createModule(name);
        QVERIFY2(module && module->isValid(), qPrintable(name));
        QCOMPARE(NetworkEnvironment::takeMessages(), QString());
        if (auto* group = qobject_cast<ORVAInventorModule*>(module); group && group->isGroup()) {
            group->addChild(cone);
        }
        ++numModules;
    }
    QVERIFY2(numModules > 200, qPrintable(QString::number(numModules)));

    const QString first = _environment->path(QStringLiteral("first.orva"));
    const QString second = _environment->path(QStringLiteral("second.orva"));
    QVERIFY(network.saveToFile(first));
    ORVANetwork loaded;
    QVERIFY(loaded.loadFromFile(first));
    QVERIFY(loaded.saveToFile(second));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(!messages.contains(QLatin1String("Error")), qPrintable(messages));
    // A manipulator takes its plane through a rotation.
    const QRegularExpression roundingError(QStringLiteral("-?[0-9.]+e-07"));
    const auto textOf = [&](const QString& file) { return NetworkEnvironment::read(file).replace(roundingError, "0"); };
    QCOMPARE(textOf(second).split('\n'), textOf(first).split('\n'));
}

/// The file is an older one, which holds a copy of the input, too. A written child has the name of the input.
void TestSceneModules::writtenChildrenStayBesideInputs()
{
    const QString file = _environment->write(
        QStringLiteral("children.orva"),
        "network {}\n"
        "module SoCone { fields { instanceName = cone } }\n"
        "module SoVRMLGroup { fields { instanceName = mixed\n"
        "    children = \"[ DEF cone Cone { }, DEF cone Sphere { } ]\" } }\n"
        "module SoVRMLGroup { fields { instanceName = written children = \"Sphere { }\" } }\n"
        "connections { mixed.children = cone.self }\n");
    for (int i = 0; i < 2; ++i) {
        ORVANetwork network;
        QVERIFY(network.loadFromFile(file));
        void* const mixed = network.lookupModule(QStringLiteral("mixed"))->internalModule();
        QCOMPARE(InvGroupGetNumChildren(mixed), 2);
        QCOMPARE(InvNodeGetType(InvGroupGetChildAtIndex(mixed, 1)), "Sphere");
        QCOMPARE(InvGroupGetNumChildren(network.lookupModule(QStringLiteral("written"))->internalModule()), 1);
        QVERIFY(network.saveToFile(file));
        QVERIFY(!NetworkEnvironment::read(file).contains("DEF cone Cone"));
    }
}

void TestSceneModules::sceneIsAssembled()
{
    ORVANetwork network;
    auto* viewer = qobject_cast<ORVAInventorModule*>(network.createModule(QStringLiteral("SoExaminerViewer")));
    QVERIFY(viewer && viewer->isGroup());
    for (const char* name : {"SoMaterial", "SoCone"}) {
        viewer->addChild(network.createModule(QLatin1String(name))->field(QStringLiteral("self")));
    }
    void* node = viewer->internalModule();
    QCOMPARE(InvGroupGetNumChildren(node), 2);
    QCOMPARE(InvNodeGetType(InvGroupGetChildAtIndex(node, 1)), "Cone");
}

QTEST_MAIN(TestSceneModules)
#include "TestSceneModules.moc"
