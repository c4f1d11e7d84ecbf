#include "Q3ListViewItem.h"

#include "ListViewModel.h"
#include "Q3ListView.h"

#include <QBitArray>
#include <QPainter>

struct Q3ListViewItem::Extras
{
    QVector<QPixmap> pixmaps;
    QBitArray renameEnabled;
    std::shared_ptr<Q3ListViewItem*> pointer;
};

namespace {
/// Between the cell's edge, its pixmap and its text, besides the item margin.
constexpr int cellGap = 2;

QSize sizeOf(const QPixmap& pixmap)
{
    return pixmap.size() / pixmap.devicePixelRatio();
}
} // namespace

Q3ListViewItem::Q3ListViewItem()
    : _open(false), _selected(false), _visible(true), _enabled(true), _expandable(false), _dragEnabled(false),
      _multiLinesEnabled(false), _isSetUp(false), _isRoot(false)
{
}

Q3ListViewItem::Q3ListViewItem(Q3ListView* parent, const QStringList& texts) : Q3ListViewItem(parent, nullptr, texts) {}

Q3ListViewItem::Q3ListViewItem(Q3ListViewItem* parent, const QStringList& texts)
    : Q3ListViewItem(parent, nullptr, texts)
{
}

Q3ListViewItem::Q3ListViewItem(Q3ListView* parent, Q3ListViewItem* after, const QStringList& texts)
    : Q3ListViewItem(parent->_model->root(), after, texts)
{
}

Q3ListViewItem::Q3ListViewItem(Q3ListViewItem* parent, Q3ListViewItem* after, const QStringList& texts)
    : Q3ListViewItem()
{
    _texts = texts;
    insertInto(parent, after);
}

Q3ListViewItem::Q3ListViewItem(const Q3ListViewItem& other) : Q3ListViewItem()
{
    copyCells(other);
}

Q3ListViewItem& Q3ListViewItem::operator=(const Q3ListViewItem& other)
{
    if (this != &other) {
        copyCells(other);
        invalidateHeight();
    }
    return *this;
}

Q3ListViewItem::~Q3ListViewItem()
{
    if (_extras && _extras->pointer) {
        *_extras->pointer = nullptr;
    }
    leaveHolder();
}

void Q3ListViewItem::copyCells(const Q3ListViewItem& other)
{
    _texts = other._texts;
    if (other._extras) {
        extras().pixmaps = other._extras->pixmaps;
        extras().renameEnabled = other._extras->renameEnabled;
    }
    _enabled = other._enabled;
    _expandable = other._expandable;
    _dragEnabled = other._dragEnabled;
    _multiLinesEnabled = other._multiLinesEnabled;
}

Q3ListViewItem::Extras& Q3ListViewItem::extras()
{
    if (!_extras) {
        _extras = std::make_unique<Extras>();
    }
    return *_extras;
}

void Q3ListViewItem::insertInto(Q3ListViewItem* holder, Q3ListViewItem* after)
{
    _holder = holder;
    const int row = after && after->_holder == holder ? holder->_children->rowOf(after) + 1 : 0;
    if (ListViewModel* modelOfView = model()) {
        modelOfView->insert(holder, row, this);
        return;
    }
    if (!holder->_children) {
        holder->_children = std::make_unique<ListViewBranch>();
    }
    holder->_children->insert(row, this);
}

void Q3ListViewItem::leaveHolder()
{
    if (!_holder) {
        return;
    }
    if (ListViewModel* modelOfView = model()) {
        const ItemViewSignals::Hold hold(modelOfView->view()->_signals);
        modelOfView->take(this);
    } else {
        _holder->_children->take(_holder->_children->rowOf(this));
        _holder = nullptr;
    }
}

void Q3ListViewItem::forgetPointers()
{
    if (_extras && _extras->pointer) {
        *_extras->pointer = nullptr;
        _extras->pointer.reset();
    }
    if (_children) {
        for (Q3ListViewItem* child : _children->items()) {
            child->forgetPointers();
        }
    }
}

ListViewModel* Q3ListViewItem::model() const
{
    const Q3ListViewItem* top = this;
    while (top->_holder) {
        top = top->_holder;
    }
    return top->_isRoot ? static_cast<const ListViewRoot*>(top)->modelOfView() : nullptr;
}

Q3ListView* Q3ListViewItem::listView() const
{
    const ListViewModel* modelOfView = model();
    return modelOfView ? modelOfView->view() : nullptr;
}

Q3ListViewItem* Q3ListViewItem::parent() const
{
    return _holder && !_holder->_isRoot ? _holder : nullptr;
}

