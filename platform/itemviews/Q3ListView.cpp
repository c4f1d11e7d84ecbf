#include "Q3ListView.h"

#include "itemViewEvents.h"
#include "ListViewDelegate.h"
#include "ListViewModel.h"

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolTip>

namespace {

/// The property of a cell's editor with the text that listeners know already.
constexpr const char* sentText = "sentText";

QMouseEvent moved(const QMouseEvent* event, const QPoint& position)
{
    QMouseEvent copy(
        event->type(), position, event->windowPos(), event->screenPos(), event->button(), event->buttons(),
        event->modifiers(), event->source());
    copy.setTimestamp(event->timestamp());
    copy.setAccepted(event->isAccepted());
    return copy;
}

} // namespace

std::vector<std::function<void()>> Q3ListView::_renamed;

Q3ListView::Q3ListView(QWidget* parent) : QTreeView(parent), _model(new ListViewModel(this))
{
    setItemDelegate(new ListViewDelegate(this));
    setModel(_model);
    setSelectionMode(Single);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setEditTriggers(SelectedClicked | EditKeyPressed);
    header()->setStretchLastSection(false);
    header()->setHighlightSections(false);
    header()->setSectionsMovable(false);
    header()->setSectionsClickable(true);
    connect(header(), &QHeaderView::sectionClicked, this, [this](int column) {
        if (sortColumn() >= 0) {
            setSorting(column, column != sortColumn() || !_model->isAscending());
        }
    });
    connect(header(), &QHeaderView::sectionResized, this, [this](int column, int, int size) {
        if (!_arrangingColumns) {
            setColumnWidth(column, size);
        }
    });
    connect(this, &QTreeView::expanded, this, [this](const QModelIndex& index) { toggled(index, true); });
    connect(this, &QTreeView::collapsed, this, [this](const QModelIndex& index) { toggled(index, false); });
}

Q3ListView::~Q3ListView()
{
    // a listener that deletes the view may still use the item that it was called for
    Q3ListView::clear();
}

void Q3ListView::sendFor(Q3ListViewItem* item, ItemSignal signal)
{
    if (!item) {
        _signals.send([signal = std::move(signal)] { signal(nullptr); });
        return;
    }
    _signals.send([pointer = Q3ListViewItemPointer(item), signal = std::move(signal)] {
        if (pointer.item()) {
            signal(pointer.item());
        }
    });
}

// Items

Q3ListViewItem* Q3ListView::firstChild() const
{
    return _model->root()->firstChild();
}

Q3ListViewItem* Q3ListView::lastItem() const
{
    const_cast<ListViewModel*>(_model)->sortChanged();
    for (int row = childCount() - 1; row >= 0; --row) {
        Q3ListViewItem* item = _model->root()->_children->at(row);
        if (item->isVisible()) {
            return item->lastShown();
        }
    }
    return nullptr;
}

int Q3ListView::childCount() const
{
    return _model->root()->childCount();
}

void Q3ListView::insertItem(Q3ListViewItem* item)
{
    _model->root()->insertItem(item);
}

void Q3ListView::takeItem(Q3ListViewItem* item)
{
    if (item && item->listView() == this) {
        item->leaveHolder();
    }
}

void Q3ListView::deleteItem(Q3ListViewItem* item)
{
    if (item && item->listView() == this) {
        const ItemViewSignals::Hold hold(_signals);
        item->leaveHolder();
        item->forgetPointers();
        _signals.dispose(item);
    }
}

void Q3ListView::clear()
{
    const ItemViewSignals::Hold hold(_signals);
    _clearing = true;
    std::unique_ptr<ListViewBranch> removed = _model->takeAll();
    _clearing = false;
    _signals.dispose(removed.release());
    for (ListViewColumn& column : _columns) {
        column.contentsWidth = 0;
    }
    scheduleDelayedItemsLayout();
}

