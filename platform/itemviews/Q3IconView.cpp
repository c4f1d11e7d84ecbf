#include "Q3IconView.h"

#include "itemViewEvents.h"

#include <QDrag>
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QToolTip>

/// Draws a picture with its text below or beside it and edits the text.
class IconViewDelegate : public QStyledItemDelegate
{
public:
    explicit IconViewDelegate(Q3IconView* view) : QStyledItemDelegate(view), _view(view) {}

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize picture = pictureSize(index);
        const QRect text = textArea(option, index);
        if (_view->itemTextPos() == Q3IconView::Right) {
            return QSize(picture.width() + text.width() + 3 * gap, std::max(picture.height(), text.height()) + 2 * gap);
        }
        return QSize(std::max(picture.width(), text.width()) + 2 * gap, picture.height() + text.height() + 3 * gap);
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QPixmap picture = pixmapOf(index);
        const QSize size = pictureSize(index);
        const bool isSelected = option.state.testFlag(QStyle::State_Selected);
        const QPalette::ColorGroup group =
            option.state.testFlag(QStyle::State_Active) ? QPalette::Active : QPalette::Inactive;
        if (isSelected) {
            painter->fillRect(option.rect, option.palette.brush(group, QPalette::Highlight));
        }
        const bool textIsRight = _view->itemTextPos() == Q3IconView::Right;
        const QPoint corner = option.rect.topLeft();
        const QPoint place = textIsRight ? corner + QPoint(gap, (option.rect.height() - size.height()) / 2)
                                         : corner + QPoint((option.rect.width() - size.width()) / 2, gap);
        if (!picture.isNull()) {
            painter->drawPixmap(QRect(place, size), picture);
        }
        painter->setPen(option.palette.color(group, isSelected ? QPalette::HighlightedText : QPalette::Text));
        painter->setFont(option.font);
        const QRect text = textPlace(option, index);
        const QString shown = _view->shownText(index.data().toString());
        if (_view->wordWrap()) {
            painter->drawText(text, textFlags(), shown);
        } else {
            const QString cut = option.fontMetrics.elidedText(shown, Qt::ElideRight, text.width());
            painter->drawText(text, textFlags(), cut);
        }
    }

    void
    updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QRect place = textPlace(option, index);
        place.setHeight(std::max(place.height(), editor->sizeHint().height()));
        editor->setGeometry(place);
    }

    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override
    {
        QStyledItemDelegate::setModelData(editor, model, index);
        const QString text = index.data(Qt::EditRole).toString();
        // the editor is still to be closed
        QTimer::singleShot(0, _view, [view = _view, place = QPersistentModelIndex(index), text] {
            if (place.isValid()) {
                view->sendFor(place, [view, text](Q3IconViewItem* item) { emit view->itemRenamed(item, text); });
            }
        });
    }

    /// Whether the view shows less than the whole text.
    bool isCut(const QStyleOptionViewItem& option, const QModelIndex& index) const
    {
        const QString text = index.data().toString();
        return _view->shownText(text) != text ||
               (!_view->wordWrap() && option.fontMetrics.horizontalAdvance(text) > textPlace(option, index).width());
    }

private:
    static constexpr int gap = 3;

    static QPixmap pixmapOf(const QModelIndex& index) { return index.data(Qt::DecorationRole).value<QPixmap>(); }

    QSize pictureSize(const QModelIndex& index) const
    {
        const QPixmap picture = pixmapOf(index);
        const QSize size = picture.size() / picture.devicePixelRatio();
        const int greatest = std::max(1, _view->_maxItemWidth - 2 * gap);
        return size.width() > greatest ? size.scaled(greatest, size.height(), Qt::KeepAspectRatio) : size;
    }

    int textFlags() const
    {
        const int wrap = _view->wordWrap() ? int(Qt::TextWordWrap) | int(Qt::TextWrapAnywhere) : 0;
        return (_view->itemTextPos() == Q3IconView::Right ? Qt::AlignLeft : Qt::AlignHCenter) | Qt::AlignTop | wrap;
    }

    QRect textArea(const QStyleOptionViewItem& option, const QModelIndex& index) const
    {
        const int width = std::max(1, _view->_maxItemWidth - 2 * gap);
        const QString shown = _view->shownText(index.data().toString());
        const QRect needed = option.fontMetrics.boundingRect(QRect(0, 0, width, 10000), textFlags(), shown);
        const int advance = option.fontMetrics.horizontalAdvance(shown);
        const int height = _view->wordWrap() ? needed.height() : option.fontMetrics.height();
        return QRect(0, 0, std::min(width, _view->wordWrap() ? needed.width() + 1 : advance + 1), height);
    }

    QRect textPlace(const QStyleOptionViewItem& option, const QModelIndex& index) const
    {
        const QSize picture = pictureSize(index);
        const QRect needed = textArea(option, index);
        if (_view->itemTextPos() == Q3IconView::Right) {
            const int left = option.rect.left() + picture.width() + 2 * gap;
            return QRect(
                left, option.rect.top() + (option.rect.height() - needed.height()) / 2,
                option.rect.right() + 1 - gap - left, needed.height());
        }
        return QRect(
            option.rect.left() + gap, option.rect.top() + picture.height() + 2 * gap, option.rect.width() - 2 * gap,
            needed.height());
    }

    Q3IconView* _view;
};

