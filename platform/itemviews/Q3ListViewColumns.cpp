// The columns of a list view, and sorting by them.

#include "ListViewModel.h"
#include "Q3ListView.h"

#include <QHeaderView>
#include <QTimer>

#include <cmath>

int Q3ListView::addColumn(const QString& text, int width)
{
    ListViewColumn column;
    column.text = text;
    column.widthMode = width < 0 ? Maximum : Manual;
    column.width = std::max(width, 0);
    _model->addColumn(column);
    if (columns() > 1) {
        // the rows that are there already have a cell here, too
        layOutRowsAgain();
    }
    scheduleDelayedItemsLayout();
    return columns() - 1;
}

void Q3ListView::removeColumn(int column)
{
    if (column >= 0 && column < columns()) {
        _model->removeColumn(column);
        scheduleDelayedItemsLayout();
    }
}

int Q3ListView::columns() const
{
    return int(_columns.size());
}

QString Q3ListView::columnText(int column) const
{
    return column >= 0 && column < columns() ? _columns[size_t(column)].text : QString();
}

void Q3ListView::setColumnText(int column, const QString& text)
{
    if (column >= 0 && column < columns()) {
        setColumnText(column, _columns[size_t(column)].icon, text);
    }
}

void Q3ListView::setColumnText(int column, const QIcon& icon, const QString& text)
{
    if (column < 0 || column >= columns()) {
        return;
    }
    _columns[size_t(column)].icon = icon;
    _columns[size_t(column)].text = text;
    _model->headerChanged(column);
    arrangeColumns();
}

int Q3ListView::columnAlignment(int column) const
{
    return column >= 0 && column < columns() ? _columns[size_t(column)].alignment : int(Qt::AlignLeft);
}

void Q3ListView::setColumnAlignment(int column, int alignment)
{
    if (column < 0 || column >= columns()) {
        return;
    }
    const bool isVertical = alignment & Qt::AlignVertical_Mask;
    _columns[size_t(column)].alignment = isVertical ? alignment : alignment | Qt::AlignVCenter;
    _model->headerChanged(column);
    viewport()->update();
}

void Q3ListView::setColumnWidth(int column, int width)
{
    if (column >= 0 && column < columns()) {
        _columns[size_t(column)].width = width;
        _columns[size_t(column)].widthMode = Manual;
        arrangeColumns();
    }
}

Q3ListView::WidthMode Q3ListView::columnWidthMode(int column) const
{
    return column >= 0 && column < columns() ? _columns[size_t(column)].widthMode : Manual;
}

void Q3ListView::setColumnWidthMode(int column, WidthMode mode)
{
    if (column < 0 || column >= columns() || _columns[size_t(column)].widthMode == mode) {
        return;
    }
    ListViewColumn& changed = _columns[size_t(column)];
    changed.widthMode = mode;
    if (mode == Maximum) {
        layOutRowsAgain();
    } else {
        changed.width = header()->sectionSize(column);
    }
}

void Q3ListView::adjustColumn(int column)
{
    if (column < 0 || column >= columns()) {
        return;
    }
    const WidthMode mode = columnWidthMode(column);
    setColumnWidthMode(column, Maximum);
    executeDelayedItemsLayout();
    if (mode == Manual) {
        setColumnWidth(column, naturalWidth(column));
    }
}

void Q3ListView::setResizeMode(ResizeMode mode)
{
    _resizeMode = mode;
    arrangeColumns();
}

void Q3ListView::setSorting(int column, bool ascending)
{
    const ItemViewSignals::Hold hold(_signals);
    const int known = column < columns() ? column : -1;
    _model->setSorting(column, ascending);
    header()->setSortIndicatorShown(known >= 0);
    header()->setSortIndicator(known, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

int Q3ListView::sortColumn() const
{
    return _model->sortColumn();
}

void Q3ListView::sort()
{
    const ItemViewSignals::Hold hold(_signals);
    _model->sortAll();
}

int Q3ListView::textWidth(const QString& text) const
{
    constexpr int known = 256;
    if (_characterWidths.empty()) {
        const QFontMetricsF metrics(font());
        for (int code = 0; code < known; ++code) {
            _characterWidths.push_back(float(metrics.horizontalAdvance(QChar(code))));
        }
    }
    float width = 0;
    for (const QChar character : text) {
        if (character.unicode() >= known) {
            return fontMetrics().horizontalAdvance(text);
        }
        width += _characterWidths[character.unicode()];
    }
    return int(std::ceil(width));
}

int Q3ListView::indentationOf(const Q3ListViewItem* item) const
{
    return (item->depth() + (rootIsDecorated() ? 1 : 0)) * indentation();
}

void Q3ListView::measure(const Q3ListViewItem* item)
{
    const QFontMetrics metrics = fontMetrics();
    bool hasGrown = false;
    for (int column = 0; column < columns(); ++column) {
        ListViewColumn& measured = _columns[size_t(column)];
        if (measured.widthMode == Maximum) {
            const int width = item->width(metrics, this, column) + (column == 0 ? indentationOf(item) : 0);
            hasGrown = hasGrown || width > measured.contentsWidth;
            measured.contentsWidth = std::max(measured.contentsWidth, width);
        }
    }
    if (hasGrown && !_arrangingWaits) {
        _arrangingWaits = true;
        QTimer::singleShot(0, this, &Q3ListView::arrangeColumns);
    }
}

int Q3ListView::naturalWidth(int column) const
{
    const ListViewColumn& asked = _columns[size_t(column)];
    if (asked.widthMode == Manual) {
        return asked.width;
    }
    return std::max(asked.contentsWidth, header()->isHidden() ? 0 : header()->sectionSizeHint(column));
}

void Q3ListView::arrangeColumns()
{
    _arrangingWaits = false;
    if (_arrangingColumns || columns() == 0) {
        return;
    }
    std::vector<int> widths;
    int total = 0;
    for (int column = 0; column < columns(); ++column) {
        widths.push_back(naturalWidth(column));
        total += widths.back();
    }
    const int left = viewport()->width() - total;
    if (_resizeMode == LastColumn && left > 0) {
        widths.back() += left;
    } else if (_resizeMode == AllColumns && left > 0) {
        int given = 0;
        for (int& width : widths) {
            const int share = total > 0 ? int(qint64(left) * width / total) : left / columns();
            width += share;
            given += share;
        }
        widths.back() += left - given;
    }
    _arrangingColumns = true;
    for (int column = 0; column < columns(); ++column) {
        if (header()->sectionSize(column) != widths[size_t(column)]) {
            header()->resizeSection(column, widths[size_t(column)]);
        }
    }
    _arrangingColumns = false;
}
