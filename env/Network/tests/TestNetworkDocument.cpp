#include "NetworkEnvironment.h"
#include "ORVAField.h"

class TestNetworkDocument : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _environment = std::make_unique<NetworkEnvironment>(); }
    void survivesSaveAndLoad();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
};

void TestNetworkDocument::survivesSaveAndLoad()
{
    const QString file = _environment->path(QStringLiteral("two.orva"));
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"))->setName(QStringLiteral("image"));
    ORVAModule* scale = network.createModule(QStringLiteral("TestScale"));
    scale->field(QStringLiteral("factor"))->setStringValue(QStringLiteral("3"));
    QVERIFY(scale->field(QStringLiteral("input0"))
                ->connectFrom(network.lookupModule(QStringLiteral("image"))->field(QStringLiteral("output0"))));
    QVERIFY(network.saveToFile(file));

    ORVANetwork loaded;
    QVERIFY(loaded.loadFromFile(file));
    QCOMPARE(loaded.storeToTree()->writeToString(), network.storeToTree()->writeToString());
    QVERIFY(loaded.lookupModule(QStringLiteral("TestScale"))->field(QStringLiteral("input0"))->isConnected());
}

QTEST_MAIN(TestNetworkDocument)
#include "TestNetworkDocument.moc"
