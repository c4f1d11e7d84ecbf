#pragma once

#include "ItemViewSignals.h"
#include "Q3ListViewItem.h"

#include <QIcon>
#include <QPointer>
#include <QTreeView>

class ListViewModel;
struct ListViewColumn;

/// A tree or table of items that are objects of their own (Q3ListViewItem).
///
/// Signals go out when the view has finished its own work, so that a listener may change or clear the list, delete the
/// item that it was called for, or delete the view. Positions in "contents" coordinates count from the top of the first
/// row and do not change when the view scrolls; while rows differ in height, each counts there as one plain row.
class ORVAITEMVIEWS_EXPORT Q3ListView : public QTreeView
{
    Q_OBJECT
public:
    enum SelectionMode { Single = 0, Multi = 1, Extended = 2, NoSelection = 3 };
    /// Which columns fill the view's width.
    enum ResizeMode { NoColumn = 0, AllColumns = 1, LastColumn = 2 };
    /// Manual columns keep their width, Maximum ones grow with their contents.
    enum WidthMode { Manual = 0, Maximum = 1 };
    /// What becomes of an edited text when the editor loses the focus.
    enum RenameAction { Accept = 0, Reject = 1 };

    explicit Q3ListView(QWidget* parent = nullptr);
    ~Q3ListView() override;

    Q3ListViewItem* firstChild() const;
    /// The lowest item of the tree as it is opened.
    Q3ListViewItem* lastItem() const;
    /// Items at the top.
    int childCount() const;
    /// Takes an item that stands elsewhere or nowhere in, before the others.
    void insertItem(Q3ListViewItem* item);
    /// Lets an item go; the caller owns it from then on.
    void takeItem(Q3ListViewItem* item);
    /// Takes the item out at once and deletes it as soon as no listener can be using it.
    void deleteItem(Q3ListViewItem* item);
    /// Deletes all items, without a signal.
    virtual void clear();

    Q3ListViewItem* currentItem() const;
    void setCurrentItem(Q3ListViewItem* item, int column = 0);
    /// The selected item of the mode Single, else null.
    Q3ListViewItem* selectedItem() const;
    /// A row that becomes the current one does so with this column.
    void setSelected(Q3ListViewItem* item, bool selected, int column = 0);
    /// Selects these and no others, with one signal.
    void setSelectedItems(const QList<Q3ListViewItem*>& items);
    bool isSelected(const Q3ListViewItem* item) const { return item && item->isSelected(); }
    void setSelectionMode(SelectionMode mode);
    SelectionMode selectionMode() const { return _selectionMode; }
    void setOpen(Q3ListViewItem* item, bool open);
    bool isOpen(const Q3ListViewItem* item) const { return item && item->isOpen(); }

    /// Appends a column and returns its number. Without a width it grows with its contents.
    int addColumn(const QString& text, int width = -1);
    void removeColumn(int column);
    int columns() const;
    QString columnText(int column) const;
    void setColumnText(int column, const QString& text);
    void setColumnText(int column, const QIcon& icon, const QString& text);
    int columnAlignment(int column) const;
    /// A Qt::Alignment.
    void setColumnAlignment(int column, int alignment);
    void setColumnWidth(int column, int width);
    WidthMode columnWidthMode(int column) const;
    void setColumnWidthMode(int column, WidthMode mode);
    /// Makes the column as wide as its header and contents need.
    void adjustColumn(int column);
    void setResizeMode(ResizeMode mode);
    ResizeMode resizeMode() const { return _resizeMode; }

    /// Keeps the items sorted by a column from now on; -1 leaves them as they are.
    void setSorting(int column, bool ascending = true);
    int sortColumn() const;
    /// Sorts now, after keys have changed.
    void sort();

    int itemMargin() const { return _itemMargin; }
    void setItemMargin(int margin);
    int treeStepSize() const { return indentation(); }
    void setTreeStepSize(int pixels) { setIndentation(pixels); }
    /// Cells whose text is cut off show it whole as a tool tip.
    bool showToolTips() const { return _showToolTips; }
    void setShowToolTips(bool show) { _showToolTips = show; }
    RenameAction defaultRenameAction() const { return _renameAction; }
    void setDefaultRenameAction(RenameAction action) { _renameAction = action; }
    /// Tells at once of the texts of cells that have closed, in all views. Else listeners hear of them a moment later.
    static void sendRenamed();
    /// Sends what was typed into an open cell at once. Returns the cell's editor if it stays open.
    QPointer<QWidget> sendTypedText();
    /// Runs what may build the list anew. The user types on in the open cell if its row is still there.
    void keepTyping(const std::function<void()>& change);

