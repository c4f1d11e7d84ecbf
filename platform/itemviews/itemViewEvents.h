#pragma once

#include "Q3ListView.h"

#include <QContextMenuEvent>

inline QAbstractItemView::SelectionMode toolkitMode(Q3ListView::SelectionMode mode)
{
    switch (mode) {
    case Q3ListView::Multi:
        return QAbstractItemView::MultiSelection;
    case Q3ListView::Extended:
        return QAbstractItemView::ExtendedSelection;
    case Q3ListView::NoSelection:
        return QAbstractItemView::NoSelection;
    default:
        return QAbstractItemView::SingleSelection;
    }
}

struct ContextMenuPlace
{
    QModelIndex index;
    /// Global.
    QPoint position;
};

/// Below the mouse, or below the current item when the menu was asked for by a key.
inline ContextMenuPlace contextMenuPlace(const QAbstractItemView* view, const QContextMenuEvent* event)
{
    if (event->reason() != QContextMenuEvent::Keyboard) {
        return {view->indexAt(event->pos()), event->globalPos()};
    }
    const QModelIndex current = view->currentIndex();
    return {current, view->viewport()->mapToGlobal(view->visualRect(current).bottomLeft())};
}
