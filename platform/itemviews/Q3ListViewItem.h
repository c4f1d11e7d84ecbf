#pragma once

#include "orvaItemViewsExport.h"

#include <QPixmap>
#include <QStringList>

#include <memory>

class ListViewBranch;
class ListViewModel;
class Q3ListView;
class QFontMetrics;
class QPainter;
class QPalette;

/// One row of a Q3ListView with its texts and its children.
///
/// An item belongs to the view or to the item that it was made in; deleting it takes it and its children out. Derived
/// classes may draw the cells themselves. Columns beyond those of the view keep their texts unseen.
class ORVAITEMVIEWS_EXPORT Q3ListViewItem
{
public:
    /// The new item stands before its siblings, or right after the given one.
    explicit Q3ListViewItem(Q3ListView* parent, const QStringList& texts = {});
    explicit Q3ListViewItem(Q3ListViewItem* parent, const QStringList& texts = {});
    Q3ListViewItem(Q3ListView* parent, Q3ListViewItem* after, const QStringList& texts = {});
    Q3ListViewItem(Q3ListViewItem* parent, Q3ListViewItem* after, const QStringList& texts = {});
    /// The copy has the same cells, no children, and stands in no view.
    Q3ListViewItem(const Q3ListViewItem& other);
    Q3ListViewItem& operator=(const Q3ListViewItem& other);
    virtual ~Q3ListViewItem();

    /// The kind of item: 0 here, 1 for check items, any other number in classes of one's own.
    virtual int rtti() const { return 0; }

    /// Null for an item that stands in no view.
    Q3ListView* listView() const;
    /// Null for an item at the top.
    Q3ListViewItem* parent() const;
    Q3ListViewItem* firstChild() const;
    Q3ListViewItem* nextSibling() const;
    int childCount() const;
    /// 0 at the top.
    int depth() const;
    /// The neighbours as drawn: children of closed items and hidden items are passed over.
    Q3ListViewItem* itemAbove() const;
    Q3ListViewItem* itemBelow() const;
    /// Takes an item that stands elsewhere or nowhere in as first child.
    void insertItem(Q3ListViewItem* item);
    /// Lets a child go; the caller owns it from then on.
    void takeItem(Q3ListViewItem* item);

    virtual QString text(int column) const { return _texts.value(column); }
    virtual void setText(int column, const QString& text);
    /// Null when the cell has none.
    const QPixmap* pixmap(int column) const;
    virtual void setPixmap(int column, const QPixmap& pixmap);
    /// The text by which the view sorts.
    virtual QString key(int column, bool ascending) const;

    bool isOpen() const { return _open; }
    virtual void setOpen(bool open);
    bool isSelected() const { return _selected; }
    virtual void setSelected(bool selected);
    bool isVisible() const { return _visible; }
    void setVisible(bool visible);
    bool isEnabled() const { return _enabled; }
    void setEnabled(bool enabled);
    /// An expandable item can be opened even while it has no children.
    bool isExpandable() const { return _expandable || childCount() > 0; }
    void setExpandable(bool expandable);
    /// Dragging the mouse from a drag-enabled item does not extend the selection.
    bool dragEnabled() const { return _dragEnabled; }
    void setDragEnabled(bool enabled) { _dragEnabled = enabled; }
    bool multiLinesEnabled() const { return _multiLinesEnabled; }
    void setMultiLinesEnabled(bool enabled);
    bool renameEnabled(int column) const;
    void setRenameEnabled(int column, bool enabled);
    /// Opens the editor in the cell when renaming is enabled there.
    void startRename(int column);

    /// Runs when the user clicks the item's indicator or presses the space bar on it.
    virtual void activate() {}

    /// The height of the row; the first call runs setup().
    int height() const;
    /// Finds out the height of the row and tells it by setHeight().
    virtual void setup();
    /// True for a class whose height and width are costly to find out: its rows are asked only when they come into
    /// view.
    virtual bool isSetUpWhenShown() const { return false; }
    virtual int width(const QFontMetrics& metrics, const Q3ListView* view, int column) const;
    /// Draws the cell at (0, 0) with the given width and the height of the row.
    virtual void paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment);
    /// Pixels that the class draws in front of pixmap and text.
    virtual int indicatorWidth(int) const { return 0; }
    void repaint() const;

protected:
    /// Whether the cell is drawn in the colours of a selection.
    bool isHighlighted(int column) const;
    void setHeight(int height) { _height = height; }
    /// The cells' widths are new: columns with automatic width make room.
    void widthChanged() const;
    /// Has the row laid out again.
    void invalidateHeight();

private:
    friend class ListViewBranch;
    friend class ListViewModel;
    friend class ListViewRoot;
    friend class Q3ListView;
    friend class Q3ListViewItemPointer;

    struct Extras;
    Q3ListViewItem();
    void insertInto(Q3ListViewItem* holder, Q3ListViewItem* after);
    void leaveHolder();
    Q3ListViewItem* lastShown();
    void forgetPointers();
    Extras& extras();
    void copyCells(const Q3ListViewItem& other);
    ListViewModel* model() const;

    Q3ListViewItem* _holder = nullptr;
    QStringList _texts;
    std::unique_ptr<Extras> _extras;
    std::unique_ptr<ListViewBranch> _children;
    int _position = 0;
    int _line = -1;
    int _height = 0;
    bool _open : 1;
    bool _selected : 1;
    bool _visible : 1;
    bool _enabled : 1;
    bool _expandable : 1;
    bool _dragEnabled : 1;
    bool _multiLinesEnabled : 1;
    bool _isSetUp : 1;
    bool _isRoot : 1;
};

/// Points to an item as long as it stands in its view; null from then on.
class ORVAITEMVIEWS_EXPORT Q3ListViewItemPointer
{
public:
    Q3ListViewItemPointer() = default;
    explicit Q3ListViewItemPointer(Q3ListViewItem* item);
    Q3ListViewItem* item() const { return _item ? *_item : nullptr; }

private:
    std::shared_ptr<Q3ListViewItem*> _item;
};
