#include "ListViewBranch.h"

#include <QCollator>

#include <algorithm>

ListViewBranch::~ListViewBranch()
{
    for (Q3ListViewItem* item : qAsConst(_items)) {
        item->_holder = nullptr;
        delete item;
    }
}

int ListViewBranch::rowOf(const Q3ListViewItem* item) const
{
    const int place = item->_position - _firstPosition;
    if (place >= 0 && place < _numbered && _items.at(place) == item) {
        return place;
    }
    while (_numbered < _items.count()) {
        _items.at(_numbered)->_position = _firstPosition + _numbered;
        ++_numbered;
    }
    return item->_position - _firstPosition;
}

void ListViewBranch::insert(int row, Q3ListViewItem* item)
{
    if (row == 0) {
        item->_position = --_firstPosition;
        ++_numbered;
    } else if (row <= _numbered) {
        item->_position = _firstPosition + row;
        _numbered = row + 1;
    }
    _items.insert(row, item);
    isUnsorted = true;
}

void ListViewBranch::take(int row)
{
    _items.removeAt(row);
    if (row == 0) {
        ++_firstPosition;
        --_numbered;
    } else {
        _numbered = std::min(_numbered, row);
    }
}

void ListViewBranch::sort(int column, bool ascending, const QCollator& collator)
{
    struct Entry
    {
        QCollatorSortKey key;
        Q3ListViewItem* item;
    };
    std::vector<Entry> entries;
    entries.reserve(size_t(_items.count()));
    for (Q3ListViewItem* item : qAsConst(_items)) {
        entries.push_back({collator.sortKey(item->key(column, ascending)), item});
    }
    std::stable_sort(entries.begin(), entries.end(), [ascending](const Entry& a, const Entry& b) {
        return ascending ? a.key.compare(b.key) < 0 : b.key.compare(a.key) < 0;
    });
    std::transform(entries.begin(), entries.end(), _items.begin(), [](const Entry& entry) { return entry.item; });
    _numbered = 0;
    isUnsorted = false;
}
