#pragma once

#include "ItemViewSignals.h"
#include "Q3ListView.h"

#include <QListWidget>

class Q3IconView;
class QDrag;

/// A picture with a text in a Q3IconView, which owns it.
class ORVAITEMVIEWS_EXPORT Q3IconViewItem : public QListWidgetItem
{
public:
    /// The new item stands last.
    explicit Q3IconViewItem(Q3IconView* parent, const QString& text = {}, const QPixmap& pixmap = {});
    /// The new item stands right after the given one; last when that is null.
    Q3IconViewItem(Q3IconView* parent, Q3IconViewItem* after, const QString& text = {}, const QPixmap& pixmap = {});

    Q3IconView* iconView() const;
    /// From 0, in the order of the view.
    int index() const;
    Q3IconViewItem* nextItem() const;
    void setPixmap(const QPixmap& pixmap);
    QPixmap pixmap() const;
    bool renameEnabled() const { return flags().testFlag(Qt::ItemIsEditable); }
    void setRenameEnabled(bool enabled);

private:
    void insertInto(Q3IconView* parent, int row, const QPixmap& pixmap);
};

/// A grid of pictures with texts.
///
/// Signals go out when the view has finished its own work, so that a listener may change or clear it.
class ORVAITEMVIEWS_EXPORT Q3IconView : public QListWidget
{
    Q_OBJECT
public:
    enum Arrangement { LeftToRight = 0, TopToBottom = 1 };
    /// Adjust arranges the items anew whenever the view's size changes.
    enum ResizeMode { Fixed = 0, Adjust = 1 };
    enum ItemTextPos { Bottom = 0, Right = 1 };

    explicit Q3IconView(QWidget* parent = nullptr);

    Q3IconViewItem* firstItem() const { return at(0); }
    Q3IconViewItem* lastItem() const { return at(count() - 1); }
    /// By a position in the viewport.
    Q3IconViewItem* findItem(const QPoint& position) const;
    /// Deletes the item as soon as no listener can be using it.
    void deleteItem(Q3IconViewItem* item);
    void clear();
    /// By their texts.
    void sort(bool ascending = true);

    Q3IconViewItem* currentItem() const { return static_cast<Q3IconViewItem*>(QListWidget::currentItem()); }
    void setCurrentItem(Q3IconViewItem* item);
    /// Selecting an item deselects the others unless they are kept.
    void setSelected(Q3IconViewItem* item, bool selected, bool keepOthers = false);
    void setSelectionMode(Q3ListView::SelectionMode mode);
    Q3ListView::SelectionMode selectionMode() const { return _selectionMode; }

    void setArrangement(Arrangement arrangement);
    Arrangement arrangement() const { return _arrangement; }
    void setResizeMode(ResizeMode mode);
    ResizeMode resizeMode() const { return _resizeMode; }
    void setItemTextPos(ItemTextPos position);
    ItemTextPos itemTextPos() const { return _textPosition; }
    /// Items are arranged when one comes or goes.
    void setAutoArrange(bool arrange);
    void setWordWrapIconText(bool wrap);
    /// Longer texts are cut with "..."; the items keep them whole.
    void setMaxItemTextLength(int characters);
    /// In pixels.
    void setMaxItemWidth(int width);
    void setItemsMovable(bool movable);
    /// Items whose text is cut show it whole as a tool tip.
    void setShowToolTips(bool show) { _showToolTips = show; }

signals:
    void selectionChanged();
    /// In the mode Single only; null when nothing is selected any more.
    void selectionChanged(Q3IconViewItem* item);
    /// The items are null beside the items; positions are global ones.
    void currentChanged(Q3IconViewItem* item);
    void clicked(Q3IconViewItem* item);
    void mouseButtonClicked(int button, Q3IconViewItem* item, const QPoint& position);
    void contextMenuRequested(Q3IconViewItem* item, const QPoint& position);
    void doubleClicked(Q3IconViewItem* item);
    void returnPressed(Q3IconViewItem* item);
    void itemRenamed(Q3IconViewItem* item, const QString& text);

protected:
    /// Asked when the user drags a selected item. The view runs the drag; null when there is nothing to run any more.
    virtual QDrag* dragObject() { return nullptr; }

    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void startDrag(Qt::DropActions actions) override;
    void commitData(QWidget* editor) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    friend class IconViewDelegate;
    friend class Q3IconViewItem;

    using ItemSignal = std::function<void(Q3IconViewItem*)>;
    Q3IconViewItem* at(int row) const { return static_cast<Q3IconViewItem*>(item(row)); }
    /// Nothing is sent when the item has gone in the meantime.
    void sendFor(const QModelIndex& index, ItemSignal signal);
    void applyLayout();
    QString shownText(const QString& text) const;

    ItemViewSignals _signals;
    Q3ListView::SelectionMode _selectionMode = Q3ListView::Single;
    Arrangement _arrangement = LeftToRight;
    ResizeMode _resizeMode = Fixed;
    ItemTextPos _textPosition = Bottom;
    int _maxTextLength = 255;
    int _maxItemWidth = 100;
    bool _showToolTips = true;
    bool _clearing = false;
    bool _pressed = false;
    QPersistentModelIndex _pressedIndex;
};
