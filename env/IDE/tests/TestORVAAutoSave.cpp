#include "../../Network/tests/NetworkEnvironment.h"
#include "ORVAAutoSave.h"

#include <csignal>
#include <QDateTime>
#include <QDir>
#include <sys/resource.h>

class TestORVAAutoSave : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        _environment = std::make_unique<NetworkEnvironment>();
        orvaPrefs->setVariable(QStringLiteral("UserProjectsPath"), _environment->path(QStringLiteral("projects")));
    }
    void workIsKeptBesideTheNetwork();
    void workIsOfferedOnceNobodyTakesCareOfIt_data();
    void workIsOfferedOnceNobodyTakesCareOfIt();
    void aFailedCopyLeavesTheFormerOneOnOffer();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
};

void TestORVAAutoSave::workIsKeptBesideTheNetwork()
{
    const QString file = _environment->path(QStringLiteral("a.orva"));
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"));
    QVERIFY(network.saveToFile(file));
    network.setFilename(file);
    QVERIFY(!ORVAAutoSave::isNewer(file));

    // Somebody else has put a link to one of the user's files there.
    const QString own = _environment->path(QStringLiteral("own"));
    QVERIFY(QFile(own).open(QIODevice::WriteOnly));
    QVERIFY(QFile::link(own, ORVAAutoSave::copyOf(file)));

    ORVAAutoSave autoSave(&network);
    network.createModule(QStringLiteral("TestScale"));
    // File systems keep times in steps.
    QFile saved(file);
    QVERIFY(saved.open(QIODevice::ReadWrite));
    QVERIFY(saved.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFileDevice::FileModificationTime));
    saved.close();
    autoSave.saveNow();
    QCOMPARE(QFileInfo(own).size(), 0);
    QVERIFY(ORVAAutoSave::isNewer(file));
    QCOMPARE(network.filename(), file);
    ORVANetwork recovered;
    QVERIFY(recovered.loadFromFile(ORVAAutoSave::copyOf(file)));
    QCOMPARE(recovered.modules().size(), 2);

    autoSave.discard();
    QVERIFY(!ORVAAutoSave::isNewer(file));
}

void TestORVAAutoSave::workIsOfferedOnceNobodyTakesCareOfIt_data()
{
    QTest::addColumn<QString>("file");
    QTest::newRow("unnamed") << QString();
    QTest::newRow("named") << _environment->path(QStringLiteral("b.orva"));
    QTest::newRow("no room beside the file") << _environment->path(QStringLiteral("gone/b.orva"));
    QDir().mkpath(_environment->path(QStringLiteral("c.orva.auto")));
    QTest::newRow("a folder that takes files, but not this one") << _environment->path(QStringLiteral("c.orva"));
}

void TestORVAAutoSave::workIsOfferedOnceNobodyTakesCareOfIt()
{
    QFETCH(QString, file);
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"));
    network.setFilename(file);
    {
        ORVAAutoSave autoSave(&network);
        QVERIFY(autoSave.saveNow());
        QVERIFY(ORVAAutoSave::lostDocuments().isEmpty());
    }
    const auto lost = ORVAAutoSave::lostDocuments();
    QCOMPARE(lost.size(), 1);
    QCOMPARE(lost[0].networkFile, file);
    ORVANetwork recovered;
    QVERIFY(recovered.loadFromFile(lost[0].copy));
    QCOMPARE(recovered.modules().size(), 1);

    QVERIFY(QFile::remove(lost[0].copy));
    QVERIFY(ORVAAutoSave::lostDocuments().isEmpty());
    QVERIFY(QDir(_environment->path(QStringLiteral("projects/.orvaAutoSave"))).isEmpty());
}

void TestORVAAutoSave::aFailedCopyLeavesTheFormerOneOnOffer()
{
    const QString file = _environment->path(QStringLiteral("full.orva"));
    ORVANetwork network;
    for (int i = 0; i < 50; ++i) {
        network.createModule(QStringLiteral("TestFormula"));
    }
    network.setFilename(file);
    {
        ORVAAutoSave autoSave(&network);
        QVERIFY(autoSave.saveNow());
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit before{};
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small{1000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        const bool isSaved = autoSave.saveNow();
        setrlimit(RLIMIT_FSIZE, &before);
        QVERIFY(!isSaved);
    }
    const auto lost = ORVAAutoSave::lostDocuments();
    QCOMPARE(lost.size(), 1);
    QCOMPARE(lost[0].networkFile, file);
}

QTEST_MAIN(TestORVAAutoSave)
#include "TestORVAAutoSave.moc"