Q3IconViewItem::Q3IconViewItem(Q3IconView* parent, const QString& text, const QPixmap& pixmap) : QListWidgetItem(text)
{
    insertInto(parent, parent->count(), pixmap);
}

Q3IconViewItem::Q3IconViewItem(Q3IconView* parent, Q3IconViewItem* after, const QString& text, const QPixmap& pixmap)
    : QListWidgetItem(text)
{
    insertInto(parent, after ? after->index() + 1 : parent->count(), pixmap);
}

void Q3IconViewItem::insertInto(Q3IconView* parent, int row, const QPixmap& pixmap)
{
    setPixmap(pixmap);
    const ItemViewSignals::Hold hold(parent->_signals);
    parent->insertItem(row, this);
}

Q3IconView* Q3IconViewItem::iconView() const
{
    return static_cast<Q3IconView*>(listWidget());
}

int Q3IconViewItem::index() const
{
    return listWidget() ? listWidget()->row(this) : -1;
}

Q3IconViewItem* Q3IconViewItem::nextItem() const
{
    return iconView() ? iconView()->at(index() + 1) : nullptr;
}

void Q3IconViewItem::setPixmap(const QPixmap& pixmap)
{
    setData(Qt::DecorationRole, pixmap.isNull() ? QVariant() : QVariant(pixmap));
}

QPixmap Q3IconViewItem::pixmap() const
{
    return data(Qt::DecorationRole).value<QPixmap>();
}

void Q3IconViewItem::setRenameEnabled(bool enabled)
{
    Qt::ItemFlags changed = flags();
    changed.setFlag(Qt::ItemIsEditable, enabled);
    setFlags(changed);
}

Q3IconView::Q3IconView(QWidget* parent) : QListWidget(parent)
{
    setViewMode(IconMode);
    setItemDelegate(new IconViewDelegate(this));
    setSelectionMode(Q3ListView::Single);
    setEditTriggers(SelectedClicked | EditKeyPressed);
    setDragEnabled(true);
    setSpacing(5);
    setWordWrapIconText(true);
    applyLayout();
}

void Q3IconView::applyLayout()
{
    setFlow(_arrangement == LeftToRight ? QListView::LeftToRight : QListView::TopToBottom);
    setWrapping(true);
    QListWidget::setResizeMode(_resizeMode == Adjust ? QListView::Adjust : QListView::Fixed);
    scheduleDelayedItemsLayout();
}

void Q3IconView::sendFor(const QModelIndex& index, ItemSignal signal)
{
    const bool hasItem = index.isValid();
    _signals.send([this, hasItem, place = QPersistentModelIndex(index), signal = std::move(signal)] {
        if (!hasItem || place.isValid()) {
            signal(at(place.row()));
        }
    });
}

Q3IconViewItem* Q3IconView::findItem(const QPoint& position) const
{
    return static_cast<Q3IconViewItem*>(itemAt(position));
}

void Q3IconView::deleteItem(Q3IconViewItem* item)
{
    if (item && item->iconView() == this) {
        const ItemViewSignals::Hold hold(_signals);
        takeItem(item->index());
        _signals.dispose(item);
    }
}

void Q3IconView::clear()
{
    const ItemViewSignals::Hold hold(_signals);
    _clearing = true;
    while (Q3IconViewItem* last = lastItem()) {
        takeItem(count() - 1);
        _signals.dispose(last);
    }
    _clearing = false;
}

