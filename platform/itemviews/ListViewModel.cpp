#include "ListViewModel.h"

#include <QTimer>

ListViewModel::ListViewModel(Q3ListView* view) : QAbstractItemModel(view), _view(view), _root(new ListViewRoot(this))
{
    _root->_children = std::make_unique<ListViewBranch>();
}

ListViewModel::~ListViewModel() = default;

QModelIndex ListViewModel::indexOf(const Q3ListViewItem* item, int column) const
{
    if (!_isShown || !item || item == _root.get() || column >= columnCount()) {
        return {};
    }
    return createIndex(item->_holder->_children->rowOf(item), column, const_cast<Q3ListViewItem*>(item));
}

void ListViewModel::insert(Q3ListViewItem* holder, int row, Q3ListViewItem* item)
{
    if (!holder->_children) {
        holder->_children = std::make_unique<ListViewBranch>();
    }
    _needsSorting = _needsSorting || _sortColumn >= 0;
    if (!_isShown) {
        holder->_children->insert(row, item);
        _view->scheduleDelayedItemsLayout();
        return;
    }
    beginInsertRows(indexOf(holder), row, row);
    holder->_children->insert(row, item);
    endInsertRows();
}

void ListViewModel::take(Q3ListViewItem* item)
{
    Q3ListViewItem* holder = item->_holder;
    const int row = holder->_children->rowOf(item);
    if (_isShown) {
        _view->showSelection();
        beginRemoveRows(indexOf(holder), row, row);
    } else {
        item->_selected = false;
    }
    holder->_children->take(row);
    item->_holder = nullptr;
    if (_isShown) {
        endRemoveRows();
    }
}

std::unique_ptr<ListViewBranch> ListViewModel::takeAll()
{
    hide();
    std::unique_ptr<ListViewBranch> all = std::move(_root->_children);
    _root->_children = std::make_unique<ListViewBranch>();
    for (Q3ListViewItem* item : all->items()) {
        item->_holder = nullptr;
        item->forgetPointers();
    }
    return all;
}

void ListViewModel::show()
{
    sortChanged();
    if (_isShown || _view->columns() == 0 || _root->_children->count() == 0) {
        return;
    }
    beginInsertRows({}, 0, _root->_children->count() - 1);
    _isShown = true;
    endInsertRows();
    _view->showStates();
}

void ListViewModel::hide()
{
    if (!_isShown) {
        return;
    }
    const int count = _root->_children->count();
    if (count > 0) {
        beginRemoveRows({}, 0, count - 1);
    }
    _isShown = false;
    if (count > 0) {
        endRemoveRows();
    }
}

void ListViewModel::addColumn(const ListViewColumn& column)
{
    const int number = int(_view->_columns.size());
    beginInsertColumns({}, number, number);
    _view->_columns.push_back(column);
    endInsertColumns();
}

void ListViewModel::removeColumn(int column)
{
    if (_view->_columns.size() == 1) {
        _view->showSelection();
        hide();
    }
    beginRemoveColumns({}, column, column);
    _view->_columns.erase(_view->_columns.begin() + column);
    endRemoveColumns();
}

void ListViewModel::setSorting(int column, bool ascending)
{
    const bool same = column == _sortColumn && ascending == _ascending;
    _sortColumn = column;
    _ascending = ascending;
    if (same) {
        sortChanged();
    } else {
        sortAll();
    }
}

void ListViewModel::sortChanged()
{
    if (_needsSorting) {
        std::vector<const Q3ListViewItem*> holders;
        collectHolders(_root.get(), false, &holders);
        sort(holders);
        _needsSorting = false;
    }
}

void ListViewModel::sortAll()
{
    std::vector<const Q3ListViewItem*> holders;
    collectHolders(_root.get(), true, &holders);
    sort(holders);
    _needsSorting = false;
}

void ListViewModel::sortChildren(const Q3ListViewItem* holder)
{
    if (_needsSorting && holder->_children && holder->_children->isUnsorted) {
        sort({holder});
    }
}

void ListViewModel::keyChanged(const Q3ListViewItem* item)
{
    item->_holder->_children->isUnsorted = true;
    _needsSorting = true;
    _view->scheduleDelayedItemsLayout();
}

