#include "../../../base/tests/PreferencesEnvironment.h"
#include "ORVADicomFiles.h"
#include "ORVADicomHierarchyManager.h"
#include "ORVADicomTree.h"
#include "ORVAODLParser.h"
#include "ScannerFolder.h"

#include <QTest>

#include <random>
#include <unistd.h>

class TestDicomHierarchy : public QObject
{
    Q_OBJECT

    static ORVASmartPtr<ORVADicomScope> scopeOf(const QString& body)
    {
        ORVAODLParser parser;
        parser.parseORVAODLString("DicomTree T { " + body + " }");
        return ORVADicomHierarchyManager::parseScope(parser.getTree()->getChild(0), 0);
    }

    /// Each node as the name of its file: "a(a b) c(c)".
    static QString outline(const ORVADicomTree& node)
    {
        QStringList parts;
        for (const auto& child : node.children()) {
            parts += QFileInfo(child->filename()).fileName() + (child->isLeaf() ? "" : '(' + outline(*child) + ')');
        }
        return parts.join(' ');
    }

    static int messages(const QString& text) { return ORVADiagnosis::self()->messages().filter(text).size(); }

    PreferencesEnvironment _environment;

private slots:
    void titles_data()
    {
        QTest::addColumn<QString>("body");
        QTest::addColumn<QString>("title");
        QTest::newRow("markup") << R"x(title = "<b>$(*PatientName*)</b>")x"
                                << "<b>&lt;b&gt;A&amp;B</b>";
        QTest::newRow("plain") << R"x(title = "$(*ContentDate*) $(*ContentTime*) $(*StudyTime*)")x"
                               << "2008.09.20 09:30:15 09:30:00";
        QTest::newRow("formats") << R"x(title = "$(*ContentDate*) $(*ContentTime*) $(*ContentDateTime*)"
            dateFormat = dd.MM.yyyy  TIMEFORMAT = h  dateTimeFormat = yy-mm)x"
                                 << "20.09.2008 9 08-30";
        QTest::newRow("size") << R"x(title = "$(*ImageSize*)")x"
                              << "(512,1,10,4)";
        QTest::newRow("absent") << R"x(title = "$(*Modality*)|$(*AcquisitionDateTime*)|$(*No*)")x"
                                << "| |(Unknown tag No)";
        QTest::newRow("no title") << ""
                                  << "unknown";
    }

    void titles()
    {
        QFETCH(QString, body);
        DicomTagList dataset;
        const char* const tags[][2] = {{"PatientName", "<b>A&B"},
                                       {"ContentDate", "2008.09.20"},
                                       {"ContentTime", "093015.123"},
                                       {"StudyTime", "0930"},
                                       {"Columns", "512"},
                                       {"NumberOfFrames", "40"},
                                       {"NumberOfTemporalPositions", "4"}};
        for (const auto& [name, value] : tags) {
            dataset.addTag(DicomTag::getKeyByName(name), value);
        }
        QTEST(scopeOf(body)->getExpandedTitle(&dataset), "title");
        dataset.deleteTag(DicomTag::getKeyByName("NumberOfFrames"));
        QCOMPARE(ORVADicomScope::expandTagString("$(ImageSize) $(Rows", &dataset, {}, {}, {}), "(512,1,1,1) $(Rows");
    }

    void theTreeDoesNotDependOnTheOrderOfTheFiles()
    {
        const ScannerFolder folder;
        QStringList files = {
            folder.addImage("a", "Ann", 2, 10),
            folder.addImage("b", "Ann", 2, 9),
            folder.addImage("c", "Ann", 10, 1),
            folder.addImage("d", "Ann", 10, 1),
            folder.addImage("e", "Bob", 2, -1),
            folder.addImage("f", "Bob", 2, -2),
            folder.write("empty", ""),
            folder.write("cut", ScannerFolder::image("Cut", 1, 1).chopped(1)),
            folder.write("foreign", "P5 1 1 255 x"),
            folder.path("missing")};
        const auto scope =
            scopeOf("tag = PatientName tree { tag = SeriesNumber tree { tag = InstanceNumber } tree {} }");
        QCOMPARE(messages("only one child tree allowed"), 1);
        for (unsigned seed = 0; seed < 10; ++seed) {
            std::shuffle(files.begin(), files.end(), std::mt19937(seed));
            ORVADicomDatasets datasets;
            datasets.addFiles(files);
            QCOMPARE(outline(ORVADicomTree(&datasets, scope)), "b(b(b a) c(c d)) f(f(f e))");
        }
    }

    void closeNumbersMakeOneGroup()
    {
        ORVADicomDatasets datasets;
        const int key = DicomTag::getKeyByName("SliceThickness");
        for (const char* value : {"1.00008", "2", "1", "", "1.00016"}) {
            datasets.append(new DicomTagList);
            datasets.at(datasets.count() - 1)->addTag(key, value);
        }
        datasets.append(new DicomTagList);
        QCOMPARE(outline(ORVADicomTree(&datasets, scopeOf("tag = SliceThickness tree {}"))), "() () (  ) ()");
    }

    void theListOfADiscIsNoImage()
    {
        const ScannerFolder folder;
        const QByteArray head =
            QByteArray(128, 0) + "DICM" + QByteArray("\2\0\x10\0UI\x14\0", 8) + QByteArray("1.2.840.10008.1.2.1\0", 20);
        const QByteArray offset("\4\0\0\x12UL\4\0\0\0\0\0", 12);
        ORVADicomDatasets datasets;
        datasets.setFiles(
            {folder.write("DICOMDIR", head + offset), folder.write("a", head + folder.image("Ann", 1, 1))});
        QCOMPARE(datasets.count(), 1);
    }

    void onlyChangedFilesAreReadAgain()
    {
        const ScannerFolder folder;
        const QStringList files = {folder.addImage("a", "Ann", 1, 1), folder.addImage("b", "Ann", 1, 2)};
        ORVADicomDatasets datasets;
        datasets.setFiles(files);
        const ORVASmartPtr<DicomTagList> first = datasets.at(0);
        folder.addImage("b", "Barbara", 1, 2);
        datasets.setFiles(files);
        QCOMPARE(datasets.at(0), first.get());
        QCOMPARE(datasets.at(1)->getPatientIdName().c_str(), "Barbara_000");
        datasets.setFiles(files, [](int done) { return done < 1; });
        QCOMPARE(datasets.count(), 1);
    }

    void transfersLoseNoFile_data()
    {
        // Files as "name=content". "from/x" is moved, then "to" is listed.
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        QTest::newRow("pair") << "from/x=1 from/x.TiF=2"
                              << "to/x to/x.TiF";
        QTest::newRow("name taken") << "from/x=1 from/x.tif=2 to/x=3 to/x_2=4"
                                    << "to/x to/x_2 to/x_3 to/x_3.tif";
        QTest::newRow("there already") << "from/x=1 from/x.tif=2 to/x=1"
                                       << "to/x to/x.tif";
        QTest::newRow("other voxels") << "from/x=1 from/x.tif=2 to/x=1 to/x.tif=3"
                                      << "to/x to/x.tif to/x_2 to/x_2.tif";
        QTest::newRow("a stranger's voxels") << "from/x=1 to/x.tiff=3"
                                             << "to/x.tiff to/x_2";
    }

    void transfersLoseNoFile()
    {
        QFETCH(QString, before);
        const ScannerFolder folder;
        QDir().mkpath(folder.path("to"));
        for (const QString& file : before.split(' ')) {
            folder.write(file.section('=', 0, 0), file.section('=', 1).toUtf8());
        }
        const QString all = folder.files();
        QVERIFY(QFile::link("from", folder.path("same")));
        QVERIFY(ORVADicomFiles::move(folder.path("from/x"), folder.path("same")));
        folder.whileReadOnly("to", [&] { QVERIFY(!ORVADicomFiles::move(folder.path("from/x"), folder.path("to"))); });
        QCOMPARE(folder.files(), all);
        QVERIFY(ORVADicomFiles::move(folder.path("from/x"), folder.path("to")));
        QTEST(folder.files(), "after");
    }

    void ofTwoHardLinksTheMovedOneGoes()
    {
        const ScannerFolder folder;
        const QString file = folder.write("from/x", "1");
        QDir().mkpath(folder.path("to"));
        QCOMPARE(link(qPrintable(file), qPrintable(folder.path("to/x"))), 0);
        QVERIFY(ORVADicomFiles::move(file, folder.path("to")));
        QCOMPARE(folder.files(), "to/x");
    }

    void namesAreNoPatterns()
    {
        const ScannerFolder folder;
        for (const char* name : {"[a]*.tif", "a.tif", "a1.tif", "[a]*.raw"}) {
            folder.write(name, "x");
        }
        QVERIFY(ORVADicomFiles::remove(folder.path("[a]*.dcm")));
        QCOMPARE(folder.files(), "[a]*.raw a.tif a1.tif");
        QVERIFY(!ORVADicomFiles::remove(folder.path("unmounted/a.dcm")));
    }
};

QTEST_GUILESS_MAIN(TestDicomHierarchy)
#include "TestDicomHierarchy.moc"
