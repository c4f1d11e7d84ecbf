/*
 * Checks that files in a zip archive can be listed, read and extracted through ORVAFile as if they
 * lay on disk, and that damaged archives, copies and text files give the results callers rely on.
 * Each test, and each data row of it, starts with a new temporary directory and a newly
 * initialised ORVAFile. The diagnosis lives for the whole run and collects the messages that
 * failures are checked against. Archives come from a Python process, and the helpers write and
 * read through QFile, so contents are checked independently of ORVAFile.
 */
#include "kxErrorOutput.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAFile.h"
#include "ORVAUtils.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QtTest>

namespace {

// Creates missing parent folders first. A failed check returns from this helper only: the calling
// test is marked as failed but goes on.
void write(const QString& fileName, const QByteArray& bytes)
{
    QDir().mkpath(QFileInfo(fileName).path());
    QFile file(fileName);
    QVERIFY(file.open(QIODevice::WriteOnly));
    QCOMPARE(file.write(bytes), qint64(bytes.size()));
}

QByteArray read(const QString& fileName)
{
    QFile file(fileName);
    // The placeholder keeps a missing file apart from an empty one, which matters where a test
    // expects an empty file to have been created.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(missing)");
}

/// Runs a few lines of Python; "archive" is a new zip file with that name.
void makeArchive(const QString& fileName, const QString& python, const QString& folder = QStringLiteral("."))
{
    // With -c, sys.argv[1] is the first argument after the script, here the archive's name. The
    // snippet may close the archive itself, since closing a ZipFile twice does nothing.
    const QString script = "import os, sys, zipfile\n"
                           "archive = zipfile.ZipFile(sys.argv[1], 'w', zipfile.ZIP_DEFLATED)\n" +
                           python + "\narchive.close()\n";
    QProcess process;
    // Relative names in the snippet start here, so that os.walk('Pack') yields entries beginning
    // with "Pack/" and not with the temporary directory.
    process.setWorkingDirectory(folder);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.start("/usr/bin/python3", {"-c", script, fileName});
    QVERIFY(process.waitForFinished());
    QCOMPARE(process.exitCode(), 0);
}

} // namespace

class TestORVAFile : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void init();
    void cleanup();

    void archiveReadsLikeDirectory_data();
    void archiveReadsLikeDirectory();
    void diskHidesArchive();
    void badArchivesAreRefused_data();
    void badArchivesAreRefused();
    void extractingFollowsMode_data();
    void extractingFollowsMode();
    void copyTakesPlaceInOneStep();
    void textKeepsLoneCarriageReturns();
    void filtersAndLists();

private:
    QString path(const QString& name) const { return _directory->filePath(name); }
    // Needs at least one recorded message, since last() must not be called on an empty list.
    QString lastMessage() const { return ORVAUtils::removeTags(ORVADiagnosis::self()->messages().last()); }

    std::unique_ptr<QTemporaryDir> _directory;
};

void TestORVAFile::initTestCase()
{
    kx::KXErrorOutput.sendMessagesToCout(false);
    orvaInitGlobalDebug();
    ORVADiagnosis::init();
}

void TestORVAFile::cleanupTestCase()
{
    ORVADiagnosis::cleanup();
    orvaCleanupGlobalDebug();
    delete orvaGlobalParent();
}

void TestORVAFile::init()
{
    // The previous directory and its files are deleted only here, after cleanup() has already shut
    // down ORVAFile for the test that used them.
    _directory = std::make_unique<QTemporaryDir>();
    ORVAFile::init();
    // Otherwise an error from an earlier test would satisfy the hadError() check in
    // badArchivesAreRefused().
    ORVADiagnosis::self()->clearErrorState();
}

void TestORVAFile::cleanup()
{
    ORVAFile::cleanup();
}

void TestORVAFile::archiveReadsLikeDirectory_data()
{
    QTest::addColumn<QString>("python");
    const QString files = "for folder, _, names in os.walk('Pack'):\n"
                          "    for name in names: archive.write(os.path.join(folder, name))\n";
    // Such an archive has no entries for the folders, so they have to be derived from the file
    // names.
    QTest::newRow("files alone") << files;
    // The indentation puts this line into the outer loop, which adds each visited folder as an
    // entry of its own.
    QTest::newRow("files and directories") << files + "    archive.write(folder)";
    QTest::newRow("not compressed") << "archive.compression = zipfile.ZIP_STORED\n" + files;
}