void Q3IconView::sort(bool ascending)
{
    sortItems(ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

void Q3IconView::setCurrentItem(Q3IconViewItem* item)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::setCurrentItem(item, QItemSelectionModel::NoUpdate);
}

void Q3IconView::setSelected(Q3IconViewItem* item, bool selected, bool keepOthers)
{
    if (!item || _selectionMode == Q3ListView::NoSelection) {
        return;
    }
    const ItemViewSignals::Hold hold(_signals);
    if (!selected) {
        item->setSelected(false);
        return;
    }
    const bool isAlone = _selectionMode == Q3ListView::Single || !keepOthers;
    QListWidget::setCurrentItem(item, isAlone ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::Select);
}

void Q3IconView::setSelectionMode(Q3ListView::SelectionMode mode)
{
    _selectionMode = mode;
    QListWidget::setSelectionMode(toolkitMode(mode));
}

void Q3IconView::setArrangement(Arrangement arrangement)
{
    _arrangement = arrangement;
    applyLayout();
}

void Q3IconView::setResizeMode(ResizeMode mode)
{
    _resizeMode = mode;
    applyLayout();
}

void Q3IconView::setItemTextPos(ItemTextPos position)
{
    _textPosition = position;
    scheduleDelayedItemsLayout();
}

void Q3IconView::setAutoArrange(bool arrange)
{
    setMovement(arrange ? Static : Free);
    setDragEnabled(true);
    applyLayout();
}

void Q3IconView::setWordWrapIconText(bool wrap)
{
    setWordWrap(wrap);
    scheduleDelayedItemsLayout();
}

void Q3IconView::setMaxItemTextLength(int characters)
{
    _maxTextLength = characters;
    scheduleDelayedItemsLayout();
}

void Q3IconView::setMaxItemWidth(int width)
{
    _maxItemWidth = width;
    scheduleDelayedItemsLayout();
}

void Q3IconView::setItemsMovable(bool movable)
{
    setMovement(movable ? Free : Static);
    setDragEnabled(true);
    applyLayout();
}

QString Q3IconView::shownText(const QString& text) const
{
    return text.length() > _maxTextLength ? text.left(std::max(0, _maxTextLength - 3)) + QLatin1String("...") : text;
}

void Q3IconView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QListWidget::selectionChanged(selected, deselected);
    if (_clearing) {
        return;
    }
    _signals.send([this] { emit selectionChanged(); });
    if (_selectionMode == Q3ListView::Single) {
        _signals.send([this] { emit selectionChanged(static_cast<Q3IconViewItem*>(selectedItems().value(0))); });
    }
}

void Q3IconView::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QListWidget::currentChanged(current, previous);
    if (!_clearing) {
        sendFor(current, [this](Q3IconViewItem* item) { emit currentChanged(item); });
    }
}

void Q3IconView::startDrag(Qt::DropActions)
{
    if (QDrag* drag = dragObject()) {
        drag->exec(Qt::CopyAction);
    }
}

void Q3IconView::commitData(QWidget* editor)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::commitData(editor);
}

void Q3IconView::mousePressEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    _pressed = true;
    _pressedIndex = indexAt(event->pos());
    QListWidget::mousePressEvent(event);
}

void Q3IconView::mouseMoveEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::mouseMoveEvent(event);
}

void Q3IconView::mouseReleaseEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    const QModelIndex index = indexAt(event->pos());
    if (_pressed && index == _pressedIndex) {
        const int button = event->button();
        const QPoint position = event->globalPos();
        sendFor(index, [this](Q3IconViewItem* item) { emit clicked(item); });
        sendFor(
            index, [this, button, position](Q3IconViewItem* item) { emit mouseButtonClicked(button, item, position); });
    }
    _pressed = false;
    QListWidget::mouseReleaseEvent(event);
}

void Q3IconView::mouseDoubleClickEvent(QMouseEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    const QModelIndex index = indexAt(event->pos());
    if (index.isValid()) {
        sendFor(index, [this](Q3IconViewItem* item) { emit doubleClicked(item); });
    }
    QListWidget::mouseDoubleClickEvent(event);
}

void Q3IconView::keyPressEvent(QKeyEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool isEditing = state() == EditingState;
    QListWidget::keyPressEvent(event);
    if (isReturn && !isEditing) {
        sendFor(currentIndex(), [this](Q3IconViewItem* item) { emit returnPressed(item); });
    }
}

void Q3IconView::focusInEvent(QFocusEvent* event)
{
    const ItemViewSignals::Hold hold(_signals);
    QListWidget::focusInEvent(event);
}

void Q3IconView::contextMenuEvent(QContextMenuEvent* event)
{
    const ContextMenuPlace place = contextMenuPlace(this, event);
    event->setAccepted(receivers(SIGNAL(contextMenuRequested(Q3IconViewItem*, QPoint))) > 0);
    sendFor(place.index, [this, position = place.position](Q3IconViewItem* item) {
        emit contextMenuRequested(item, position);
    });
}

bool Q3IconView::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) {
        return QListWidget::viewportEvent(event);
    }
    if (_showToolTips) {
        const auto* help = static_cast<QHelpEvent*>(event);
        const QModelIndex index = indexAt(help->pos());
        QStyleOptionViewItem option = viewOptions();
        option.rect = visualRect(index);
        const bool isCut = index.isValid() && static_cast<IconViewDelegate*>(itemDelegate())->isCut(option, index);
        QToolTip::showText(help->globalPos(), isCut ? index.data().toString() : QString(), viewport());
    }
    return true;
}

#include "moc_Q3IconView.cpp"