void ListViewModel::collectHolders(
    const Q3ListViewItem* item, bool all, std::vector<const Q3ListViewItem*>* holders) const
{
    if (!item->_children) {
        return;
    }
    if (all || item->_children->isUnsorted) {
        holders->push_back(item);
    }
    for (const Q3ListViewItem* child : item->_children->items()) {
        collectHolders(child, all, holders);
    }
}

void ListViewModel::sort(const std::vector<const Q3ListViewItem*>& holders)
{
    if (_sortColumn < 0 || holders.empty()) {
        return;
    }
    if (_isShown) {
        emit layoutAboutToBeChanged({}, VerticalSortHint);
    }
    for (const Q3ListViewItem* holder : holders) {
        holder->_children->sort(_sortColumn, _ascending, _collator);
    }
    if (_isShown) {
        const QModelIndexList before = persistentIndexList();
        QModelIndexList after;
        after.reserve(before.size());
        for (const QModelIndex& index : before) {
            after.append(indexOf(itemOf(index), index.column()));
        }
        changePersistentIndexList(before, after);
        emit layoutChanged({}, VerticalSortHint);
    }
}

QModelIndex ListViewModel::index(int row, int column, const QModelIndex& parent) const
{
    const Q3ListViewItem* holder = parent.isValid() ? itemOf(parent) : _root.get();
    const bool exists = _isShown && holder->_children && row >= 0 && row < holder->_children->count() && column >= 0 &&
                        column < columnCount();
    return exists ? createIndex(row, column, holder->_children->at(row)) : QModelIndex();
}

QModelIndex ListViewModel::parent(const QModelIndex& child) const
{
    return child.isValid() ? indexOf(itemOf(child)->_holder) : QModelIndex();
}

int ListViewModel::rowCount(const QModelIndex& parent) const
{
    if (!_isShown || parent.column() > 0) {
        return 0;
    }
    const Q3ListViewItem* holder = parent.isValid() ? itemOf(parent) : _root.get();
    return holder->_children ? holder->_children->count() : 0;
}

int ListViewModel::columnCount(const QModelIndex&) const
{
    return int(_view->_columns.size());
}

bool ListViewModel::hasChildren(const QModelIndex& parent) const
{
    return parent.isValid() ? itemOf(parent)->isExpandable() : rowCount() > 0;
}

Qt::ItemFlags ListViewModel::flags(const QModelIndex& index) const
{
    if (!index.isValid()) {
        return Qt::NoItemFlags;
    }
    const Q3ListViewItem* item = itemOf(index);
    Qt::ItemFlags flags = Qt::ItemIsSelectable;
    flags.setFlag(Qt::ItemIsEnabled, item->isEnabled());
    flags.setFlag(Qt::ItemIsEditable, item->renameEnabled(index.column()));
    return flags;
}

QVariant ListViewModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid()) {
        return {};
    }
    const Q3ListViewItem* item = itemOf(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return item->text(index.column());
    case Qt::DecorationRole: {
        const QPixmap* pixmap = item->pixmap(index.column());
        return pixmap ? QVariant(*pixmap) : QVariant();
    }
    default:
        return {};
    }
}

bool ListViewModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!index.isValid() || role != Qt::EditRole) {
        return false;
    }
    const QString text = value.toString();
    const int column = index.column();
    itemOf(index)->setText(column, text);
    // Qt's delegate still has the editor to close
    Q3ListView::_renamed.push_back([pointer = Q3ListViewItemPointer(itemOf(index)), column, text] {
        if (Q3ListView* const view = pointer.item() ? pointer.item()->listView() : nullptr) {
            view->sendFor(pointer.item(), [view, column, text](Q3ListViewItem* item) {
                emit view->itemRenamed(item, column, text);
            });
        }
    });
    QTimer::singleShot(0, _view, Q3ListView::sendRenamed);
    return true;
}

QVariant ListViewModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount()) {
        return {};
    }
    const ListViewColumn& column = _view->_columns[size_t(section)];
    switch (role) {
    case Qt::DisplayRole:
        return column.text;
    case Qt::DecorationRole:
        return column.icon.isNull() ? QVariant() : column.icon;
    case Qt::TextAlignmentRole:
        return column.alignment;
    default:
        return {};
    }
}
