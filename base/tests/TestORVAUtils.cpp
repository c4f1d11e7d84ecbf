#include "ORVAFile.h"
#include "ORVAUtils.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QtTest>

class TestORVAUtils : public QObject
{
    Q_OBJECT

private slots:
    void init();

    void cleaningPaths();
    void fieldTitles_data();
    void fieldTitles();
    void tagsAreRemoved();
    void directoriesAreMadeAndRemoved();
    void wrongLetterCaseIsTold();
    void filesAreFoundInOrder();
    void changedLibrariesAreCopied();
    void screenshotAndThumbNail();
    void environment();
    void buildDateIsADate();

private:
    QString path(const QString& name) const { return _directory->filePath(name); }
    QString make(const QString& name, const QByteArray& bytes = "x") const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        return file.fileName();
    }

    std::unique_ptr<QTemporaryDir> _directory;
};

void TestORVAUtils::init()
{
    _directory = std::make_unique<QTemporaryDir>();
}

void TestORVAUtils::cleaningPaths()
{
    QCOMPARE(ORVAUtils::cleanupPath("C:\\a\\..\\b//c/./d/"), QString("C:/b/c/d"));
    QCOMPARE(
        ORVAUtils::getLocalFilesFromUrls({QUrl("http://host/x"), QUrl("file:///a/../b%20c")}), QStringList{"/b c"});
    QCOMPARE(ORVAUtils::fixURIName("/\\\\server\\x"), QString("\\\\server\\x"));

    make("shot_0.png");
    QCOMPARE(ORVAUtils::getUniqueFilename(path("."), "shot_", ".png"), path("shot_1.png"));
    QVERIFY(ORVAUtils::getUniqueFilename(path("missing"), "shot_", ".png").isEmpty());
}

void TestORVAUtils::fieldTitles_data()
{
    QTest::addColumn<bool>("keepCase");
    QTest::addColumn<QString>("title");
    QTest::newRow("view.inputImageFile") << false << "Input image file";
    QTest::newRow("inputImageFile") << true << "Input Image File";
    QTest::newRow("max_value") << false << "Max value";
    QTest::newRow("ABCDef") << false << "Abcdef";
    QTest::newRow("view.") << false << "";
}

void TestORVAUtils::fieldTitles()
{
    QFETCH(bool, keepCase);
    QTEST(ORVAUtils::getAutomaticFieldTitle(QTest::currentDataTag(), keepCase), "title");
}

void TestORVAUtils::tagsAreRemoved()
{
    QCOMPARE(ORVAUtils::removeTags("a<br>b <b>c</b> 1 < 2"), QString("a\nb c 1 < 2"));
}

void TestORVAUtils::directoriesAreMadeAndRemoved()
{
    QVERIFY(ORVAUtils::createDeepDirectory(path("a/b/c")));
    QVERIFY(QFileInfo(path("a/b/c")).isDir());
    const QString kept = make("kept/file");
    QVERIFY(QFile::link(path("kept"), path("a/b/link")));
    QVERIFY(ORVAUtils::removeDirectory(path("a")));
    QVERIFY(!QFileInfo::exists(path("a")));
    QVERIFY(QFile::exists(kept));
    for (const char* refused : {"", "/", "/tmp/.."}) {
        QVERIFY2(!ORVAUtils::removeDirectory(refused), refused);
    }
}

void TestORVAUtils::wrongLetterCaseIsTold()
{
    const QString file = make("Module.def");
    bool exists = false;
    QString found;
    QVERIFY(!ORVAUtils::checkCorrectFileCase(path("module.DEF"), exists, found));
    QVERIFY(exists);
    QCOMPARE(found, file);
    QVERIFY(ORVAUtils::checkCorrectFileCase(file, exists, found));
}

void TestORVAUtils::filesAreFoundInOrder()
{
    const QString b = make("b/x.def");
    const QString a = make("A/y.DEF");
    const QString c = make("c.def");
    const QString library = make("c.so");
    make("html/z.def");
    make(".svn/z.def");
    QVERIFY(QFile::link(path("."), path("b/loop")));
    QVERIFY(QFile::link(path("A"), path("b/toA")));
    QStringList definitions;
    QStringList libraries;
    ORVAUtils::findFiles(path(""), ".def", definitions, ".so", libraries);
    QCOMPARE(definitions, (QStringList{a, b, c}));
    QCOMPARE(libraries, QStringList{library});
    QVERIFY(QFile::remove(path("b/toA")));

    QStringList some;
    ORVAUtils::findFiles(some, path(""), ".def , .so", "a", "", true);
    QCOMPARE(some, (QStringList{b, c, library, path("html/z.def")}));
    some.clear();
    ORVAUtils::findFiles(some, path(""), "", "a", "a", true);
    QCOMPARE(some, (QStringList{a, c, library}));
}