void Q3ListView::bringUpToDate() const
{
    if (!_model->isShown()) {
        const_cast<Q3ListView*>(this)->executeDelayedItemsLayout();
    }
}

void Q3ListView::doItemsLayout()
{
    const ItemViewSignals::Hold hold(_signals);
    _model->show();
    setUpRows();
    QTreeView::doItemsLayout();
    arrangeColumns();
}

void Q3ListView::setUpRows()
{
    const int plain = plainRowHeight();
    bool areEqual = true;
    int line = 0;
    const std::function<void(const ListViewBranch*)> setUpBranch = [&](const ListViewBranch* branch) {
        for (Q3ListViewItem* item : branch->items()) {
            if (!item->_visible) {
                continue;
            }
            item->_line = line++;
            areEqual = areEqual && !item->isSetUpWhenShown() && item->height() == plain;
            if (!areEqual && !item->isSetUpWhenShown()) {
                item->height();
            }
            if (item->_open && item->_children) {
                setUpBranch(item->_children.get());
            }
        }
    };
    setUpBranch(_model->root()->_children.get());
    setUniformRowHeights(areEqual);
}

void Q3ListView::showStates()
{
    const std::function<void(const ListViewBranch*)> showBranch = [&](const ListViewBranch* branch) {
        for (Q3ListViewItem* item : branch->items()) {
            if (item->_open) {
                QTreeView::expand(_model->indexOf(item));
            }
            if (!item->_visible) {
                showVisibility(item);
            }
            if (item->_children) {
                showBranch(item->_children.get());
            }
        }
    };
    showBranch(_model->root()->_children.get());
}

void Q3ListView::showOpenState(Q3ListViewItem* item)
{
    const ItemViewSignals::Hold hold(_signals);
    const bool open = item->isOpen();
    if (_model->isShown()) {
        QTreeView::setExpanded(_model->indexOf(item), open);
        scheduleDelayedItemsLayout();
    }
    sendFor(item, [this, open](Q3ListViewItem* changed) {
        if (open) {
            emit expanded(changed);
        } else {
            emit collapsed(changed);
        }
    });
}

void Q3ListView::toggled(const QModelIndex& index, bool open)
{
    Q3ListViewItem* item = ListViewModel::itemOf(index);
    if (item->isOpen() != open) {
        item->setOpen(open);
    }
}

void Q3ListView::showVisibility(Q3ListViewItem* item)
{
    if (_model->isShown()) {
        const QModelIndex index = _model->indexOf(item);
        setRowHidden(index.row(), index.parent(), !item->isVisible());
    }
}

void Q3ListView::setOpen(Q3ListViewItem* item, bool open)
{
    if (item) {
        item->setOpen(open);
    }
}

// Selection

Q3ListViewItem* Q3ListView::currentItem() const
{
    bringUpToDate();
    return ListViewModel::itemOf(currentIndex());
}

void Q3ListView::setCurrentItem(Q3ListViewItem* item, int column)
{
    const ItemViewSignals::Hold hold(_signals);
    bringUpToDate();
    selectionModel()->setCurrentIndex(_model->indexOf(item, column), QItemSelectionModel::NoUpdate);
}

Q3ListViewItem* Q3ListView::selectedItem() const
{
    if (_selectionMode != Single) {
        return nullptr;
    }
    const QModelIndexList rows = selectionModel()->selectedRows();
    return rows.isEmpty() ? nullptr : ListViewModel::itemOf(rows.first());
}

void Q3ListView::setSelected(Q3ListViewItem* item, bool selected, int column)
{
    if (!item || item->isSelected() == selected || item->listView() != this || _selectionMode == NoSelection) {
        return;
    }
    const ItemViewSignals::Hold hold(_signals);
    if (_selectionMode != Single) {
        item->_selected = selected;
        _selectionWaits = true;
        viewport()->update();
        sendSelectionChanged();
        return;
    }
    bringUpToDate();
    const QModelIndex index = _model->indexOf(item, column);
    const auto action = selected ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::Deselect;
    if (selected && item != currentItem()) {
        selectionModel()->setCurrentIndex(index, action | QItemSelectionModel::Rows);
    } else {
        selectionModel()->select(index, action | QItemSelectionModel::Rows); // an open cell stays open
    }
}

