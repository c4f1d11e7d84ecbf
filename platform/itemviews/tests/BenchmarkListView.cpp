// Fills, sorts and scrolls a Q3ListView and a QTreeWidget with the same rows and prints the times with their ratio.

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
    const int shuffled = int((row * 7919LL) % 100003);
    return {QStringLiteral("Image %1").arg(shuffled), QString::number(row), QStringLiteral("CT Thorax"),
        QStringLiteral("%1.%2 mm").arg(row % 7).arg(row % 10)};
}

struct Result
{
    double fill = 0;
    double sort = 0;
    double scroll = 0;
    double megabytes = 0;
};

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
    return measure(&tree, [&] {
        for (const QStringList& texts : rows) {
            new QTreeWidgetItem(&tree, texts);
        }
    }, [&] { tree.sortItems(0, Qt::AscendingOrder); });
}

Result measureListView(const std::vector<QStringList>& rows)
{
    Q3ListView list;
    for (int column = 0; column < columnCount; ++column) {
        list.addColumn(QString::number(column + 1));
    }
    return measure(&list, [&] {
        for (const QStringList& texts : rows) {
            new Q3ListViewItem(&list, texts);
        }
    }, [&] { list.setSorting(0); });
}

Result median(std::vector<Result> results)
{
    Result middle;
    for (double Result::*value : {&Result::fill, &Result::sort, &Result::scroll, &Result::megabytes}) {
        std::sort(results.begin(), results.end(),
            [value](const Result& a, const Result& b) { return a.*value < b.*value; });
        middle.*value = results[results.size() / 2].*value;
    }
    return middle;
}

}

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    for (const int count : {10000, 100000}) {
        std::vector<QStringList> rows;
        for (int row = 0; row < count; ++row) {
            rows.push_back(textsOf(row));
        }
        std::vector<Result> trees;
        std::vector<Result> lists;
        for (int run = 0; run < runs; ++run) {
            trees.push_back(measureTreeWidget(rows));
            lists.push_back(measureListView(rows));
        }
        const Result tree = median(trees);
        const Result list = median(lists);
        std::printf("%d rows        QTreeWidget  Q3ListView  ratio\n", count);
        const auto print = [](const char* name, double reference, double value) {
            std::printf("%-18s %11.1f %11.1f %6.2f\n", name, reference, value, value / reference);
        };
        print("fill [ms]", tree.fill, list.fill);
        print("sort [ms]", tree.sort, list.sort);
        print("200 pages [ms]", tree.scroll, list.scroll);
        print("memory [MB]", tree.megabytes, list.megabytes);
    }
}
