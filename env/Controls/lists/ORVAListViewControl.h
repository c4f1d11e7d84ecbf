#pragma once

#include "ORVAFieldObserver.h"
#include "ORVAIdListView.h"
#include "ORVAItemViewControl.h"

class ORVAScriptListViewItem;

/// The tag "ListView": a table whose rows come from a text, or a tree that scripts build.
///
/// The text's first row names the columns. As a check list, its rows' ticks are the "0" and "1" of a toggle field.
/// Among the arguments, an item of another list counts as null.
class ORVACONTROLS_EXPORT ORVAListViewControl : public ORVAItemViewControl
{
    Q_OBJECT
public:
    ORVAListViewControl();
    void setupTypicalTags() override;
    void setupExplicitSizeTags() override;
    void setup(QWidget* parent) override;
    void setSizeHint(const QSize& size) override;

signals:
    void selectionChanged();
    void currentChanged(ORVAScriptListViewItem* item);
    void doubleClicked(ORVAScriptListViewItem* item);
    void returnPressed(ORVAScriptListViewItem* item);
    void itemRenamed(ORVAScriptListViewItem* item, int column, const QString& text);
    void collapsed(ORVAScriptListViewItem* item);
    void expanded(ORVAScriptListViewItem* item);
    void checkListItemChanged(ORVAScriptListViewItem* item);
    void clicked(ORVAScriptListViewItem* i, int column);
    void mouseButtonClicked(int button, ORVAScriptListViewItem* item, const QPoint& position, int column);

public slots:
    void fieldChanged();
    void toggleFieldChanged();
    void updateToggleField(Q3CheckListItem* item);
    void contextMenu(Q3ListViewItem* item, const QPoint& pos, int col);

    ORVAScriptListViewItem* itemForId(int id);
    ORVAScriptListViewItem* firstItem();
    ORVAScriptListViewItem* firstChild() { return firstItem(); }
    ORVAScriptListViewItem* lastItem();
    void ensureItemVisible(ORVAScriptListViewItem* item);
    /// Null unless only one item can be selected.
    ORVAScriptListViewItem* selectedItem();
    void setSelected(ORVAScriptListViewItem* item, bool selected);
    bool isSelected(ORVAScriptListViewItem* item);
    /// Both go over the whole tree, each item before its children.
    QVariantList selectedItemIds();
    QVariantList checkedItemIds();
    void clearSelection();
    ORVAScriptListViewItem* currentItem();
    void setCurrentItem(ORVAScriptListViewItem* item);

    /// With a width below 0 the column follows its contents.
    void setColumnWidth(int column, int w);
    void setColumnPixmapFile(int column, const QString& file);
    void setColumnText(int column, const QString& text);
    QString columnText(int column);
    void setSorting(int column, bool ascending);
    void addColumn(const QString& label);
    void removeColumn(int idx);
    void removeColumns();

    void clearItems();
    void removeItem(ORVAScriptListViewItem* item);

