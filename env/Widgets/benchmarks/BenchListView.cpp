// Fills, sorts and scrolls a Q3ListView and a QTreeWidget with the same rows and prints the times with their ratio.
// Rich items show the first column in bold; the QTreeWidget has plain text only.

#include "ORVARichListViewItem.h"
#include "Q3ListView.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <QTreeWidget>

#include <algorithm>
#include <cstdio>
#include <malloc.h>

namespace {

constexpr int columnCount = 4;
constexpr int runs = 5;

QStringList textsOf(int row)
{
    // 7919 and 100003 have no common factor, so rows below 100003 get different numbers in a
    // scattered order: row 1 gets 7919, row 12 gets 95028 and row 13 gets 2944. Sorting by the
    // first column therefore has real work to do.
    const int shuffled = int((row * 7919LL) % 100003);
    return {
        QStringLiteral("Image %1").arg(shuffled), QString::number(row), QStringLiteral("CT Thorax"),
        QStringLiteral("%1.%2 mm").arg(row % 7).arg(row % 10)};
}

struct Result
{
    double fill = 0;
    double sort = 0;
    double scroll = 0;
    double megabytes = 0;
};

// Views put off layout and painting until the event loop runs. Handling the events and then
// painting into a pixmap brings that work into the span being timed.
void settle(QAbstractItemView* view)
{
    QApplication::processEvents();
    view->grab();
}

Result measure(QAbstractItemView* view, const std::function<void()>& fill, const std::function<void()>& sort)
{
    view->resize(600, 500);
    view->show();
    settle(view);
    Result result;
    // Read after the empty view has been painted, so the difference covers the rows and what the
    // view builds to show them.
    const size_t before = mallinfo2().uordblks;
    QElapsedTimer timer;
    timer.start();
    fill();
    settle(view);
    result.fill = timer.nsecsElapsed() / 1e6;
    result.megabytes = (mallinfo2().uordblks - before) / 1e6;
    timer.restart();
    sort();
    settle(view);
    result.sort = timer.nsecsElapsed() / 1e6;
    timer.restart();
    QScrollBar* bar = view->verticalScrollBar();
    for (int page = 0; page < 200; ++page) {
        // The 200 steps spread over the whole range whatever the number of rows: with a maximum of
        // 10,000 the bar moves by 50 at a time and stops at 9,950.
        bar->setValue(bar->maximum() * page / 200);
        settle(view);
    }
    result.scroll = timer.nsecsElapsed() / 1e6;
    return result;
}

Result measureTreeWidget(const std::vector<QStringList>& rows)
{
    QTreeWidget tree;
    tree.setColumnCount(columnCount);
    return measure(
        &tree,
        [&] {
            // The tree is the parent of the items and deletes them when it goes out of scope,
            // which is after the last timing.
            for (const QStringList& texts : rows) {
                new QTreeWidgetItem(&tree, texts);
            }
        },
        [&] { tree.sortItems(0, Qt::AscendingOrder); });
}

void addPlain(Q3ListView* list, const QStringList& texts)
{
    new Q3ListViewItem(list, texts);
}

void addRich(Q3ListView* list, const QStringList& texts)
{
    // The constructor gets the first two columns only, the others are set one by one. That is part
    // of the fill time of rich items.
    auto* const item = new ORVARichListViewItem(list, "<b>" + texts[0] + "</b>", texts[1]);
    item->setText(3, texts[3]);
    item->setText(2, texts[2]);
}

// Both kinds of items run through the same steps, and `add` decides which kind is made. The
// columns are there before the clock starts.
Result measureListView(const std::vector<QStringList>& rows, void (*add)(Q3ListView*, const QStringList&))
{
    Q3ListView list;
    for (int column = 0; column < columnCount; ++column) {
        list.addColumn(QString::number(column + 1));
    }
    return measure(
        &list,
        [&] {
            for (const QStringList& texts : rows) {
                add(&list, texts);
            }
        },
        [&] { list.setSorting(0); });
}

// Each value has its own median, so the four may come from different runs. Fill times of 9, 5, 7,
// 30 and 6 give 7, which keeps one slow run from spoiling the result. The vector must not be
// empty; it is a copy, so sorting it does not touch the caller's.
Result median(std::vector<Result> results)
{
    Result middle;
    for (double Result::* value : {&Result::fill, &Result::sort, &Result::scroll, &Result::megabytes}) {
        std::sort(
            results.begin(), results.end(), [value](const Result& a, const Result& b) { return a.*value < b.*value; });
        middle.*value = results[results.size() / 2].*value;
    }
    return middle;
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    for (const int count : {10000, 100000}) {
        // The texts are made once and outside the timing, and all three kinds of list get the same
        // ones.
        std::vector<QStringList> rows;
        for (int row = 0; row < count; ++row) {
            rows.push_back(textsOf(row));
        }
        std::vector<Result> trees;
        std::vector<Result> lists;
        std::vector<Result> richLists;
        // The three kinds take turns, so a machine that slows down over time affects them alike.
        for (int run = 0; run < runs; ++run) {
            trees.push_back(measureTreeWidget(rows));
            lists.push_back(measureListView(rows, addPlain));
            richLists.push_back(measureListView(rows, addRich));
        }
        const Result tree = median(trees);
        const Result list = median(lists);
        const Result rich = median(richLists);
        std::printf("%6d rows        QTreeWidget  Q3ListView  ratio  rich items  ratio\n", count);
        // The member pointer picks the same value from all three results. The ratios are relative
        // to the QTreeWidget: 20 ms against its 10 ms print as 2.00.
        const auto print = [&](const char* name, double Result::* value) {
            std::printf(
                "%-18s %11.1f %11.1f %6.2f %11.1f %6.2f\n", name, tree.*value, list.*value, list.*value / tree.*value,
                rich.*value, rich.*value / tree.*value);
        };
        print("fill [ms]", &Result::fill);
        print("sort [ms]", &Result::sort);
        print("200 pages [ms]", &Result::scroll);
        print("memory [MB]", &Result::megabytes);
    }
}