void Q3ListView::showSelection()
{
    if (!_selectionWaits) {
        return;
    }
    bringUpToDate();
    if (!_model->isShown()) {
        return;
    }
    _selectionWaits = false;
    QItemSelection selection;
    const std::function<void(const ListViewBranch*)> collect = [&](const ListViewBranch* branch) {
        const Q3ListViewItem* first = nullptr;
        const Q3ListViewItem* last = nullptr;
        const auto endRange = [&] {
            if (first) {
                selection.append(QItemSelectionRange(_model->indexOf(first), _model->indexOf(last, columns() - 1)));
            }
            first = nullptr;
        };
        for (const Q3ListViewItem* item : branch->items()) {
            if (item->_selected) {
                first = first ? first : item;
                last = item;
            } else {
                endRange();
            }
            if (item->_children) {
                collect(item->_children.get());
            }
        }
        endRange();
    };
    collect(_model->root()->_children.get());
    const QScopedValueRollback<bool> showing(_showingSelection, true);
    // These are whole rows: told to make them so, Qt would compare each range with each other.
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

void Q3ListView::setSelectedItems(const QList<Q3ListViewItem*>& items)
{
    const ItemViewSignals::Hold hold(_signals);
    bringUpToDate();
    showSelection();
    std::vector<std::pair<const Q3ListViewItem*, QModelIndex>> rows;
    for (const Q3ListViewItem* item : items) {
        if (item->listView() == this && _selectionMode != NoSelection) {
            rows.emplace_back(item->parent(), _model->indexOf(item));
        }
    }
    std::sort(rows.begin(), rows.end());
    // Qt compares each range of a selection with each other, so neighbours are joined.
    QItemSelection selection;
    for (size_t first = 0, last = 0; first < rows.size(); first = ++last) {
        while (last + 1 < rows.size() && rows[last + 1].first == rows[last].first &&
               rows[last + 1].second.row() <= rows[last].second.row() + 1) {
            ++last;
        }
        selection.select(rows[first].second, rows[last].second);
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void Q3ListView::setSelectionMode(SelectionMode mode)
{
    showSelection();
    _selectionMode = mode;
    QTreeView::setSelectionMode(toolkitMode(mode));
}

void Q3ListView::clearSelection()
{
    const ItemViewSignals::Hold hold(_signals);
    showSelection();
    QTreeView::clearSelection();
}

void Q3ListView::selectAll(bool select)
{
    if (!select) {
        clearSelection();
    } else if (_selectionMode == Multi || _selectionMode == Extended) {
        const ItemViewSignals::Hold hold(_signals);
        bringUpToDate();
        showSelection();
        QTreeView::selectAll();
    }
}

void Q3ListView::markSelected(const QItemSelection& selection, bool selected)
{
    for (const QItemSelectionRange& range : selection) {
        for (int row = range.top(); row <= range.bottom(); ++row) {
            ListViewModel::itemOf(_model->index(row, 0, range.parent()))->_selected = selected;
        }
    }
}

void Q3ListView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (!_showingSelection) {
        markSelected(deselected, false);
        markSelected(selected, true);
        sendSelectionChanged();
    }
}

QRegion Q3ListView::visualRegionForSelection(const QItemSelection& selection) const
{
    // Joining the rectangles of many rows takes far longer than painting the few that are in view.
    constexpr int manyRanges = 50;
    return selection.size() > manyRanges ? QRegion(viewport()->rect()) : QTreeView::visualRegionForSelection(selection);
}

void Q3ListView::sendSelectionChanged()
{
    if (_clearing || _selectionSignalWaits) {
        return;
    }
    _selectionSignalWaits = true;
    _signals.send([this] {
        _selectionSignalWaits = false;
        if (_selectionMode == Single) {
            _signals.send([this] { emit selectionChanged(selectedItem()); });
        }
        emit selectionChanged();
    });
}

void Q3ListView::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTreeView::currentChanged(current, previous);
    _isUntouched &= !current.isValid() || !hasFocus();
    // items may draw all their cells in another way when they are current
    viewport()->update();
    if (!_clearing) {
        sendFor(ListViewModel::itemOf(current), [this](Q3ListViewItem* item) { emit currentChanged(item); });
    }
}

bool Q3ListView::focusNextPrevChild(bool next)
{
    if (isVisible() && viewport()->isAncestorOf(QApplication::focusWidget())) {
        setFocus(); // the open cell goes, with its row, and Qt looks for another control
        return true;
    }
    return QTreeView::focusNextPrevChild(next);
}

void Q3ListView::commitData(QWidget* editor)
{
    const ItemViewSignals::Hold hold(_signals);
    if (editor->property(sentText) != editor->property("text")) {
        QTreeView::commitData(editor);
    }
}

void Q3ListView::sendRenamed()
{
    for (const auto& tell : std::exchange(_renamed, {})) {
        tell();
    }
}

QPointer<QWidget> Q3ListView::sendTypedText()
{
    QWidget* const editor = indexWidget(currentIndex());
    if (!editor || editor->property(sentText) == editor->property("text")) {
        return editor;
    }
    const QString text = editor->property("text").toString();
    const int column = currentIndex().column();
    const Q3ListViewItemPointer item(currentItem());
    editor->setProperty(sentText, text);
    item.item()->setText(column, text);
    executeDelayedItemsLayout(); // sorts
    const QPointer<Q3ListView> alive(this);
    keepTyping([&] {
        sendFor(
            item.item(), [this, column, text](Q3ListViewItem* renamed) { emit itemRenamed(renamed, column, text); });
    });
    QWidget* const open = alive ? indexWidget(currentIndex()) : nullptr;
    return open && open->property(sentText).isValid() ? open : nullptr; // the listener may have opened another cell
}

void Q3ListView::keepTyping(const std::function<void()>& change)
{
    const auto* const line = qobject_cast<QLineEdit*>(indexWidget(currentIndex()));
    if (!line || !line->hasFocus() || currentItem()->parent()) {
        change();
        return;
    }
    const QString typed = line->text();
    const int start = line->hasSelectedText() ? line->selectionStart() : line->cursorPosition();
    const int length = line->selectionLength();
    const bool isModified = line->isModified();
    const QVariant sent = line->property(sentText);
    const int row = currentIndex().row();
    const int column = currentIndex().column();
    const auto textAt = [this, column](int place) { return _model->index(place, column).data().toString(); };
    const QString above = textAt(row - 1);
    const QString below = textAt(row + 1);
    const Q3ListViewItemPointer item(currentItem());
    const QStringList texts = item.item()->_texts;

    const QPointer<Q3ListView> alive(this);
    change();
    if (!alive || item.item() || window()->focusWidget() != this) {
        return; // also when the change has opened another cell, or given the keyboard away
    }
    const ItemViewSignals::Hold hold(_signals);
    bringUpToDate();
    Q3ListViewItem* const there = ListViewModel::itemOf(_model->index(row, column));
    Q3ListViewItem* again = there && there->_texts == texts ? there : firstChild();
    while (again && again->_texts != texts) {
        again = again->nextSibling();
    }
    if (!again && there) {
        // A command may have changed this text, or others of the row; but another row may have moved here.
        const QString now = there->text(column);
        const bool areNeighboursSame = textAt(row - 1) == above && textAt(row + 1) == below;
        const bool areOthersSame = there->_texts.mid(0, column) == texts.mid(0, column) &&
                                   there->_texts.mid(column + 1) == texts.mid(column + 1);
        const bool isSame = now == texts.value(column) || (areOthersSame && !now.isEmpty());
        again = areNeighboursSame && isSame ? there : nullptr;
    }
    if (!again) {
        return;
    }
    again->startRename(column);
    if (auto* const reopened = qobject_cast<QLineEdit*>(indexWidget(currentIndex()))) {
        reopened->setText(typed);
        reopened->setSelection(start, length);
        reopened->setModified(isModified);
        reopened->setProperty(sentText, sent);
    }
}

QModelIndex Q3ListView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveNext && action != MovePrevious) {
        return QTreeView::moveCursor(action, modifiers);
    }
    constexpr Qt::ItemFlags wanted = Qt::ItemIsEnabled | Qt::ItemIsEditable;
    const int step = action == MoveNext ? 1 : -1;
    QModelIndex cell = currentIndex();
    do {
        int column = cell.column() + step;
        if (column < 0 || column == columns()) {
            cell = step > 0 ? indexBelow(cell) : indexAbove(cell);
            column = step > 0 ? 0 : columns() - 1;
        }
        cell = cell.siblingAtColumn(column);
    } while (cell.isValid() && (columnWidth(cell.column()) == 0 || (cell.flags() & wanted) != wanted));
    return cell;
}

