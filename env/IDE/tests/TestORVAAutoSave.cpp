#include "../../Network/tests/NetworkEnvironment.h"
#include "ORVAAutoSave.h"

#include <csignal>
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
    void eachNetworkKeepsItsWorkUntilItIsTaken_data();
    void eachNetworkKeepsItsWorkUntilItIsTaken();
    void workLeftByAnOlderVersionIsOffered();
    void aFailedCopyLeavesTheFormerOneOnOffer();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
};

void TestORVAAutoSave::eachNetworkKeepsItsWorkUntilItIsTaken_data()
{
    QTest::addColumn<QString>("file");
    QTest::newRow("unnamed") << QString();
    QTest::newRow("named") << _environment->path(QStringLiteral("b.orva"));
}

void TestORVAAutoSave::eachNetworkKeepsItsWorkUntilItIsTaken()
{
    QFETCH(QString, file);
    if (!file.isEmpty()) {
        QFile writer(file);
        QVERIFY(writer.open(QIODevice::WriteOnly));
        writer.write("network {}\nconnections {}\nmetadata { author = Ann }\n");
    }
    const auto open = [&file](ORVANetwork& network, const char* module) {
        network.setFilename(file);
        QVERIFY(file.isEmpty() || network.loadFromFile(file));
        network.createModule(QLatin1String(module));
    };
    ORVANetwork network;
    ORVANetwork second;
    open(network, "TestFormula");
    open(second, "TestScale");
    {
        ORVAAutoSave autoSave(&network);
        ORVAAutoSave other(&second);
        QVERIFY(autoSave.save() && other.save());
        QVERIFY(ORVAAutoSave::lostDocuments().isEmpty());
        other.discard();
    }
    auto lost = ORVAAutoSave::lostDocuments();
    QCOMPARE(lost.size(), 1);
    QCOMPARE(lost[0].networkFile, file);
    QVERIFY(!lost[0].hasFileChanged());
    // Another program that starts now isn't offered the same.
    QVERIFY(ORVAAutoSave::lostDocuments().isEmpty());
    if (!file.isEmpty()) {
        QVERIFY(second.saveToFile(file));
        QVERIFY(lost[0].hasFileChanged());
    }

    ORVANetwork recovered;
    QVERIFY(recovered.loadCopy(lost[0].copy, file, lost[0].fileTime));
    QCOMPARE(recovered.modules().size(), 1);
    QCOMPARE(recovered.modules()[0]->type(), QStringLiteral("TestFormula"));
    QCOMPARE(recovered.filename(), file);
    // Saving will ask before it replaces what was saved meanwhile.
    QCOMPARE(recovered.hasFileChanged(), !file.isEmpty());
    const QString again = _environment->path(QStringLiteral("again.orva"));
    ORVATreePtr metadata;
    QVERIFY(recovered.saveToFile(again) && recovered.loadFromFile(again, &metadata));
    QCOMPARE(metadata != nullptr, !file.isEmpty());

    QVERIFY(QFile::remove(lost[0].copy));
    lost.clear();
    QVERIFY(ORVAAutoSave::lostDocuments().isEmpty());
    QVERIFY(QDir(_environment->path(QStringLiteral("projects/.orvaAutoSave"))).isEmpty());
}

void TestORVAAutoSave::workLeftByAnOlderVersionIsOffered()
{
    const QString file = _environment->path(QStringLiteral("old.orva"));
    const QString copy = file + QStringLiteral(".auto");
    const QString note = _environment->path(QStringLiteral("projects/.orvaAutoSave/1.note"));
    const auto write = [](const QString& path, const QByteArray& text) {
        QFile writer(path);
        return writer.open(QIODevice::WriteOnly) && writer.write(text) == text.size();
    };
    QVERIFY(write(file, "network {}\n") && write(copy, "network {}\n"));
    QVERIFY(write(note, copy.toUtf8() + '\0' + file.toUtf8() + '\0'));
    QVERIFY(!ORVAAutoSave::lostDocuments().value(0).hasFileChanged());
    QFile saved(file);
    QVERIFY(saved.open(QIODevice::Append));
    QVERIFY(saved.setFileTime(QDateTime::currentDateTime().addSecs(9), QFileDevice::FileModificationTime));
    QVERIFY(ORVAAutoSave::lostDocuments().value(0).hasFileChanged());
    QVERIFY(QFile::remove(copy) && ORVAAutoSave::lostDocuments().isEmpty());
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
        QVERIFY(autoSave.save());
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit before{};
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small{1000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        const bool isSaved = autoSave.save();
        setrlimit(RLIMIT_FSIZE, &before);
        QVERIFY(!isSaved);
    }
    const auto lost = ORVAAutoSave::lostDocuments();
    QCOMPARE(lost.size(), 1);
    QCOMPARE(lost[0].networkFile, file);
}

QTEST_MAIN(TestORVAAutoSave)
#include "TestORVAAutoSave.moc"
