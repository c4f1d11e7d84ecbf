#pragma once

#include "ItemViewSignals.h"
#include "Q3ListView.h"

#include <QListWidget>

/// An entry of a Q3ListBox; the box owns it.
class ORVAITEMVIEWS_EXPORT Q3ListBoxItem : public QListWidgetItem
{
public:
    explicit Q3ListBoxItem(const QString& text, const QPixmap& pixmap = {});
};

/// A list of texts, each with a pixmap or without, that are addressed by their index.
///
/// An index that does not exist changes nothing. Signals go out when the box has finished its own work, so that a
/// listener may change or clear the list.
class ORVAITEMVIEWS_EXPORT Q3ListBox : public QListWidget
{
    Q_OBJECT
public:
    explicit Q3ListBox(QWidget* parent = nullptr);

    /// -1 inserts at the end.
    void insertItem(const QString& text, int index = -1);
    void insertItem(const QPixmap& pixmap, const QString& text, int index = -1);
    void insertStringList(const QStringList& texts, int index = -1);
    void changeItem(const QString& text, int index);
    void changeItem(const QPixmap& pixmap, const QString& text, int index);
    void removeItem(int index);
    void clear();

    Q3ListBoxItem* item(int index) const { return static_cast<Q3ListBoxItem*>(QListWidget::item(index)); }
    /// -1 for null.
    int index(const Q3ListBoxItem* item) const { return item ? row(item) : -1; }
    /// Null when there is no such item.
    QString text(int index) const;
    /// 0 when there is no such item.
    int itemHeight(int index = 0) const;

    /// -1 when no item is current.
    int currentItem() const { return currentRow(); }
    void setCurrentItem(int index);
    /// The selected item of the mode Single, else null.
    Q3ListBoxItem* selectedItem() const;
    void setSelected(int index, bool selected);
    bool isSelected(int index) const;
    void setSelectionMode(Q3ListView::SelectionMode mode);
    Q3ListView::SelectionMode selectionMode() const { return _selectionMode; }

signals:
    void currentChanged(Q3ListBoxItem* item);
    /// Null without a current item.
    void returnPressed(Q3ListBoxItem* item);
    /// Null beside the items.
    void doubleClicked(Q3ListBoxItem* item);
    /// By double click or Return.
    void selected(int index);
    void selectionChanged();
    /// The position is a global one; the item is null beside the items.
    void contextMenuRequested(Q3ListBoxItem* item, const QPoint& position);

protected:
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    using ItemSignal = std::function<void(Q3ListBoxItem*)>;
    /// Nothing is sent when the item has gone in the meantime.
    void sendFor(const QModelIndex& index, ItemSignal signal);
    QItemSelection withNeighbours(int index) const;

    ItemViewSignals _signals;
    Q3ListView::SelectionMode _selectionMode = Q3ListView::Single;
    bool _clearing = false;
};
