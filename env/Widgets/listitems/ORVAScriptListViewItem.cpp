/*
 * Passes two texts and a place in the list on to Q3ListViewItem and adds no behaviour. The
 * constructors without a predecessor delegate to the others with a null one, so each kind of
 * parent reaches the base at one place.
 */
#include "ORVAScriptListViewItem.h"

ORVAScriptListViewItem::ORVAScriptListViewItem(
    Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1)
    : Q3ListViewItem(parent, after, {text0, text1})
{
}

ORVAScriptListViewItem::ORVAScriptListViewItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1)
    : Q3ListViewItem(parent, after, {text0, text1})
{
}

ORVAScriptListViewItem::ORVAScriptListViewItem(Q3ListView* parent, const QString& text0, const QString& text1)
    : ORVAScriptListViewItem(parent, nullptr, text0, text1)
{
}

ORVAScriptListViewItem::ORVAScriptListViewItem(Q3ListViewItem* parent, const QString& text0, const QString& text1)
    : ORVAScriptListViewItem(parent, nullptr, text0, text1)
{
}
