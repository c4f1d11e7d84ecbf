#pragma once

#include <QStyledItemDelegate>

class Q3ListView;

/// Lets the items of a list view draw themselves and edits their texts.
class ListViewDelegate : public QStyledItemDelegate
{
public:
    explicit ListViewDelegate(Q3ListView* view);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void
    updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

protected:
    bool editorEvent(
        QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
        const QModelIndex& index) override;
    bool eventFilter(QObject* editor, QEvent* event) override;

private:
    Q3ListView* _view;
};
