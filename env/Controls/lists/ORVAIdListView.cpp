#include "ORVAIdListView.h"

#include "ORVAMessage.h"

ORVAIdListView::ORVAIdListView(QWidget* parent) : Q3ListView(parent) {}

int ORVAIdListView::registerItem(Q3ListViewItem* item, int id)
{
    if (id == -1) {
        id = _nextId++;
    }
    _ids.insert(item, id);
    _items.insert(id, item);
    return id;
}

void ORVAIdListView::deregisterItem(Q3ListViewItem* item)
{
    const auto known = _ids.constFind(item);
    if (known != _ids.cend()) {
        if (_items.value(*known) == item) {
            _items.remove(*known);
        }
        _ids.erase(known);
    }
    for (Q3ListViewItem* child = item->firstChild(); child; child = child->nextSibling()) {
        deregisterItem(child);
    }
}

int ORVAIdListView::idForItem(const Q3ListViewItem* item) const
{
    const int id = _ids.value(item, -1);
    if (id == -1) {
        orvaError("ORVAIdListView") << "item id not found, should not happen!";
    }
    return id;
}

Q3ListViewItem* ORVAIdListView::itemForId(int id) const
{
    Q3ListViewItem* const item = _items.value(id);
    if (!item) {
        orvaError("ORVAIdListView") << "item not found for given id: " << id;
    }
    return item;
}

void ORVAIdListView::setSizeHint(const QSize& size)
{
    _sizeHint = size;
    updateGeometry();
}

QSize ORVAIdListView::sizeHint() const
{
    QSize size = Q3ListView::sizeHint();
    if (_sizeHint.width() > 0) {
        size.setWidth(_sizeHint.width());
    }
    if (_sizeHint.height() > 0) {
        size.setHeight(_sizeHint.height());
    }
    if (minimumHeight() > 0) {
        size.setHeight(minimumHeight());
    }
    return size;
}

void ORVAIdListView::clear()
{
    _ids.clear();
    _items.clear();
    _nextId = 0;
    Q3ListView::clear();
}

void ORVAIdListView::emitCheckListItemChanged(Q3CheckListItem* item)
{
    sendFor(
        item, [this](Q3ListViewItem* changed) { emit checkListItemChanged(static_cast<Q3CheckListItem*>(changed)); });
}

void ORVACheckListItem::stateChange(bool on)
{
    Q3CheckListItem::stateChange(on);
    if (auto* view = qobject_cast<ORVAIdListView*>(listView())) {
        view->emitCheckListItemChanged(this);
    }
}

#include "moc_ORVAIdListView.cpp"