// Places

int Q3ListView::plainRowHeight() const
{
    if (_plainRowHeight == 0) {
        _plainRowHeight = fontMetrics().height() + 2 * _itemMargin;
    }
    return _plainRowHeight;
}

void Q3ListView::setItemMargin(int margin)
{
    _itemMargin = margin;
    layOutRowsAgain();
}

void Q3ListView::layOutRowsAgain()
{
    _plainRowHeight = 0;
    _characterWidths.clear();
    for (ListViewColumn& column : _columns) {
        column.contentsWidth = 0;
    }
    const std::function<void(const ListViewBranch*)> forget = [&](const ListViewBranch* branch) {
        for (Q3ListViewItem* item : branch->items()) {
            item->_isSetUp = false;
            if (item->_children) {
                forget(item->_children.get());
            }
        }
    };
    forget(_model->root()->_children.get());
    scheduleDelayedItemsLayout();
}

int Q3ListView::verticalOffset() const
{
    return verticalScrollBar()->value() * plainRowHeight();
}

Q3ListViewItem* Q3ListView::itemAt(const QPoint& viewportPosition) const
{
    bringUpToDate();
    return ListViewModel::itemOf(indexAt(viewportPosition));
}

QRect Q3ListView::itemRect(const Q3ListViewItem* item) const
{
    bringUpToDate();
    QRect row = visualRect(_model->indexOf(item));
    row.setLeft(0);
    row.setRight(viewport()->width() - 1);
    return row.height() > 0 && row.intersects(viewport()->rect()) ? row : QRect();
}

