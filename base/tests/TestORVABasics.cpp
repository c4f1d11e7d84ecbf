#include "ORVABasics.h"

#include <QRect>
#include <QTemporaryDir>
#include <QtTest>

class TestORVABasics : public QObject
{
    Q_OBJECT

private slots:
    void pathsAreTakenApart_data();
    void pathsAreTakenApart();
    void extensions();
    void links();
    void valuesAsText();
    void comparing();
    void primes();
    void preferenceFilesInReadingOrder();
};

void TestORVABasics::pathsAreTakenApart_data()
{
    QTest::addColumn<QString>("directory");
    QTest::addColumn<QString>("name");
    QTest::newRow("C:/dir/file.txt") << "C:/dir"
                                     << "file.txt";
    QTest::newRow("C:\\dir\\file.txt") << "C:\\dir"
                                       << "file.txt";
    QTest::newRow("/home/x") << "/home"
                             << "x";
    QTest::newRow("/x") << "/"
                        << "x";
    QTest::newRow("/") << "/"
                       << "/";
    QTest::newRow("file") << "file"
                          << "file";
    QTest::newRow("dir/") << "dir"
                          << "";
}

void TestORVABasics::pathsAreTakenApart()
{
    QTEST(orvaStringRemoveLastPathComponent(QTest::currentDataTag()), "directory");
    QTEST(orvaStringLastPathComponent(QTest::currentDataTag()), "name");
}

void TestORVABasics::extensions()
{
    QCOMPARE(orvaStringGetFileExtension("archive.tar.gz"), QString("gz"));
    QCOMPARE(orvaStringGetFileExtension("readme"), QString());
    QCOMPARE(orvaStringReplaceFileExtension("readme", "txt"), QString("readme.txt"));
    QCOMPARE(orvaStringRemoveExtension("a.b/c"), QString("a"));
    QCOMPARE(orvaReplaceExtensionOfFile("/home/john.doe/readme", "txt"), QString("/home/john.doe/readme.txt"));
    QCOMPARE(orvaReplaceExtensionOfFile("/home/john.doe/a.b", "txt"), QString("/home/john.doe/a.txt"));
    QCOMPARE(orvaGetGraphicFormat("a.jpg"), QString("JPEG"));
}

void TestORVABasics::links()
{
    QCOMPARE(orvaCreateHyperLink("C:/mods/"), QString("<a href=\"orva_open:C:/mods/\">mods</a>"));
    QCOMPARE(
        orvaCreateHyperLinkWithLine("/a/b.script", 12), QString("<a href=\"orva_open:/a/b.script$12\">b.script</a>"));
    QCOMPARE(
        orvaCreateHyperLinkFullPath("/a/\"<b>"),
        QString("<a href=\"orva_open:/a/&quot;&lt;b&gt;\">/a/&quot;&lt;b&gt;</a>"));
}

void TestORVABasics::valuesAsText()
{
    for (const char* word : {"Yes", "ON", "1", "true"}) {
        QVERIFY2(orvaValueIsTrue(word), word);
    }
    for (const char* word : {"y", "0", "", " true"}) {
        QVERIFY2(!orvaValueIsTrue(word), word);
    }
    QCOMPARE(orvaListToString({1, QVariantList{2, "x"}, "y"}), QString("[1, [2, x], y]"));
    QCOMPARE(orvaListToString({}), QString("[]"));
    QCOMPARE(orvaRectToString(QRect(10, 20, 300, 200)), QString("10 20 300 200"));
}

void TestORVABasics::comparing()
{
    QVERIFY(orvaStringCompare("abc", "ABD", false) < 0);
    QCOMPARE(orvaStringCompare("abc", "ABC", false), 0);
    QCOMPARE(orvaStringCompare("ab", "abc", false), -1);
    QVERIFY(orvaStringCompare("abc", "ABC", true) > 0);
    QVERIFY(orvaStringEqual("abc", "ABC"));
    QVERIFY(!orvaStringEqual("abc", "bc"));
}

void TestORVABasics::primes()
{
    const QMap<int, int> expected = {{-5, 17}, {0, 17},   {1, 17},    {63, 17},
                                     {64, 37}, {200, 67}, {400, 131}, {1000000, 9973}};
    for (auto i = expected.begin(); i != expected.end(); ++i) {
        QCOMPARE(orvaGetBiggerPrime(i.key()), i.value());
    }
}

void TestORVABasics::preferenceFilesInReadingOrder()
{
    const QTemporaryDir home;
    const auto make = [&home](const char* name) {
        QFile file(home.filePath(name));
        file.open(QIODevice::WriteOnly);
        return file.fileName();
    };
    const QString own = make("viewer.prefs");
    const QString named = make("named");
    qputenv("HOME", home.path().toLocal8Bit());
    qputenv("VIEWER_PREFS", named.toLocal8Bit());
    orvaSetStandaloneApplication("Viewer");
    orvaSetUserPrefsFile("/not/there");
    QCOMPARE(orvaGetPrefsFiles(), (QStringList{own, named, "/not/there"}));
    orvaSetIgnoreUserPrefsFiles(true);
    QCOMPARE(orvaGetPrefsFiles(), QStringList{"/not/there"});
}

QTEST_APPLESS_MAIN(TestORVABasics)
#include "TestORVABasics.moc"
