#pragma once

#include "Q3ListViewItem.h"

#include <QList>

class QCollator;

/// The children of one item in their order, which it owns. Each child knows its place, so finding it takes no search.
class ListViewBranch
{
public:
    ListViewBranch() = default;
    ListViewBranch(const ListViewBranch&) = delete;
    ListViewBranch& operator=(const ListViewBranch&) = delete;
    ~ListViewBranch();

    int count() const { return _items.count(); }
    Q3ListViewItem* at(int row) const { return _items.value(row); }
    const QList<Q3ListViewItem*>& items() const { return _items; }
    int rowOf(const Q3ListViewItem* item) const;

    void insert(int row, Q3ListViewItem* item);
    void take(int row);
    /// Sorts by the items' keys, equal ones keeping their order.
    void sort(int column, bool ascending, const QCollator& collator);

    /// Items or keys have changed since the last sorting.
    bool isUnsorted = false;

private:
    QList<Q3ListViewItem*> _items;
    /// An item's place is its _position less that of the first; right for this many from the front.
    int _firstPosition = 0;
    mutable int _numbered = 0;
};