int Q3ListView::itemPos(const Q3ListViewItem* item) const
{
    const_cast<Q3ListView*>(this)->executeDelayedItemsLayout();
    return item ? item->_line * plainRowHeight() : 0;
}

void Q3ListView::ensureItemVisible(Q3ListViewItem* item)
{
    if (!item || item->listView() != this) {
        return;
    }
    const ItemViewSignals::Hold hold(_signals);
    for (Q3ListViewItem* above = item->parent(); above; above = above->parent()) {
        above->setOpen(true);
    }
    bringUpToDate();
    scrollTo(_model->indexOf(item));
}

void Q3ListView::center(int x, int y)
{
    executeDelayedItemsLayout();
    horizontalScrollBar()->setValue(x - viewport()->width() / 2);
    verticalScrollBar()->setValue((y - viewport()->height() / 2) / plainRowHeight());
}

QSize Q3ListView::sizeHint() const
{
    constexpr int rows = 10;
    constexpr int greatestWidth = 600;
    const_cast<Q3ListView*>(this)->executeDelayedItemsLayout();
    int width = 2 * frameWidth() + verticalScrollBar()->sizeHint().width();
    for (int column = 0; column < columns(); ++column) {
        width += naturalWidth(column);
    }
    const int headerHeight = header()->isHidden() ? 0 : header()->sizeHint().height();
    return QSize(std::min(width, greatestWidth), 2 * frameWidth() + headerHeight + rows * plainRowHeight());
}