Q3ListViewItem* Q3ListViewItem::firstChild() const
{
    if (!_children) {
        return nullptr;
    }
    if (ListViewModel* modelOfView = model()) {
        modelOfView->sortChildren(this);
    }
    return _children->at(0);
}

Q3ListViewItem* Q3ListViewItem::nextSibling() const
{
    return _holder ? _holder->_children->at(_holder->_children->rowOf(this) + 1) : nullptr;
}

int Q3ListViewItem::childCount() const
{
    return _children ? _children->count() : 0;
}

int Q3ListViewItem::depth() const
{
    int steps = 0;
    for (const Q3ListViewItem* item = parent(); item; item = item->parent()) {
        ++steps;
    }
    return steps;
}

Q3ListViewItem* Q3ListViewItem::itemAbove() const
{
    if (!_holder) {
        return nullptr;
    }
    for (int row = _holder->_children->rowOf(this) - 1; row >= 0; --row) {
        Q3ListViewItem* sibling = _holder->_children->at(row);
        if (sibling->_visible) {
            return sibling->lastShown();
        }
    }
    return parent();
}

Q3ListViewItem* Q3ListViewItem::lastShown()
{
    if (_open && _children) {
        for (int row = _children->count() - 1; row >= 0; --row) {
            if (_children->at(row)->_visible) {
                return _children->at(row)->lastShown();
            }
        }
    }
    return this;
}

Q3ListViewItem* Q3ListViewItem::itemBelow() const
{
    if (_open) {
        for (Q3ListViewItem* child = firstChild(); child; child = child->nextSibling()) {
            if (child->_visible) {
                return child;
            }
        }
    }
    for (const Q3ListViewItem* item = this; item; item = item->parent()) {
        for (Q3ListViewItem* next = item->nextSibling(); next; next = next->nextSibling()) {
            if (next->_visible) {
                return next;
            }
        }
    }
    return nullptr;
}

void Q3ListViewItem::insertItem(Q3ListViewItem* item)
{
    item->leaveHolder();
    item->insertInto(this, nullptr);
}

void Q3ListViewItem::takeItem(Q3ListViewItem* item)
{
    if (item && item->_holder == this) {
        item->leaveHolder();
    }
}

void Q3ListViewItem::setText(int column, const QString& text)
{
    if (column < 0) {
        return;
    }
    while (_texts.count() <= column) {
        _texts.append(QString());
    }
    _texts[column] = text;
    ListViewModel* modelOfView = model();
    if (!modelOfView) {
        return;
    }
    if (column == modelOfView->sortColumn()) {
        modelOfView->keyChanged(this);
    }
    if (_multiLinesEnabled) {
        invalidateHeight();
    } else if (_isSetUp) {
        widthChanged();
        repaint();
    }
}

const QPixmap* Q3ListViewItem::pixmap(int column) const
{
    const bool exists = _extras && column >= 0 && column < _extras->pixmaps.count();
    return exists && !_extras->pixmaps.at(column).isNull() ? &_extras->pixmaps.at(column) : nullptr;
}

void Q3ListViewItem::setPixmap(int column, const QPixmap& pixmap)
{
    if (column < 0 || (pixmap.isNull() && !Q3ListViewItem::pixmap(column))) {
        return;
    }
    QVector<QPixmap>& pixmaps = extras().pixmaps;
    pixmaps.resize(std::max(pixmaps.count(), column + 1));
    pixmaps[column] = pixmap;
    invalidateHeight();
}

QString Q3ListViewItem::key(int column, bool) const
{
    return text(column);
}

void Q3ListViewItem::setOpen(bool open)
{
    if (_open == open) {
        return;
    }
    _open = open;
    if (Q3ListView* view = listView()) {
        view->showOpenState(this);
    }
}

void Q3ListViewItem::setSelected(bool selected)
{
    if (Q3ListView* view = listView()) {
        view->setSelected(this, selected);
    }
}

void Q3ListViewItem::setVisible(bool visible)
{
    if (_visible == visible) {
        return;
    }
    _visible = visible;
    if (Q3ListView* view = listView()) {
        view->showVisibility(this);
    }
}

void Q3ListViewItem::setEnabled(bool enabled)
{
    _enabled = enabled;
    repaint();
}

void Q3ListViewItem::setExpandable(bool expandable)
{
    if (_expandable == expandable) {
        return;
    }
    _expandable = expandable;
    if (Q3ListView* view = listView()) {
        view->scheduleDelayedItemsLayout();
    }
}

void Q3ListViewItem::setMultiLinesEnabled(bool enabled)
{
    _multiLinesEnabled = enabled;
    invalidateHeight();
}

