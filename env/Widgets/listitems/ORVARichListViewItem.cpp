/*
 * Shows list cells as rich text by keeping one laid-out row for each column beside the plain text
 * of the base class. The rows fill a vector without gaps from column 0, and setText replaces a row
 * whenever its text changes. Measuring and painting read these rows, while setup also renews those
 * whose font no longer matches the view's.
 */
#include "ORVARichListViewItem.h"

#include "Q3ListView.h"

#include <QPainter>

namespace {
constexpr int widthWithoutRow = 8;
constexpr int leastHeight = 4;
} // namespace

ORVARichListViewItem::ORVARichListViewItem(
    Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1)
    : ORVAScriptListViewItem(parent, after, text0, text1)
{
    // The base constructor has stored the texts without coming through this class's setText, so
    // the rows for columns 0 and 1 are made here.
    setRichText(1);
}

ORVARichListViewItem::ORVARichListViewItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1)
    : ORVAScriptListViewItem(parent, after, text0, text1)
{
    setRichText(1);
}

ORVARichListViewItem::ORVARichListViewItem(Q3ListView* parent, const QString& text0, const QString& text1)
    : ORVARichListViewItem(parent, nullptr, text0, text1)
{
}

ORVARichListViewItem::ORVARichListViewItem(Q3ListViewItem* parent, const QString& text0, const QString& text1)
    : ORVARichListViewItem(parent, nullptr, text0, text1)
{
}

void ORVARichListViewItem::setText(int column, const QString& text)
{
    if (column < 0) {
        return;
    }
    invalidateHeight();
    // The text must be stored first, because setRichText reads it back through text(column).
    ORVAScriptListViewItem::setText(column, text);
    setRichText(column);
}

ORVASimpleRichTextRow* ORVARichListViewItem::setRichText(int column)
{
    const QFont font = listView() ? listView()->font() : QFont();
    if (column < int(_rows.size())) {
        _rows[size_t(column)] = ORVASimpleRichTextRow(text(column), font);
    }
    _rows.reserve(size_t(column) + 1);
    // With rows for columns 0 and 1, a call for column 4 adds rows 2, 3 and 4, each from its own
    // column's text.
    while (int(_rows.size()) <= column) {
        _rows.emplace_back(text(int(_rows.size())), font);
    }
    return &_rows[size_t(column)];
}

const ORVASimpleRichTextRow* ORVARichListViewItem::getRichText(int column) const
{
    return column >= 0 && column < int(_rows.size()) ? &_rows[size_t(column)] : nullptr;
}

void ORVARichListViewItem::setup()
{
    const Q3ListView* const view = listView();
    if (!view) {
        return;
    }
    int contents = leastHeight;
    // The loop ends at the first column without a row; as the rows have no gaps, none is missed.
    for (int column = 0; column < view->columns() && getRichText(column); ++column) {
        if (getRichText(column)->font() != view->font()) {
            setRichText(column);
        }
        contents = qMax(contents, getRichText(column)->height());
    }
    // Rows 14 and 20 pixels high with an item margin of 1 give an item height of 22.
    setHeight(contents + 2 * view->itemMargin());
}

int ORVARichListViewItem::width(const QFontMetrics&, const Q3ListView* view, int column) const
{
    const ORVASimpleRichTextRow* const row = getRichText(column);
    return row ? row->widthUsed() + 2 * view->itemMargin() : widthWithoutRow;
}

void ORVARichListViewItem::paintCell(QPainter* painter, const QPalette& palette, int column, int width, int)
{
    const bool highlighted = isHighlighted(column);
    QPalette colors = palette;
    if (highlighted) {
        colors.setBrush(QPalette::Text, palette.highlightedText());
    }
    const QRect cell(0, 0, width, height());
    // The whole cell is filled here, margins included, which is why draw gets no paper.
    painter->fillRect(cell, highlighted ? palette.highlight() : palette.base());
    if (const ORVASimpleRichTextRow* row = getRichText(column)) {
        const int margin = listView()->itemMargin();
        row->draw(painter, margin, margin, cell.adjusted(margin, margin, -margin, -margin), colors, nullptr);
    }
}