bool Q3ListView::isOnDecoration(const Q3ListViewItem* item, const QPoint& viewportPosition) const
{
    const int left = visualRect(_model->indexOf(item)).left();
    return item->isExpandable() && viewportPosition.x() < left && viewportPosition.x() >= left - indentation();
}

// Events

void Q3ListView::mousePressEvent(QMouseEvent* event)
{
    QMouseEvent inContents = moved(event, viewportToContents(event->pos()));
    contentsMousePressEvent(&inContents);
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::mouseReleaseEvent(QMouseEvent* event)
{
    QMouseEvent inContents = moved(event, viewportToContents(event->pos()));
    contentsMouseReleaseEvent(&inContents);
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::mouseMoveEvent(QMouseEvent* event)
{
    QMouseEvent inContents = moved(event, viewportToContents(event->pos()));
    contentsMouseMoveEvent(&inContents);
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::mouseDoubleClickEvent(QMouseEvent* event)
{
    QMouseEvent inContents = moved(event, viewportToContents(event->pos()));
    contentsMouseDoubleClickEvent(&inContents);
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::contentsMousePressEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QMouseEvent inViewport = moved(event, contentsToViewport(event->pos()));
    Q3ListViewItem* item = itemAt(inViewport.pos());
    _pressed = !item || !isOnDecoration(item, inViewport.pos());
    _pressedItem = Q3ListViewItemPointer(item);
    QTreeView::mousePressEvent(&inViewport);
    event->setAccepted(inViewport.isAccepted());
}

void Q3ListView::contentsMouseReleaseEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QMouseEvent inViewport = moved(event, contentsToViewport(event->pos()));
    const QModelIndex index = indexAt(inViewport.pos());
    Q3ListViewItem* item = ListViewModel::itemOf(index);
    const bool isClick = _pressed && item == _pressedItem.item();
    _pressed = false;
    const int column = index.column();
    if (isClick) {
        const int button = event->button();
        const QPoint position = event->globalPos();
        sendFor(item, [this, position, column](Q3ListViewItem* hit) { emit clicked(hit, position, column); });
        sendFor(item, [this, button, position, column](Q3ListViewItem* hit) {
            emit mouseButtonClicked(button, hit, position, column);
        });
    }
    QTreeView::mouseReleaseEvent(&inViewport);
    event->setAccepted(inViewport.isAccepted());
}

void Q3ListView::contentsMouseMoveEvent(QMouseEvent* event)
{
    const Q3ListViewItem* pressed = _pressedItem.item();
    if (event->buttons() != Qt::NoButton && pressed && pressed->dragEnabled()) {
        return;
    }
    const ItemViewSignals::Hold hold(_signals);
    QMouseEvent inViewport = moved(event, contentsToViewport(event->pos()));
    QTreeView::mouseMoveEvent(&inViewport);
    event->setAccepted(inViewport.isAccepted());
}

void Q3ListView::contentsMouseDoubleClickEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QMouseEvent inViewport = moved(event, contentsToViewport(event->pos()));
    const QModelIndex index = indexAt(inViewport.pos());
    Q3ListViewItem* item = ListViewModel::itemOf(index);
    if (item && item == _pressedItem.item() && !isOnDecoration(item, inViewport.pos())) {
        const QPoint position = event->globalPos();
        const int column = index.column();
        sendFor(item, [this, position, column](Q3ListViewItem* hit) { emit doubleClicked(hit, position, column); });
    }
    QTreeView::mouseDoubleClickEvent(&inViewport);
    event->setAccepted(inViewport.isAccepted());
}

void Q3ListView::dragEnterEvent(QDragEnterEvent* event)
{
    contentsDragEnterEvent(event);
}

void Q3ListView::dragMoveEvent(QDragMoveEvent* event)
{
    QDragMoveEvent inContents(
        viewportToContents(event->pos()), event->possibleActions(), event->mimeData(), event->mouseButtons(),
        event->keyboardModifiers());
    inContents.setDropAction(event->dropAction());
    contentsDragMoveEvent(&inContents);
    event->setDropAction(inContents.dropAction());
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::dragLeaveEvent(QDragLeaveEvent* event)
{
    contentsDragLeaveEvent(event);
}

void Q3ListView::dropEvent(QDropEvent* event)
{
    QDropEvent inContents(
        viewportToContents(event->pos()), event->possibleActions(), event->mimeData(), event->mouseButtons(),
        event->keyboardModifiers());
    inContents.setDropAction(event->dropAction());
    contentsDropEvent(&inContents);
    event->setDropAction(inContents.dropAction());
    event->setAccepted(inContents.isAccepted());
}

void Q3ListView::contentsDragEnterEvent(QDragEnterEvent* event)
{
    event->accept();
}

void Q3ListView::contentsDragMoveEvent(QDragMoveEvent* event)
{
    event->ignore();
}

void Q3ListView::contentsDragLeaveEvent(QDragLeaveEvent*) {}

void Q3ListView::contentsDropEvent(QDropEvent* event)
{
    event->ignore();
}

void Q3ListView::keyPressEvent(QKeyEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    bringUpToDate();
    showSelection();
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool isEditing = state() == EditingState;
    if (!currentIndex().isValid() && (event->key() == Qt::Key_Space || event->key() == Qt::Key_F2)) {
        const QModelIndex chosen = selectionModel()->selectedRows().value(0); // by a script
        setCurrentItem(ListViewModel::itemOf(chosen.isValid() || !_isUntouched ? chosen : moveCursor(MoveDown, {})));
        if (_selectionMode != Multi) {
            setSelected(currentItem(), true); // the arrows select only what they move to
        }
    }
    QTreeView::keyPressEvent(event);
    if (isReturn && !isEditing && currentItem()) {
        sendFor(currentItem(), [this](Q3ListViewItem* item) { emit returnPressed(item); });
    }
}

void Q3ListView::focusInEvent(QFocusEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    _isUntouched &= !currentIndex().isValid();
    QTreeView::focusInEvent(event);
}

void Q3ListView::contextMenuEvent(QContextMenuEvent* event)
{
    const ContextMenuPlace place = contextMenuPlace(this, event);
    const QPoint position = place.position;
    const int column = place.index.column();
    event->setAccepted(receivers(SIGNAL(contextMenuRequested(Q3ListViewItem*, QPoint, int))) > 0);
    sendFor(ListViewModel::itemOf(place.index), [this, position, column](Q3ListViewItem* item) {
        emit contextMenuRequested(item, position, column);
    });
}

void Q3ListView::resizeEvent(QResizeEvent* event)
{
    QTreeView::resizeEvent(event);
    arrangeColumns();
}

void Q3ListView::changeEvent(QEvent* event)
{
    QTreeView::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) {
        layOutRowsAgain();
    }
}

bool Q3ListView::viewportEvent(QEvent* event)
{
    showSelection();
    if (event->type() != QEvent::ToolTip) {
        return QTreeView::viewportEvent(event);
    }
    if (_showToolTips) {
        const auto* help = static_cast<QHelpEvent*>(event);
        const QModelIndex index = indexAt(help->pos());
        const Q3ListViewItem* item = ListViewModel::itemOf(index);
        const bool isCut = item && item->width(fontMetrics(), this, index.column()) > visualRect(index).width();
        QToolTip::showText(help->globalPos(), isCut ? item->text(index.column()) : QString(), viewport());
    }
    return true;
}

#include "moc_Q3ListView.cpp"
