// The tag ListView with many rows: from a field beside a QTreeWidget, from scripts, and with ticks.

#include "BestTime.h"
#include "FieldPanel.h"
#include "Q3ListView.h"

#include <malloc.h>
#include <QTreeWidget>

namespace {

QString table(int rows, int variant)
{
    QString text = "Name@Size@Kind";
    for (int row = 0; row < rows; ++row) {
        // Row 2 of variant 1 reads "file 2@15@image"; the variant shifts each size, so the two
        // texts differ in every row.
        text += QString("\nfile %1@%2@image").arg(row).arg(row * 7 + variant);
    }
    return text;
}

void paint(QAbstractItemView* view)
{
    QApplication::processEvents();
    // Draws at once instead of waiting for the event loop, so that the painting is timed as well.
    view->viewport()->repaint();
}

void rowsFromAField(FieldPanel& panel)
{
    auto* const view = FieldPanel::part<Q3ListView>(panel.open("ListView text { name = x w = 500 h = 400 }"));
    QTreeWidget peer;
    // Spares the peer from measuring each row, so that it is compared at its best.
    peer.setUniformRowHeights(true);
    peer.resize(view->size());
    peer.show();
    const QString texts[] = {table(100000, 0), table(100000, 1)};
    int round = 0;
    const auto ours = [&] {
        // Alternates between the texts, so that each run gives the field a new value.
        panel.field("text")->setStringValue(texts[++round % 2]);
        paint(view);
    };
    const auto theirs = [&] {
        peer.clear();
        // Reads round without raising it, and thus builds the same text as our last run.
        const QStringList rows = texts[round % 2].split('\n');
        peer.setHeaderLabels(rows.first().split('@'));
        QList<QTreeWidgetItem*> items;
        for (int row = 1; row < rows.size(); ++row) {
            items.append(new QTreeWidgetItem(rows.at(row).split('@')));
        }
        peer.addTopLevelItems(items);
        paint(&peer);
    };
    compareTimes("100,000 rows from a field (mark 1.5)", "QTreeWidget", ours, theirs, 7);
}

void rowsFromScripts(FieldPanel& panel, const QString& language, const QString& function)
{
    QTemporaryDir folder;
    QFile script(folder.filePath("fill." + language));
    script.open(QIODevice::WriteOnly);
    script.write(function.toUtf8());
    // Closing writes out what is buffered, before the module reads the script.
    script.close();
    ORVAWidgetControl* const control = panel.open(
        "ListView { name = x values = \"A@B@C\" }", ORVAModule::DefaultWindowFlags,
        "Commands { source = \"" + script.fileName() + "\" }");
    const auto fill = [&](int count) {
        panel.module()->call("fill", {QVariant::fromValue<QObject*>(control), count});
        paint(FieldPanel::part<Q3ListView>(control));
    };
    const auto heapAtRest = [&] {
        fill(0);
        // Gives deferred deletions and the script engine time to release the rows; the event loop
        // runs on meanwhile.
        QTest::qWait(1500);
        // Blocks from the heap and those mapped on their own, in megabytes.
        return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6;
    };
    const double before = heapAtRest();
    // Higher than a real time in milliseconds, so that the first measurement replaces it.
    double times[2] = {1e9, 1e9};
    double after[5];
    for (double& heap : after) {
        for (int large = 0; large < 2; ++large) {
            QElapsedTimer clock;
            clock.start();
            fill(large ? 100000 : 10000);
            times[large] = std::min(times[large], double(clock.nsecsElapsed()) / 1e6);
            // Measured after the clock was read; the large fill comes last, so its value is the
            // one that stays for the round.
            heap = heapAtRest();
        }
    }
    // Ten times the rows cost ten times as much if each insertion takes constant time, so a ratio
    // well above 10 shows growth with the length.
    std::printf(
        "%s: 100,000 insertItem calls %.0f ms, 10,000 %.1f ms, ratio %.1f (mark 12); heap %.1f MB before, %.1f after "
        "one round, %.1f after five\n",
        qPrintable(language), times[1], times[0], times[1] / times[0], before, after[0], after[4]);
}

void ticks(FieldPanel& panel)
{
    auto* const view = FieldPanel::part<Q3ListView>(panel.open("ListView text { name = x toggleField = ticks }"));
    const QString texts[] = {table(5000, 0), table(5000, 1)};
    int round = 0;
    panel.field("text")->setStringValue(texts[0]);
    const auto tick = [&] {
        panel.field("ticks")->setStringValue(QString(5000, '1'));
        paint(view);
    };
    const auto build = [&] {
        // The zeros go in unannounced, so that the new text alone triggers the building and the
        // next tick() finds a value other than its ones.
        panel.field("ticks")->enableNotify(false);
        panel.field("ticks")->setStringValue(QString(5000, '0'));
        panel.field("ticks")->enableNotify(true);
        panel.field("text")->setStringValue(texts[++round % 2]);
        paint(view);
    };
    compareTimes("5,000 ticks through the field (mark 1)", "building", tick, build);
}

/// As a script does it: neighbours, or every other row, of which each is a range of its own.
void rowsSelectedOneByOne(FieldPanel& panel, int step)
{
    auto* const view =
        FieldPanel::part<Q3ListView>(panel.open("ListView text { name = x selectionMode = Extended w = 500 h = 400 }"));
    double times[2] = {1e9, 1e9};
    for (int round = 0; round < 6; ++round) {
        // Even rounds are small and odd ones large, which makes three of each.
        const bool isLarge = round % 2;
        // The table grows with step, so the number of selected rows stays the same: with step 2,
        // 20,000 rows yield 10,000.
        panel.field("text")->setStringValue(table(step * (isLarge ? 10000 : 1000), round));
        paint(view);
        QElapsedTimer clock;
        clock.start();
        int row = 0;
        for (Q3ListViewItem* item = view->firstChild(); item; item = item->nextSibling()) {
            if (row++ % step == 0) {
                view->setSelected(item, true);
            }
        }
        paint(view);
        times[isLarge] = std::min(times[isLarge], double(clock.nsecsElapsed()) / 1e6);
    }
    std::printf(
        "selecting rows one by one, 1 of %d: 10,000 in %.1f ms (mark 1000), 1,000 in %.1f ms, ratio %.1f (mark 12)\n",
        step, times[1], times[0], times[1] / times[0]);
}

} // namespace

int main(int argc, char** argv)
{
    const QApplication application(argc, argv);
    FieldPanel panel;
    orvaPrefs->loadLibrary("ORVAQSA");
    orvaPrefs->loadLibrary("ORVAPython");
    rowsFromAField(panel);
    ticks(panel);
    rowsSelectedOneByOne(panel, 1);
    rowsSelectedOneByOne(panel, 2);
    rowsFromScripts(
        panel, "py",
        "def fill(x, n):\n x.clearItems()\n last = None\n for i in range(n):\n"
        "  last = x.insertItem(last, ['file', str(i), 'image'])\n");
    rowsFromScripts(
        panel, "js",
        "function fill(x, n) { x.clearItems(); let last = null;"
        " for (let i = 0; i < n; ++i) last = x.insertItem(last, ['file', String(i), 'image']); }");
    // Goes to stderr, apart from the figures on stdout.
    std::fputs(qPrintable(NetworkEnvironment::takeMessages()), stderr);
}