    /// Without a parent the new item stands at the top, without "after" first among its siblings.
    ORVAScriptListViewItem* insertItem() { return insertItem(QStringList()); }
    ORVAScriptListViewItem* insertItem(ORVAScriptListViewItem* after) { return insertItem(after, QStringList()); }
    ORVAScriptListViewItem* insertItem(const QStringList& texts) { return insertItem(nullptr, nullptr, texts); }
    ORVAScriptListViewItem* insertItem(ORVAScriptListViewItem* after, const QStringList& texts)
    {
        return insertItem(nullptr, after, texts);
    }
    ORVAScriptListViewItem* insertItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after)
    {
        return insertItem(parent, after, QStringList());
    }
    ORVAScriptListViewItem*
    insertItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after, const QStringList& texts);
    ORVAScriptListViewItem* insertCheckBoxItem() { return insertCheckBoxItem(nullptr); }
    ORVAScriptListViewItem* insertRadioControllerItem() { return insertRadioControllerItem(nullptr); }
    ORVAScriptListViewItem* insertRadioItem(ORVAScriptListViewItem* after) { return insertRadioItem(nullptr, after); }
    ORVAScriptListViewItem* insertCheckBoxItem(ORVAScriptListViewItem* after)
    {
        return insertCheckBoxItem(nullptr, after);
    }
    ORVAScriptListViewItem* insertRadioControllerItem(ORVAScriptListViewItem* after)
    {
        return insertRadioControllerItem(nullptr, after);
    }
    ORVAScriptListViewItem* insertRadioItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after);
    ORVAScriptListViewItem* insertCheckBoxItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after);
    ORVAScriptListViewItem* insertRadioControllerItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after);
    void setRootIsDecorated(bool flag);

    /// For scripts that write 0 for "after no item".
    ORVAScriptListViewItem* insertCheckBoxItem(ORVAScriptListViewItem* parent, int)
    {
        return insertCheckBoxItem(parent, nullptr);
    }
    ORVAScriptListViewItem* insertRadioItem(ORVAScriptListViewItem* parent, int)
    {
        return insertRadioItem(parent, nullptr);
    }
    ORVAScriptListViewItem* insertRadioControllerItem(ORVAScriptListViewItem* parent, int)
    {
        return insertRadioControllerItem(parent, nullptr);
    }
    ORVAScriptListViewItem* insertItem(ORVAScriptListViewItem* parent, int) { return insertItem(parent, nullptr); }
    ORVAScriptListViewItem* insertItem(ORVAScriptListViewItem* parent, int, const QStringList& texts)
    {
        return insertItem(parent, nullptr, texts);
    }
    ORVAScriptListViewItem* insertItem(int) { return insertItem(); }
    ORVAScriptListViewItem* insertItem(int, const QStringList& texts) { return insertItem(texts); }

    /// Builds the items from the field's last text.
    void delayedFieldUpdate();

private slots:
    void slotExpanded(Q3ListViewItem* item);
    void slotCollapsed(Q3ListViewItem* item);
    void slotCurrentChanged(Q3ListViewItem* item);
    void slotDoubleClicked(Q3ListViewItem* item);
    void slotReturnPressed(Q3ListViewItem* item);
    void slotClicked(Q3ListViewItem* item, const QPoint&, int column);
    void slotMouseButtonClicked(int button, Q3ListViewItem* item, const QPoint& position, int column);
    void slotItemRenamed(Q3ListViewItem* item, int col, const QString& text);
    void slotCheckListItemChanged(Q3CheckListItem* item);

private:
    void relaySignals();
    void readViewTags();
    void readCheckListTags();
    void setupListItems();
    void setupColumns(const QStringList& titles);
    void applyLayoutWords();
    void updateAutoSizing();
    void fitColumns();
    /// Gives the toggle text a character for each of the check items, and applies it.
    void setupToggleField(int count);
    bool mirrorsTicks() const { return _ready && _checkList && _toggleField; }
    void writeTicks();
    Q3ListViewItem* rowAt(int position) const;
    /// Whether the field has got the rows as the list shows them, in any order: a command has written them there, and
    /// the user may be typing into the next cell.
    bool isStored() const;
    Q3ListViewItem* own(ORVAScriptListViewItem* item) const;
    Q3ListViewItem* createInternalItem(Q3ListViewItem* parent, Q3ListViewItem* after, int id);
    Q3ListViewItem*
    createInternalCheckItem(Q3ListViewItem* parent, Q3ListViewItem* after, Q3CheckListItem::Type type, int id = -1);
    static void internalSetTexts(Q3ListViewItem* item, const QStringList& texts);

    ORVAIdListView* _listView = nullptr;
    QPointer<ORVAField> _toggleField;
    /// Those that were built from rows, in the order of the toggle text.
    QVector<Q3ListViewItemPointer> _checkItems;
    QString _rowSeparator;
    QString _columnSeparator;
    /// For each column the letters l, r or c for its alignment, and e when it can be edited.
    QStringList _layout;
    /// The text that the rows were built from, or will be.
    QString _lastValue;
    Q3ListView::ResizeMode _resizeMode = Q3ListView::LastColumn;
    bool _ready = false;
    bool _richText = false;
    bool _checkList = false;
    bool _isUpdateDelayed = false;
    bool _updatePending = false;
    /// A command may refuse the text by writing the field's old one.
    bool _isRenaming = false;

    /// The toggle text is being applied, and this is its item's turn.
    const Q3ListViewItem* _itemBeingTicked = nullptr;
    /// Meanwhile a command has ticked another item.
    bool _mustWriteTicks = false;
    /// Counts the toggle texts, so that one that was overtaken by a newer one is applied no further.
    int _toggleSerial = 0;
    ORVAFieldObserver _observer;
};