void TestORVAFile::archiveReadsLikeDirectory()
{
    QFETCH(QString, python);
    const QString disk = path("disk/Pack");
    write(disk + "/Modules/b.def", "KXModule b {}\r\n");
    write(disk + "/Modules/A.def", "KXModule A {}");
    // Two names that differ only in case must stay two files, although lookups in the archive
    // otherwise ignore case.
    write(disk + "/Modules/README", "upper");
    write(disk + "/Modules/readme", "lower");
    write(disk + "/Modules/Deep/c.def", "");
    // The folder name begins like "Modules", so listing that folder must not pick up this file by
    // comparing the start of the path alone.
    write(disk + QString::fromUtf8("/Modules.old/Gr\u00f6\u00dfe \u6f22.txt"), "name beyond Latin-1");
    write(disk + "/.svn/entries.def", "hidden");
    QByteArray large(700'000, '\0');
    for (int i = 0; i < large.size(); ++i) {
        // Gives the same bytes in each run, for example 78 for i = 100 (10000 >> 7). The product
        // is unsigned because it passes 32 bits from i = 65536 on, where a signed one would
        // overflow.
        large[i] = char(unsigned(i) * unsigned(i) >> 7);
    }
    write(disk + "/Zoo/large.so", large);
    QDir().mkpath(path("mount"));
    makeArchive(path("mount/Pack.zip"), python, path("disk"));

    const QString mounted = path("mount/Pack");
    QVERIFY(!ORVAFile::exists(mounted));
    QVERIFY(ORVAFile::addZipFile(path("mount/Pack.zip")));
    QVERIFY(ORVAFile::isDir(mounted));

    using F = ORVAFile;
    for (const QString& folder : {QString(), QStringLiteral("/Modules")}) {
        for (const QString& filter : {QString(), QStringLiteral("*.DEF;*.so"), QStringLiteral("a.def")}) {
            for (const int flags :
                 {int(F::ListFiles), F::ListFiles | F::ListDirectories, F::ListRecursive | F::ListFiles,
                  F::ListRecursive | F::ListFiles | F::ListDirectories}) {
                // The listing of the real directory is the reference. Relative paths remove the
                // two different roots, so that names and their order can be compared directly.
                const QStringList expected = F::contentOfDirectory(disk + folder, flags | F::ListRelativePaths, filter);
                QCOMPARE(F::contentOfDirectory(mounted + folder, flags | F::ListRelativePaths, filter), expected);
            }
        }
    }
    const QStringList all = F::contentOfDirectory(disk, F::ListRecursive | F::ListFiles | F::ListRelativePaths);
    // Eight files were written; the one in .svn is left out.
    QCOMPARE(all.size(), 7);
    for (const QString& name : all) {
        const QString file = mounted + '/' + name;
        QCOMPARE(F::readFileAsBytes(file), read(disk + '/' + name));
        QCOMPARE(F::fileSize(file), F::fileSize(disk + '/' + name));
        // Zip archives store times in steps of two seconds.
        QVERIFY(qAbs(F::lastModifiedDate(file).secsTo(F::lastModifiedDate(disk + '/' + name))) <= 2);
    }
    // Combines three rules in one path: letter case is ignored, ".." is resolved inside the
    // archive, and "\r\n" becomes "\n" in text.
    QCOMPARE(F::readFileAsString(mounted.toUpper() + "/modules/../MODULES/B.def"), QString("KXModule b {}\n"));

    QVERIFY(F::removeZipFile(path("mount/Pack.zip")));
    QVERIFY(!F::exists(mounted));
}

void TestORVAFile::diskHidesArchive()
{
    makeArchive(path("P.zip"), "archive.writestr('P/a', 'archived'); archive.writestr('P/b', 'archived')");
    QVERIFY(ORVAFile::addZipFile(path("P.zip")));
    write(path("P/a"), "on disk");
    QCOMPARE(ORVAFile::readFileAsBytes(path("P/a")), QByteArray("on disk"));
    QCOMPARE(ORVAFile::readFileAsBytes(path("P/b")), QByteArray("archived"));
    // The listing merges both sources, and "a", which exists in both, appears once.
    QCOMPARE(ORVAFile::contentOfDirectory(path("P"), ORVAFile::ListFiles), (QStringList{path("P/a"), path("P/b")}));
    // The file on disk hides the archived "a" from reading, but not from a listing of archives
    // only.
    QCOMPARE(ORVAFile::contentOfDirectory(path("P"), ORVAFile::ListFiles | ORVAFile::ListArchivesOnly).size(), 2);
}

void TestORVAFile::badArchivesAreRefused_data()
{
    QTest::addColumn<QString>("python");
    QTest::addColumn<QString>("damage"); // done to the bytes of the finished archive
    QTest::addColumn<bool>("opens");
    QTest::addColumn<QString>("message");
    // The text is 5000 bytes long; the rows on wrong sizes search the archive for this number as
    // four little-endian bytes.
    const QString text = "archive.writestr('P/text', 'text ' * 1000)";
    QTest::newRow("names that lead outside")
        << "for name in '../text', '/text', 'P/../../text': archive.writestr(name, 'x')"
        << "" << true << "3 entries of zipfile";
    // A zip file without a comment ends with a 22-byte record that leads to its directory, so
    // cutting 30 bytes removes it.
    QTest::newRow("truncated") << text << "data = data[:-30]" << false << "no zipfile, or a damaged one: ";
    QTest::newRow("directory cut short") << text << "data = data.replace(b'PK\\1\\2', b'PK\\1\\3')" << false
                                         << "no zipfile, or a damaged one: ";
    QTest::newRow("size too large")
        << text << "data = data.replace((5000).to_bytes(4, 'little'), (4000000000).to_bytes(4, 'little'))" << true
        << "damaged zipfile: ";
    // The data now fits the declared size, but the checksum belongs to all 5000 bytes. The
    // mismatch shows only when the entry is closed, so the result of closing counts as much as
    // that of reading.
    QTest::newRow("size too small") << text
                                    << "data = data.replace((5000).to_bytes(4, 'little'), (4000).to_bytes(4, 'little'))"
                                    << true << "unzCloseCurrentFile";
    QTest::newRow("size zero") << text << "data = data.replace((5000).to_bytes(4, 'little'), bytes(4))" << true
                               << "unzCloseCurrentFile";
    // Without compression the text stands literally in the archive, where the replacement can find
    // it; all sizes stay right and only the checksum differs.
    QTest::newRow("damaged content") << "archive.compression = zipfile.ZIP_STORED\n" + text
                                     << "data = data.replace(b'text text', b'text tExt', 1)" << true
                                     << "unzCloseCurrentFile";
}

void TestORVAFile::badArchivesAreRefused()
{
    QFETCH(QString, python);
    QFETCH(QString, damage);
    QFETCH(QString, message);
    // The archive is closed before its bytes are read back, because closing writes the directory
    // that some rows damage.
    makeArchive(
        path("P.zip"), python + "\narchive.close()\ndata = open(sys.argv[1], 'rb').read()\n" + damage +
                           "\nopen(sys.argv[1], 'wb').write(data)");
    QTEST(ORVAFile::addZipFile(path("P.zip")), "opens");
    // Null, and not merely empty: callers can tell a failure from an empty file.
    QVERIFY(ORVAFile::readFileAsBytes(path("P/text")).isNull());
    QVERIFY(!ORVAFile::copyFile(path("P/text"), path("target")));
    QVERIFY(!QFile::exists(path("target")));
    QVERIFY(ORVADiagnosis::self()->hadError());
    QVERIFY(!ORVAFile::exists(path("text")));
    QVERIFY2(ORVADiagnosis::self()->messages().filter(message).size() >= 1, qPrintable(lastMessage()));
}

void TestORVAFile::extractingFollowsMode_data()
{
    QTest::addColumn<int>("mode");
    // Positive when the file on disk is newer than the archived one, negative when it is older.
    QTest::addColumn<int>("secondsNewer"); // the existing file; 0 for the same time
    QTest::addColumn<bool>("written");
    QTest::newRow("always") << int(ORVAFile::OverwriteAlways) << 100 << true;
    QTest::newRow("never") << int(ORVAFile::OverwriteNever) << -100 << false;
    QTest::newRow("same date") << int(ORVAFile::OverwriteSameDate) << 0 << true;
    QTest::newRow("same date, but newer") << int(ORVAFile::OverwriteSameDate) << 100 << false;
    QTest::newRow("older") << int(ORVAFile::OverwriteOlder) << -100 << true;
    QTest::newRow("older, but newer") << int(ORVAFile::OverwriteOlder) << 100 << false;
    // With no one to answer, the existing file is kept, even though it is older.
    QTest::newRow("ask, with nobody there") << int(ORVAFile::OverwriteAsk) << -100 << false;
}

void TestORVAFile::extractingFollowsMode()
{
    QFETCH(int, secondsNewer);
    QFETCH(bool, written);
    QFETCH(int, mode);
    // An even number of seconds fits the two-second steps of zip times, so the date can be
    // compared exactly below.
    makeArchive(
        path("P.zip"), "archive.writestr(zipfile.ZipInfo('P/Sub/a', (2001, 2, 3, 4, 5, 6)), 'archived')\n"
                       "archive.writestr('P/empty', '')");
    QVERIFY(ORVAFile::addZipFile(path("P.zip")));
    const QDateTime date(QDate(2001, 2, 3), QTime(4, 5, 6));
    const QString target = path("target");
    write(target, "existing");
    // Has to follow write(), which sets the date to the current time.
    ORVAFile::modifyFileDate(target, date.addSecs(secondsNewer));

    QCOMPARE(ORVAFile::extractFile(path("P/Sub/a"), target, ORVAFile::OverwriteMode(mode)), written);
    QCOMPARE(read(target), QByteArray(written ? "archived" : "existing"));

    // Without a target the file appears on disk where the archive shows it.
    QVERIFY(ORVAFile::extractFile(path("P/Sub/a"), QString(), ORVAFile::OverwriteNever));
    QCOMPARE(read(path("P/Sub/a")), QByteArray("archived"));
    QCOMPARE(QFileInfo(path("P/Sub/a")).lastModified(), date);
    QVERIFY(ORVAFile::extractFile(path("P/empty"), path("empty"), ORVAFile::OverwriteAlways));
    QCOMPARE(read(path("empty")), QByteArray());
}

void TestORVAFile::copyTakesPlaceInOneStep()
{
    write(path("new.so"), "new library");
    write(path("loaded.so"), "old library");
    QFile::setPermissions(path("new.so"), QFile::ReadOwner | QFile::ExeOwner);
    // The odd 123 milliseconds show whether the copy keeps fractions of a second.
    const QDateTime date = QDateTime::fromMSecsSinceEpoch(1'000'000'000'123);
    ORVAFile::modifyFileDate(path("new.so"), date);
    QFile loaded(path("loaded.so"));
    QVERIFY(loaded.open(QIODevice::ReadOnly));

    QVERIFY(ORVAFile::copyFile(path("new.so"), path("loaded.so")));
    // The handle was opened before the copy and still reads the old content, so the file was
    // replaced as a whole and not overwritten in place. A program that has the library loaded
    // keeps its version.
    QCOMPARE(loaded.readAll(), QByteArray("old library"));
    QCOMPARE(read(path("loaded.so")), QByteArray("new library"));
    QCOMPARE(ORVAFile::lastModifiedDate(path("loaded.so")), date);
    // permission() is true only if both flags are set: the copy stays executable and becomes
    // writable, although its source is read-only.
    QCOMPARE(QFileInfo(path("loaded.so")).permission(QFile::ExeOwner | QFile::WriteOwner), true);

    // The missing target folder is not created.
    QVERIFY(!ORVAFile::copyFile(path("new.so"), path("missing/x.so")));
    QVERIFY(lastMessage().contains("Could not copy " + path("new.so") + " to "));
    QVERIFY(!ORVAFile::copyFile(path("gone"), path("x")));
    QVERIFY(lastMessage().endsWith("file doesnt exist: " + path("gone")));
}

void TestORVAFile::textKeepsLoneCarriageReturns()
{
    write(path("a"), "one\r\ntwo\rthree\xe4");
    // Only the pair "\r\n" is converted. The byte E4 becomes the character with the same code, as
    // in Latin-1.
    QCOMPARE(ORVAFile::readFileAsString(path("a")), QString::fromLatin1("one\ntwo\rthree\xe4"));
    // Bytes are not converted: 5 for "one\r\n", 4 for "two\r" and 6 for the rest.
    QCOMPARE(ORVAFile::readFileAsBytes(path("a")).size(), 15);
    write(path("empty"), "");
    QVERIFY(!ORVAFile::readFileAsString(path("empty")).isNull());
    QVERIFY(ORVAFile::readFileAsString(path("missing")).isNull());
    QVERIFY(lastMessage().contains("file does not exist "));
}

void TestORVAFile::filtersAndLists()
{
    const auto matches = [](const char* filter, const char* name) {
        return ORVAFile::matchFilterList(ORVAFile::makeFilterList(filter), name);
    };
    QVERIFY(matches("*.def *.so", "A.DEF"));
    // Once there is a semicolon, spaces no longer separate patterns and can be part of a name.
    QVERIFY(matches("a b.txt; *.so", "a b.txt"));
    QVERIFY(!matches("*.def", "a.def.old"));
    QVERIFY(!matches("", "a"));

    QStringList target = {"A", "b"};
    ORVAFile::joinLists(target, {"a", "C", "C"});
    // "a" is dropped because "A" is there already, ignoring case. Both "C" are added, since new
    // names are compared with the old list and not with each other.
    QCOMPARE(target, (QStringList{"A", "b", "C", "C"}));
}

QTEST_GUILESS_MAIN(TestORVAFile)
#include "TestORVAFile.moc"
