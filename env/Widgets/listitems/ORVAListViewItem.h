#pragma once

#include "ORVAWidgetsExport.h"
#include "Q3ListViewItem.h"

#include <QColor>

/// An item of a striped list: rows alternate between two colours, and the current one has a third.
class ORVAWIDGETS_EXPORT ORVAListViewItem : public Q3ListViewItem
{
public:
    ORVAListViewItem(
        Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {},
        const QString& text2 = {}, const QString& text3 = {});
    ORVAListViewItem(
        Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {},
        const QString& text2 = {}, const QString& text3 = {});
    ORVAListViewItem(
        Q3ListView* parent, const QString& text0, const QString& text1 = {}, const QString& text2 = {},
        const QString& text3 = {});
    ORVAListViewItem(
        Q3ListViewItem* parent, const QString& text0, const QString& text1 = {}, const QString& text2 = {},
        const QString& text3 = {});

    void paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment) override;
    /// Finds the colour of the stripe that the item lies on.
    virtual void updateBackColor();
    virtual QColor backgroundColor();

protected:
    QColor _backColor;
};
