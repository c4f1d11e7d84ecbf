#pragma once

#include "ORVAScriptListViewItem.h"
#include "ORVASimpleRichTextRow.h"

#include <QColor>

/// An item whose cells show rich text, in pieces as ORVASimpleRichTextRow reads them.
class ORVAWIDGETS_EXPORT ORVARichListViewItem : public ORVAScriptListViewItem
{
public:
    ORVARichListViewItem(Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {});
    ORVARichListViewItem(
        Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {});
    ORVARichListViewItem(Q3ListView* parent, const QString& text0, const QString& text1 = {});
    ORVARichListViewItem(Q3ListViewItem* parent, const QString& text0, const QString& text1 = {});

    void setText(int column, const QString& text) override;
    void setup() override;
    bool isSetUpWhenShown() const override { return true; }
    int width(const QFontMetrics& metrics, const Q3ListView* view, int column) const override;
    void paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment) override;

protected:
    /// Makes the column's row anew from its text, and the missing rows before it. The result is valid until the next
    /// call.
    ORVASimpleRichTextRow* setRichText(int column);
    /// Null for a column that was never set.
    const ORVASimpleRichTextRow* getRichText(int column) const;

    /// For derived classes.
    QColor _color;

private:
    std::vector<ORVASimpleRichTextRow> _rows;
};
