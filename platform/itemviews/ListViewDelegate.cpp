#include "ListViewDelegate.h"

#include "ListViewModel.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

ListViewDelegate::ListViewDelegate(Q3ListView* view) : QStyledItemDelegate(view), _view(view) {}

void ListViewDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    Q3ListViewItem* item = ListViewModel::itemOf(index);
    QPalette palette = option.palette;
    const bool isEnabled = option.state.testFlag(QStyle::State_Enabled);
    const bool isActive = option.state.testFlag(QStyle::State_Active);
    palette.setCurrentColorGroup(!isEnabled ? QPalette::Disabled : isActive ? QPalette::Active : QPalette::Inactive);
    painter->save();
    painter->setClipRect(option.rect, Qt::IntersectClip);
    painter->translate(option.rect.topLeft());
    item->paintCell(painter, palette, index.column(), option.rect.width(), _view->columnAlignment(index.column()));
    painter->restore();
    if (option.state.testFlag(QStyle::State_HasFocus)) {
        QStyleOptionFocusRect focus;
        focus.QStyleOption::operator=(option);
        focus.state |= QStyle::State_KeyboardFocusChange | QStyle::State_Item;
        focus.backgroundColor = option.palette.color(item->isSelected() ? QPalette::Highlight : QPalette::Base);
        _view->style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, painter, _view);
    }
}

QSize ListViewDelegate::sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const
{
    return QSize(0, ListViewModel::itemOf(index)->height());
}

void ListViewDelegate::updateEditorGeometry(
    QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const Q3ListViewItem* item = ListViewModel::itemOf(index);
    QRect place = option.rect;
    place.setLeft(place.left() + item->indicatorWidth(index.column()));
    if (const QPixmap* pixmap = item->pixmap(index.column())) {
        place.setLeft(place.left() + _view->itemMargin() + int(pixmap->width() / pixmap->devicePixelRatio()));
    }
    editor->setGeometry(place);
}

bool ListViewDelegate::editorEvent(
    QEvent* event, QAbstractItemModel*, const QStyleOptionViewItem& option, const QModelIndex& index)
{
    Q3ListViewItem* item = ListViewModel::itemOf(index);
    bool activates = false;
    if (event->type() == QEvent::MouseButtonRelease) {
        const auto* mouse = static_cast<QMouseEvent*>(event);
        const int x = mouse->pos().x() - option.rect.left();
        activates = mouse->button() == Qt::LeftButton && x >= 0 && x < item->indicatorWidth(index.column());
    } else if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        activates = (key == Qt::Key_Space || key == Qt::Key_Select) && item->indicatorWidth(0) > 0;
    }
    if (activates) {
        _view->sendFor(item, [](Q3ListViewItem* activated) { activated->activate(); });
    }
    return activates;
}

bool ListViewDelegate::eventFilter(QObject* editor, QEvent* event)
{
    // A focus that only goes to the editor's own menu ends nothing.
    const bool leaves = event->type() == QEvent::FocusOut && !QApplication::activePopupWidget();
    if (leaves && _view->defaultRenameAction() == Q3ListView::Reject) {
        emit closeEditor(qobject_cast<QWidget*>(editor), RevertModelCache);
        return false;
    }
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Tab || key == Qt::Key_Backtab) {
        // Before the next cell opens: a listener may build the list anew, or take it away.
        if (const QPointer<QWidget> cell = _view->sendTypedText()) {
            const ItemViewSignals::Hold hold(_view->_signals);
            emit closeEditor(cell, key == Qt::Key_Tab ? EditNextItem : EditPreviousItem);
        }
        return true;
    }
    return QStyledItemDelegate::eventFilter(editor, event);
}
