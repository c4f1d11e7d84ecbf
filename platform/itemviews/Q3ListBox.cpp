#include "Q3ListBox.h"

#include "itemViewEvents.h"

#include <QKeyEvent>

Q3ListBoxItem::Q3ListBoxItem(const QString& text, const QPixmap& pixmap) : QListWidgetItem(text)
{
    if (!pixmap.isNull()) {
        setData(Qt::DecorationRole, pixmap);
    }
}

Q3ListBox::Q3ListBox(QWidget* parent) : QListWidget(parent)
{
    setEditTriggers(NoEditTriggers);
    setSelectionMode(Q3ListView::Single);
}

void Q3ListBox::sendFor(const QModelIndex& index, ItemSignal signal)
{
    const bool hasItem = index.isValid();
    _signals.send([this, hasItem, at = QPersistentModelIndex(index), signal = std::move(signal)] {
        if (!hasItem || at.isValid()) {
            signal(item(at.row()));
        }
    });
}

void Q3ListBox::insertItem(const QString& text, int index)
{
    insertItem(QPixmap(), text, index);
}

void Q3ListBox::insertItem(const QPixmap& pixmap, const QString& text, int index)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::insertItem(index < 0 ? count() : index, new Q3ListBoxItem(text, pixmap));
}

void Q3ListBox::insertStringList(const QStringList& texts, int index)
{
    const ItemViewSignals::Hold hold(_signals);
    int row = index < 0 ? count() : index;
    for (const QString& text : texts) {
        QListWidget::insertItem(row++, new Q3ListBoxItem(text));
    }
}

void Q3ListBox::changeItem(const QString& text, int index)
{
    changeItem(QPixmap(), text, index);
}

void Q3ListBox::changeItem(const QPixmap& pixmap, const QString& text, int index)
{
    if (Q3ListBoxItem* changed = item(index)) {
        changed->setText(text);
        changed->setData(Qt::DecorationRole, pixmap.isNull() ? QVariant() : QVariant(pixmap));
    }
}

void Q3ListBox::removeItem(int index)
{
    const ItemViewSignals::Hold hold(_signals);
    if (QListWidgetItem* removed = takeItem(index)) {
        _signals.dispose(static_cast<Q3ListBoxItem*>(removed));
    }
}

void Q3ListBox::clear()
{
    const ItemViewSignals::Hold hold(_signals);
    _clearing = true;
    while (QListWidgetItem* removed = takeItem(count() - 1)) {
        _signals.dispose(static_cast<Q3ListBoxItem*>(removed));
    }
    _clearing = false;
}

QString Q3ListBox::text(int index) const
{
    const Q3ListBoxItem* asked = item(index);
    return asked ? asked->text() : QString();
}

int Q3ListBox::itemHeight(int index) const
{
    return item(index) ? sizeHintForRow(index) : 0;
}

void Q3ListBox::setCurrentItem(int index)
{
    if (item(index)) {
        const ItemViewSignals::Hold hold(_signals);
        setCurrentRow(
            index,
            _selectionMode == Q3ListView::Single ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::NoUpdate);
    }
}

Q3ListBoxItem* Q3ListBox::selectedItem() const
{
    const QList<QListWidgetItem*> items = selectedItems();
    return _selectionMode == Q3ListView::Single && !items.isEmpty() ? static_cast<Q3ListBoxItem*>(items.first())
                                                                    : nullptr;
}

void Q3ListBox::setSelected(int index, bool selected)
{
    if (!item(index) || _selectionMode == Q3ListView::NoSelection) {
        return;
    }
    const ItemViewSignals::Hold hold(_signals);
    if (selected && _selectionMode == Q3ListView::Single) {
        setCurrentRow(index, QItemSelectionModel::ClearAndSelect);
    } else if (selected) {
        selectionModel()->select(withNeighbours(index), QItemSelectionModel::Select);
    } else {
        item(index)->setSelected(false);
    }
}

/// The item with the selected ones beside it, as one range: Qt takes longer for each range that a selection has.
QItemSelection Q3ListBox::withNeighbours(int index) const
{
    int first = index;
    int last = index;
    const QItemSelection selection = selectionModel()->selection();
    for (const QItemSelectionRange& range : selection) {
        if (range.top() <= index + 1 && range.bottom() >= index - 1) {
            first = qMin(first, range.top());
            last = qMax(last, range.bottom());
        }
    }
    return QItemSelection(model()->index(first, 0), model()->index(last, 0));
}

bool Q3ListBox::isSelected(int index) const
{
    return item(index) && item(index)->isSelected();
}

void Q3ListBox::setSelectionMode(Q3ListView::SelectionMode mode)
{
    _selectionMode = mode;
    QListWidget::setSelectionMode(toolkitMode(mode));
}

void Q3ListBox::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QListWidget::selectionChanged(selected, deselected);
    if (!_clearing) {
        _signals.send([this] { emit selectionChanged(); });
    }
}

void Q3ListBox::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QListWidget::currentChanged(current, previous);
    if (!_clearing) {
        sendFor(current, [this](Q3ListBoxItem* item) { emit currentChanged(item); });
    }
}

void Q3ListBox::mousePressEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::mousePressEvent(event);
}

void Q3ListBox::mouseMoveEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::mouseMoveEvent(event);
}

void Q3ListBox::mouseReleaseEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::mouseReleaseEvent(event);
}

void Q3ListBox::mouseDoubleClickEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    const QModelIndex index = indexAt(event->pos());
    sendFor(index, [this](Q3ListBoxItem* item) { emit doubleClicked(item); });
    if (index.isValid()) {
        sendFor(index, [this](Q3ListBoxItem* item) { emit selected(row(item)); });
    }
    QListWidget::mouseDoubleClickEvent(event);
}

void Q3ListBox::keyPressEvent(QKeyEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::keyPressEvent(event);
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) {
        return;
    }
    sendFor(currentIndex(), [this](Q3ListBoxItem* item) { emit returnPressed(item); });
    if (currentIndex().isValid()) {
        sendFor(currentIndex(), [this](Q3ListBoxItem* item) { emit selected(row(item)); });
    }
}

void Q3ListBox::focusInEvent(QFocusEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::focusInEvent(event);
}

void Q3ListBox::contextMenuEvent(QContextMenuEvent* event)
{
    const ContextMenuPlace place = contextMenuPlace(this, event);
    event->setAccepted(receivers(SIGNAL(contextMenuRequested(Q3ListBoxItem*, QPoint))) > 0);
    sendFor(place.index, [this, position = place.position](Q3ListBoxItem* item) {
        emit contextMenuRequested(item, position);
    });
}

#include "moc_Q3ListBox.cpp"
