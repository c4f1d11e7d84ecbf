#pragma once

#include "ORVAControlsExport.h"
#include "Q3CheckListItem.h"
#include "Q3ListView.h"

#include <QHash>

/// A list view whose items have numbers, by which scripts name them.
///
/// Whoever deletes a single item deregisters it first.
class ORVACONTROLS_EXPORT ORVAIdListView : public Q3ListView
{
    Q_OBJECT
public:
    explicit ORVAIdListView(QWidget* parent);

    /// -1 takes the next automatic id. Returns the id; of two items with one id the later is found.
    int registerItem(Q3ListViewItem* item, int id);
    /// Forgets the ids of the item and of all below it.
    void deregisterItem(Q3ListViewItem* item);
    /// -1 or null, with a message, for what is not registered.
    int idForItem(const Q3ListViewItem* item) const;
    Q3ListViewItem* itemForId(int id) const;
    /// Sets the next automatic id.
    void setIdCount(int count) { _nextId = count; }

    /// A side of 0 or less is not set.
    void setSizeHint(const QSize& size);
    QSize sizeHint() const override;
    /// Also starts the automatic ids at 0 again.
    void clear() override;
    virtual void emitCheckListItemChanged(Q3CheckListItem* item);

signals:
    void checkListItemChanged(Q3CheckListItem* item);

private:
    QHash<const Q3ListViewItem*, int> _ids;
    QHash<int, Q3ListViewItem*> _items;
    int _nextId = 0;
    QSize _sizeHint;
};

/// A check item that reports its changes through its view, if that is an ORVAIdListView.
class ORVACONTROLS_EXPORT ORVACheckListItem : public Q3CheckListItem
{
public:
    using Q3CheckListItem::Q3CheckListItem;

protected:
    void stateChange(bool on) override;
};