bool Q3ListViewItem::renameEnabled(int column) const
{
    return _extras && column >= 0 && column < _extras->renameEnabled.size() && _extras->renameEnabled.at(column);
}

void Q3ListViewItem::setRenameEnabled(int column, bool enabled)
{
    if (column < 0 || enabled == renameEnabled(column)) {
        return;
    }
    QBitArray& columns = extras().renameEnabled;
    columns.resize(std::max(columns.size(), column + 1));
    columns.setBit(column, enabled);
}

void Q3ListViewItem::startRename(int column)
{
    Q3ListView* view = listView();
    if (view && renameEnabled(column)) {
        view->ensureItemVisible(this);
        view->setCurrentItem(this, column);
        const QModelIndex cell = view->_model->indexOf(this, column);
        if (QWidget* const open = view->indexWidget(cell)) {
            view->commitData(open);
            view->closeEditor(open, QAbstractItemDelegate::NoHint); // the new one shows what the item has now
        }
        view->edit(cell);
    }
}

int Q3ListViewItem::height() const
{
    if (!_isSetUp) {
        Q3ListViewItem* self = const_cast<Q3ListViewItem*>(this);
        self->_isSetUp = true;
        self->setup();
        widthChanged();
    }
    return _height;
}

void Q3ListViewItem::setup()
{
    const Q3ListView* view = listView();
    if (!view) {
        return;
    }
    int contents = 0;
    if (_extras) {
        for (const QPixmap& pixmap : qAsConst(_extras->pixmaps)) {
            contents = std::max(contents, sizeOf(pixmap).height());
        }
    }
    if (_multiLinesEnabled) {
        for (const QString& text : qAsConst(_texts)) {
            contents = std::max(contents, (text.count(QLatin1Char('\n')) + 1) * view->fontMetrics().lineSpacing());
        }
    }
    setHeight(std::max(view->plainRowHeight(), contents + 2 * view->itemMargin()));
}

int Q3ListViewItem::width(const QFontMetrics& metrics, const Q3ListView* view, int column) const
{
    const QString shown = text(column);
    const int textWidth = _multiLinesEnabled ? metrics.size(0, shown).width() : view->textWidth(shown);
    const QPixmap* picture = pixmap(column);
    return textWidth + 2 * (view->itemMargin() + cellGap) + (picture ? sizeOf(*picture).width() + cellGap : 0);
}

bool Q3ListViewItem::isHighlighted(int column) const
{
    return isSelected() && (column == 0 || listView()->allColumnsShowFocus());
}

void Q3ListViewItem::paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment)
{
    const Q3ListView* view = listView();
    if (isHighlighted(column)) {
        painter->fillRect(0, 0, width, height(), palette.brush(QPalette::Highlight));
    } else if (isSelected() || palette.brush(QPalette::Base) != view->palette().brush(QPalette::Base)) {
        // some styles have highlighted the whole row
        painter->fillRect(0, 0, width, height(), palette.brush(QPalette::Base));
    }
    int left = view->itemMargin() + cellGap;
    const int right = width - left;
    if (const QPixmap* picture = pixmap(column)) {
        painter->drawPixmap(left, (height() - sizeOf(*picture).height()) / 2, *picture);
        left += sizeOf(*picture).width() + cellGap;
    }
    const QString shown = text(column);
    if (shown.isEmpty() || right <= left) {
        return;
    }
    painter->setPen(palette.color(isHighlighted(column) ? QPalette::HighlightedText : QPalette::Text));
    const QRect place(left, 0, right - left, height());
    if (_multiLinesEnabled) {
        painter->drawText(place, alignment, shown);
    } else {
        const QString cut = painter->fontMetrics().elidedText(shown, Qt::ElideRight, place.width(), Qt::TextSingleLine);
        painter->drawText(place, alignment | Qt::TextSingleLine, cut);
    }
}

void Q3ListViewItem::repaint() const
{
    if (const Q3ListView* view = listView()) {
        view->viewport()->update();
    }
}

void Q3ListViewItem::widthChanged() const
{
    if (Q3ListView* view = listView()) {
        view->measure(this);
    }
}

void Q3ListViewItem::invalidateHeight()
{
    _isSetUp = false;
    if (Q3ListView* view = listView()) {
        view->scheduleDelayedItemsLayout();
    }
}

Q3ListViewItemPointer::Q3ListViewItemPointer(Q3ListViewItem* item)
{
    if (item) {
        std::shared_ptr<Q3ListViewItem*>& pointer = item->extras().pointer;
        if (!pointer) {
            pointer = std::make_shared<Q3ListViewItem*>(item);
        }
        _item = pointer;
    }
}
