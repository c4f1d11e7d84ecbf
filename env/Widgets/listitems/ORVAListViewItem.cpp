/*
 * Paints list rows in alternating stripes and gives the current item a colour of its own. Each
 * call of paintCell asks backgroundColor, which has updateBackColor work out the stripe again and
 * then lets the current item's colour take precedence. The constructors only hand parent,
 * predecessor and four texts on to Q3ListViewItem.
 */
#include "ORVAListViewItem.h"

#include "ORVAGlobalResources.h"
#include "Q3ListView.h"

#include <QPainter>

ORVAListViewItem::ORVAListViewItem(
    Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1, const QString& text2,
    const QString& text3)
    : Q3ListViewItem(parent, after, {text0, text1, text2, text3})
{
}

ORVAListViewItem::ORVAListViewItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1, const QString& text2,
    const QString& text3)
    : Q3ListViewItem(parent, after, {text0, text1, text2, text3})
{
}

ORVAListViewItem::ORVAListViewItem(
    Q3ListView* parent, const QString& text0, const QString& text1, const QString& text2, const QString& text3)
    : ORVAListViewItem(parent, nullptr, text0, text1, text2, text3)
{
}

ORVAListViewItem::ORVAListViewItem(
    Q3ListViewItem* parent, const QString& text0, const QString& text1, const QString& text2, const QString& text3)
    : ORVAListViewItem(parent, nullptr, text0, text1, text2, text3)
{
}

void ORVAListViewItem::updateBackColor()
{
    // By the line, not by the item above: that one may not have been painted since the list changed or scrolled.
    const Q3ListView* const view = listView();
    const int line = view ? view->itemPos(this) / view->plainRowHeight() : 0;
    _backColor = line % 2 == 0 ? *ORVAGlobalResources::getBackColor1() : *ORVAGlobalResources::getBackColor2();
}

QColor ORVAListViewItem::backgroundColor()
{
    updateBackColor();
    // The stripe stays in _backColor even for the current item; only the returned colour differs.
    const bool isCurrent = listView() && listView()->currentItem() == this;
    return isCurrent ? *ORVAGlobalResources::getSelectedBackColor() : _backColor;
}

void ORVAListViewItem::paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment)
{
    QPalette colors = palette;
    // The base class paints with this changed copy, so its Base colour agrees with the fill below.
    colors.setColor(QPalette::Base, backgroundColor());
    colors.setColor(QPalette::WindowText, Qt::black);
    colors.setColor(QPalette::Text, Qt::black);
    painter->fillRect(0, 0, width, height(), colors.base());
    Q3ListViewItem::paintCell(painter, colors, column, width, alignment);
}
