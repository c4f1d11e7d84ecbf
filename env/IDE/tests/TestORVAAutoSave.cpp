#include "../../Network/tests/NetworkEnvironment.h"
#include "ORVAAutoSave.h"
#include "ORVAUndoManager.h"

#include <QDateTime>
#include <QProcess>

class TestORVAAutoSave : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _environment = std::make_unique<NetworkEnvironment>(); }
    void workIsKeptBesideTheNetwork();
    void unnamedWorkIsOfferedOnceItsProgramIsGone();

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

    ORVAAutoSave autoSave(&network);
    network.createModule(QStringLiteral("TestScale"));
    // File systems keep times in steps.
    QFile saved(file);
    QVERIFY(saved.open(QIODevice::ReadWrite));
    QVERIFY(saved.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFileDevice::FileModificationTime));
    saved.close();
    autoSave.saveNow();
    QVERIFY(ORVAAutoSave::isNewer(file));
    QCOMPARE(network.filename(), file);
    ORVANetwork recovered;
    QVERIFY(recovered.loadFromFile(ORVAAutoSave::copyOf(file)));
    QCOMPARE(recovered.modules().size(), 2);

    autoSave.discard();
    QVERIFY(!ORVAAutoSave::isNewer(file));
}

void TestORVAAutoSave::unnamedWorkIsOfferedOnceItsProgramIsGone()
{
    orvaPrefs->setVariable(QStringLiteral("UserProjectsPath"), _environment->path(QStringLiteral("projects")));
    ORVANetwork network;
    network.createModule(QStringLiteral("TestFormula"));
    ORVAAutoSave autoSave(&network);
    autoSave.saveNow();
    QCOMPARE(ORVAAutoSave::lostDocuments(), QStringList());

    QDir folder(_environment->path(QStringLiteral("projects/.orvaAutoSave")));
    const QStringList copies = folder.entryList(QDir::Files | QDir::Hidden);
    QCOMPARE(copies.size(), 1);
    QProcess ended;
    ended.start(QStringLiteral("true"), QStringList());
    QVERIFY(ended.waitForStarted());
    const qint64 deadProcess = ended.processId();
    ended.waitForFinished();
    const QString left = QStringLiteral("unnamed-%1-1.orva.auto").arg(deadProcess);
    QVERIFY(folder.rename(copies.first(), left));
    QCOMPARE(ORVAAutoSave::lostDocuments(), QStringList(folder.absoluteFilePath(left)));
}

QTEST_MAIN(TestORVAAutoSave)
#include "TestORVAAutoSave.moc"