    /// By a position in the viewport.
    Q3ListViewItem* itemAt(const QPoint& viewportPosition) const;
    /// In the viewport; empty when the item is not in view.
    QRect itemRect(const Q3ListViewItem* item) const;
    /// The top of the row, in contents coordinates.
    int itemPos(const Q3ListViewItem* item) const;
    /// Opens the item's parents and scrolls as far as needed.
    void ensureItemVisible(Q3ListViewItem* item);
    /// Scrolls a position in contents coordinates to the middle.
    void center(int x, int y);
    int contentsX() const { return horizontalOffset(); }
    int contentsY() const { return verticalOffset(); }
    QPoint contentsToViewport(const QPoint& position) const { return position - QPoint(contentsX(), contentsY()); }
    QPoint viewportToContents(const QPoint& position) const { return position + QPoint(contentsX(), contentsY()); }
    /// The height of a row with plain text.
    int plainRowHeight() const;

    QSize sizeHint() const override;
    void doItemsLayout() override;

public slots:
    void clearSelection();
    void selectAll(bool select);

signals:
    void selectionChanged();
    /// In the mode Single only; null when nothing is selected any more.
    void selectionChanged(Q3ListViewItem* item);
    void currentChanged(Q3ListViewItem* item);
    /// Positions are global ones. The item is null and the column -1 beside the items.
    void clicked(Q3ListViewItem* item, const QPoint& position, int column);
    void mouseButtonClicked(int button, Q3ListViewItem* item, const QPoint& position, int column);
    void contextMenuRequested(Q3ListViewItem* item, const QPoint& position, int column);
    void doubleClicked(Q3ListViewItem* item, const QPoint& position, int column);
    void returnPressed(Q3ListViewItem* item);
    void expanded(Q3ListViewItem* item);
    void collapsed(Q3ListViewItem* item);
    void itemRenamed(Q3ListViewItem* item, int column, const QString& text);

protected:
    using ItemSignal = std::function<void(Q3ListViewItem*)>;
    /// Once the view has finished its own work. Nothing is sent when the item has gone in the meantime.
    void sendFor(Q3ListViewItem* item, ItemSignal signal);

    /// Mouse and drag events in contents coordinates; those of this class do the view's own work.
    virtual void contentsMousePressEvent(QMouseEvent* event);
    virtual void contentsMouseReleaseEvent(QMouseEvent* event);
    virtual void contentsMouseMoveEvent(QMouseEvent* event);
    virtual void contentsMouseDoubleClickEvent(QMouseEvent* event);
    /// Accepts, so that the moves that follow arrive.
    virtual void contentsDragEnterEvent(QDragEnterEvent* event);
    virtual void contentsDragMoveEvent(QDragMoveEvent* event);
    virtual void contentsDragLeaveEvent(QDragLeaveEvent* event);
    virtual void contentsDropEvent(QDropEvent* event);

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    int verticalOffset() const override;

    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    QRegion visualRegionForSelection(const QItemSelection& selection) const override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    bool focusNextPrevChild(bool next) override;
    void commitData(QWidget* editor) override;
    /// Tab in a cell goes to the next one that can be edited.
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

private:
    friend class ListViewDelegate;
    friend class ListViewModel;
    friend class Q3ListViewItem;

    void showOpenState(Q3ListViewItem* item);
    void showVisibility(Q3ListViewItem* item);
    /// Tells the tree view which items are open or hidden, after they were shown all at once.
    void showStates();
    void toggled(const QModelIndex& index, bool open);
    /// Lets the tree view know all items; needed before it is asked about one.
    void bringUpToDate() const;
    void markSelected(const QItemSelection& selection, bool selected);
    /// Hands the items' marks to Qt's selection, which takes longer for each range that it has: done when it is needed,
    /// not for each item that a script selects.
    void showSelection();
    void sendSelectionChanged();
    void setUpRows();
    /// Lets columns with automatic width grow to the item's cells.
    void measure(const Q3ListViewItem* item);
    void layOutRowsAgain();
    void arrangeColumns();
    int naturalWidth(int column) const;
    int textWidth(const QString& text) const;
    int indentationOf(const Q3ListViewItem* item) const;
    bool isOnDecoration(const Q3ListViewItem* item, const QPoint& viewportPosition) const;

    /// What sendRenamed() has to tell.
    static std::vector<std::function<void()>> _renamed;

    ItemViewSignals _signals;
    ListViewModel* _model;
    /// The user has not been in a cell yet. Later, a command may have built the list anew while he was in another row
    /// than the first.
    bool _isUntouched = true;
    std::vector<ListViewColumn> _columns;
    SelectionMode _selectionMode = Single;
    ResizeMode _resizeMode = NoColumn;
    RenameAction _renameAction = Reject;
    int _itemMargin = 1;
    mutable int _plainRowHeight = 0;
    /// Widths of the Latin-1 characters in the view's font.
    mutable std::vector<float> _characterWidths;
    bool _showToolTips = true;
    bool _clearing = false;
    bool _selectionSignalWaits = false;
    /// Items are marked as selected or not that Qt's selection still has as they were.
    bool _selectionWaits = false;
    bool _showingSelection = false;
    bool _arrangingColumns = false;
    bool _arrangingWaits = false;
    bool _pressed = false;
    Q3ListViewItemPointer _pressedItem;
};
