#include "ORVACoreServices.h"
#include "ORVADicomTreeListMimeData.h"
#include "ORVAFieldMimeData.h"
#include "ORVAFile.h"
#include "ORVAFileWatch.h"
#include "ORVAGlobalResources.h"
#include "ORVAMimeSourceFactory.h"
#include "ORVANewModuleMimeData.h"
#include "ORVAObjectMimeData.h"

#include <QTemporaryDir>
#include <QtTest>

/// What the environment's parts hand each other: services, drag payloads, images, pages and watched files.
class TestSharedObjects : public QObject
{
    Q_OBJECT

private slots:
    void servicesAreReplacedAndDeleted();
    void payloadsAreReadByTheirClassOnly();
    void missingImageIsReplaced();
    void viewsGetFilesWithTheirType();
    void watchedFilesTellChanges();
};

void TestSharedObjects::servicesAreReplacedAndDeleted()
{
    static int deleted = 0;
    struct Service : ORVAIDEServiceDefault
    {
        ~Service() override { ++deleted; }
    };
    QCOMPARE(ORVACoreServices::IDE(), ORVACoreServices::IDE());
    QVERIFY(!ORVACoreServices::IDE()->mainWindow());
    auto* service = new Service;
    ORVACoreServices::installIDEService(service);
    ORVACoreServices::installIDEService(service);
    QCOMPARE(ORVACoreServices::IDE(), service);
    QCOMPARE(deleted, 0);
    ORVACoreServices::installIDEService(nullptr);
    QCOMPARE(deleted, 1);
    QVERIFY(!ORVACoreServices::IDE()->isActionChecked("x"));
}

void TestSharedObjects::payloadsAreReadByTheirClassOnly()
{
    const ORVAObjectMimeData object(this);
    const ORVANewModuleMimeData module("View2D");
    auto* field = reinterpret_cast<ORVAField*>(this);
    const ORVAFieldMimeData fieldData(field);
    QVERIFY(fieldData.hasFormat("Orvane/ORVAField"));
    QCOMPARE(ORVAFieldMimeData::decode(&fieldData), field);
    QCOMPARE(ORVAObjectMimeData::decode(&object), this);
    QCOMPARE(ORVANewModuleMimeData::decode(&module), QString("View2D"));
    QVERIFY(ORVANewModuleMimeData::decode(&fieldData).isEmpty());

    QMimeData foreign;
    foreign.setData("Orvane/ORVAField", "1234");
    QVERIFY(!ORVAFieldMimeData::canDecode(&foreign));
    QVERIFY(!ORVAFieldMimeData::decode(&foreign));
}

void TestSharedObjects::missingImageIsReplaced()
{
    ORVAGlobalResources::init();
    const QTemporaryDir directory;
    const QString name = directory.filePath("a.png");
    const QPixmap& placeholder = ORVAGlobalResources::pixmap(name);
    QCOMPARE(placeholder.size(), QSize(13, 21));
    QImage(5, 6, QImage::Format_RGB32).save(name);
    QCOMPARE(&ORVAGlobalResources::pixmap(name), &placeholder);
    ORVAGlobalResources::cleanup();
    QCOMPARE(ORVAGlobalResources::pixmap(name).size(), QSize(5, 6));
    QVERIFY(!ORVAGlobalResources::getBackColor1());
    ORVAGlobalResources::cleanup();
}

void TestSharedObjects::viewsGetFilesWithTheirType()
{
    QCOMPARE(ORVAMimeSourceFactory::mimeType("a.HTML"), QString("text/html;charset=iso8859-1"));
    QCOMPARE(ORVAMimeSourceFactory::mimeType("a.JPG"), QString("image/jpeg"));
    QCOMPARE(ORVAMimeSourceFactory::mimeType("a.dat"), QString("application/octet-stream"));

    const QTemporaryDir directory;
    QFile page(directory.filePath("a.html"));
    for (const char* text : {"<p>\xe4</p>", "<p>\xc3\xa4</p>", "<meta charset=\"windows-1252\"><p>\xe4</p>"}) {
        page.open(QIODevice::WriteOnly);
        page.write(text);
        page.close();
        const QString read = ORVAMimeSourceFactory::resource(QUrl::fromLocalFile(page.fileName())).toString();
        QVERIFY2(read.endsWith(QString::fromLatin1("<p>\xe4</p>")), text);
    }
    QVERIFY(!ORVAMimeSourceFactory::resource(QUrl("missing.html")).isValid());
}

void TestSharedObjects::watchedFilesTellChanges()
{
    const QTemporaryDir directory;
    QFile file(directory.filePath("a.def"));
    ORVAFileWatch watch;
    watch.addFile(file.fileName());
    file.open(QIODevice::WriteOnly);
    file.close();
    QVERIFY(!watch.hasChanged());
    watch.addFile(file.fileName());
    QVERIFY(!watch.hasChanged());
    ORVAFile::modifyFileDate(file.fileName(), QDateTime::currentDateTime().addSecs(-10));
    QVERIFY(watch.hasChanged());
    watch = ORVAFileWatch();
    watch.addFile(file.fileName());
    file.remove();
    QVERIFY(watch.hasChanged());
}

QTEST_MAIN(TestSharedObjects)
#include "TestSharedObjects.moc"
