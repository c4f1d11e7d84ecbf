// Usage: BenchBrowsers FOLDER, with DICOM files in or below it.

#include "BestTime.h"
#include "FieldPanel.h"
#include "ORVADicomBrowserControl.h"
#include "ORVADicomHierarchyManager.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcdeftag.h"
#include "dcmtk/dcmdata/dcfilefo.h"

#include <random>

namespace {

/// Links to the files of a folder, each many times.
QStringList multiply(const QString& source, const QTemporaryDir& target, int count)
{
    QStringList originals, links;
    ORVAUtils::findFiles(originals, source, "dcm", "", "", true);
    // Without originals the loop ends at once, which also keeps the modulo below from dividing by
    // zero.
    for (int i = 0; i < count && !originals.isEmpty(); ++i) {
        links += target.filePath(QString::number(i) + ".dcm");
        // Goes round the originals: with 3 of them, link 4 leads to number 4 % 3 = 1.
        QFile::link(originals[i % originals.size()], links.last());
    }
    return links;
}

ORVADicomBrowserControl* browserIn(FieldPanel& panel, const char* name)
{
    return qobject_cast<ORVADicomBrowserControl*>(panel.control(name));
}

void reading(FieldPanel& panel, const QString& source)
{
    const QTemporaryDir folder;
    const QStringList files = multiply(source, folder, 5000);
    panel.open("DicomBrowser { name = x  w = 500  h = 600 }");
    ORVADicomBrowserControl* const browser = browserIn(panel, "x");
    const auto again = [&] {
        browser->setRootDir(folder.path());
        // Pending events and the repaint belong to the measured time, since rows count only once
        // they are shown.
        QCoreApplication::processEvents();
        browser->widget()->repaint();
    };
    const auto first = [&] {
        // An empty folder first, so that the files are read anew and not just reloaded.
        browser->setRootDir(QString());
        again();
    };
    const auto dcmtk = [&] {
        for (const QString& file : files) {
            // Stops at the pixel data, so that only the headers are compared.
            DcmFileFormat().loadFileUntilTag(
                qPrintable(file), EXS_Unknown, EGL_noChange, DCM_MaxReadLength, ERM_autoDetect, DCM_PixelData);
        }
    };
    compareTimes("read and show 5,000 files (mark 1.6)", "DCMTK", first, dcmtk, 3);
    compareTimes("reload them (mark 0.25)", "first time", again, first, 3);
    std::printf("%d data sets\n", browser->numDatasets());
}

void sorting(ORVADicomScope* scope)
{
    // 100 patients with 2 studies of 5 series of 100 images.
    using Keys = std::tuple<std::string, std::string, int, int>;
    std::vector<Keys> keys;
    for (int i = 0; i < 100000; ++i) {
        // Image 1234 belongs to patient 1, study 2, series 1234 / 100 % 5 = 2 and has the number
        // 34 there.
        keys.emplace_back(
            "Patient^" + std::to_string(i / 1000), "1.2.840.10008.99.1234567." + std::to_string(i / 500), i / 100 % 5,
            i % 100);
    }
    std::shuffle(keys.begin(), keys.end(), std::mt19937(1));
    ORVADicomDatasets datasets;
    for (const auto& [patient, study, series, instance] : keys) {
        auto* const dataset = new DicomTagList;
        datasets.append(dataset);
        dataset->addTag(0x00100010, "PN", patient.c_str());
        dataset->addTag(0x0020000D, "UI", study.c_str());
        dataset->addTag(0x00200011, "IS", std::to_string(series).c_str());
        dataset->addTag(0x00200013, "IS", std::to_string(instance).c_str());
    }
    // One unsorted copy for each of the five runs, as sorting a sorted one would be quicker.
    std::vector<std::vector<Keys>> copies(5, keys);
    // Keeps the trees alive, so that their destruction isn't timed, and counts the runs for the
    // index below.
    std::vector<std::unique_ptr<ORVADicomTree>> trees;
    // The peer sorts copies[trees.size() - 1], so a tree must be built before it runs: the first
    // tree leads to copies[0], the fifth to copies[4].
    compareTimes(
        "sort and split 100,000 data sets (mark 3)", "stable_sort",
        [&] { trees.push_back(std::make_unique<ORVADicomTree>(&datasets, scope)); },
        [&] { std::stable_sort(copies[trees.size() - 1].begin(), copies[trees.size() - 1].end()); }, 5);
}

void selecting(FieldPanel& panel)
{
    panel.open(R"(
        DicomBrowser { name = x }  DicomBrowserTable { name = xTable }
        DicomBrowser { name = y }  DicomBrowserTable { name = yTable })");
    // Declared out here because the links must outlast prepare().
    const QTemporaryDir many, few;
    const auto prepare = [&](const char* name, const char* tableName, const QTemporaryDir& folder, int count) {
        const QStringList files = multiply(QString(sourceFolder()) + "/modules/std/examples/HeadCT", folder, count);
        auto* const table = qobject_cast<ORVADicomBrowserTableControl*>(panel.control(tableName));
        browserIn(panel, name)->setTableView(table);
        browserIn(panel, name)->setRootDir(folder.path());
        browserIn(panel, name)->setDataset(files.first());
        std::printf("%d rows\n", table->listView()->childCount());
        // Only this part is timed; filling the tables is over once prepare() has returned. The
        // view is captured by value, as table is gone by then.
        return [view = table->listView()] {
            // Clears the selection first, so that selecting all has every row to do again.
            view->selectAll(false);
            view->selectAll(true);
        };
    };
    compareTimes(
        "select 10,000 rows (mark 12)", "1,000 rows", prepare("x", "xTable", many, 10000),
        prepare("y", "yTable", few, 1000));
}

} // namespace

int main(int count, char** arguments)
{
    QApplication application(count, arguments);
    OFLog::configure(OFLogger::FATAL_LOG_LEVEL);
    FieldPanel panel;
    ORVADicomHierarchyManager::init();
    ORVAODLParser parser;
    parser.parseORVAODL(QString(sourceFolder()) + "/modules/std/core/definitions/dicom.def");
    ORVADicomHierarchyManager* const manager = ORVADicomHierarchyManager::self();
    manager->addScope(parser.getTree()->getChild(0));

    // value(1) is an empty string when the folder is missing from the command line.
    reading(panel, application.arguments().value(1));
    sorting(manager->getScope(manager->available().first()));
    selecting(panel);
}