void TestORVAUtils::changedLibrariesAreCopied()
{
    const QString target = path("bin");
    QDir().mkpath(target);
    const QString library = make("libA.so", "new");
    const QString debugTwin = make("libA_d.so");
    const QString aloneInDebug = make("libB_d.so");
    QFile(library).setPermissions(QFile::ReadOwner);
    ORVAUtils::init();
    QSignalSpy progress(ORVAUtils::self(), &ORVAUtils::progressMessage);

    QStringList libraries = {aloneInDebug, debugTwin, library};
    ORVAUtils::updateDlls(libraries, target, nullptr, nullptr);
    QCOMPARE(libraries, (QStringList{library, "", aloneInDebug}));
    QCOMPARE(QDir(target).entryList(QDir::Files), (QStringList{"libA.so", "libB_d.so"}));
    QCOMPARE(progress.last()[1].toFloat(), 1.0f);

    // Unchanged ones are left alone: what was written over one here stays.
    const QDateTime date = ORVAFile::lastModifiedDate(library);
    make("bin/libA.so", "as it was");
    ORVAFile::modifyFileDate(path("bin/libA.so"), date);
    ORVAUtils::updateDlls(libraries, target, nullptr, nullptr);
    QCOMPARE(ORVAFile::readFileAsBytes(path("bin/libA.so")), QByteArray("as it was"));
    ORVAFile::modifyFileDate(library, date.addSecs(1));
    ORVAUtils::updateDlls(libraries, target, nullptr, nullptr);
    QCOMPARE(ORVAFile::readFileAsBytes(path("bin/libA.so")), QByteArray("new"));

    // Also when the older build is in the same list or in another folder's.
    const QString older = make("old/libA.so", "older");
    ORVAFile::modifyFileDate(older, date.addSecs(-9));
    for (QStringList found : {QStringList{library, older}, QStringList{older}}) {
        ORVAUtils::updateDlls(found, target, nullptr, nullptr);
        QCOMPARE(ORVAFile::readFileAsBytes(path("bin/libA.so")), QByteArray("new"));
    }
    QVERIFY(QFile::remove(library));
    libraries = QStringList(older);
    ORVAUtils::updateDlls(libraries, target, nullptr, nullptr);
    QCOMPARE(ORVAFile::readFileAsBytes(path("bin/libA.so")), QByteArray("older"));
    ORVAUtils::cleanup();
}

void TestORVAUtils::screenshotAndThumbNail()
{
    QWidget window;
    window.setPalette(Qt::red);
    window.resize(200, 100);
    window.show();
    QVERIFY(QTest::qWaitForWindowExposed(&window));
    const QString shot = path("shot.png");
    QVERIFY(ORVAUtils::createScreenshot(&window, shot, 10, 10, 100, 50));
    QCOMPARE(QImage(shot).size(), QSize(100, 50));
    QCOMPARE(QImage(shot).pixelColor(50, 25), QColor(Qt::red));
    QCOMPARE(QImage(shot).text("Software"), QString("Orvane"));
    QWidget scrolledOut(&window);
    scrolledOut.setGeometry(0, 90, 100, 50);
    scrolledOut.setPalette(Qt::blue);
    scrolledOut.show();
    QCOMPARE(ORVAUtils::createScreenshot(&scrolledOut).toImage().pixelColor(50, 40), QColor(Qt::blue));
    QVERIFY(!ORVAUtils::createScreenshot(&scrolledOut).hasAlphaChannel());
    QVERIFY(!ORVAUtils::createScreenshot(&window, path("missing/shot.png")));
    QVERIFY(!ORVAUtils::createScreenshot(nullptr, shot));

    const QString thumb = path("thumb.png");
    QPixmap overlay(4, 4);
    overlay.fill(Qt::blue);
    QVERIFY(ORVAUtils::createThumbNail(40, shot, thumb, overlay));
    const QImage image(thumb);
    QCOMPARE(image.size(), QSize(40, 40));
    QCOMPARE(image.pixelColor(20, 20), QColor(Qt::red));
    QCOMPARE(image.pixelColor(3, 3), QColor(Qt::blue));
    QCOMPARE(image.pixelColor(20, 38), QColor(Qt::black));
    QCOMPARE(image.text("Software"), QString("Orvane"));
}

void TestORVAUtils::environment()
{
    ORVAUtils::setEnv("ORVATEST", "one");
    ORVAUtils::setEnv("ORVATEST", "two", false);
    QCOMPARE(ORVAUtils::getEnv("ORVATEST"), QString("one"));
    ORVAUtils::setEnv("ORVATEST", QString(), false);
    QVERIFY(ORVAUtils::getEnv("ORVATEST").isNull());
}

void TestORVAUtils::buildDateIsADate()
{
    QVERIFY(ORVAUtils::buildDate() > QDate(2020, 1, 1));
}

QTEST_MAIN(TestORVAUtils)
#include "TestORVAUtils.moc"
