#include "ORVAPathBrowserListView.h"

#include "ORVADicomTree.h"
#include "ORVADicomTreeListMimeData.h"

#include <QFileInfo>
#include <QKeyEvent>
#include <QPointer>

ORVAPathBrowserListView::ORVAPathBrowserListView(QWidget* parent) : Q3ListView(parent)
{
    setAcceptDrops(true);
    viewport()->setAcceptDrops(true);
}

void ORVAPathBrowserListView::keyPressEvent(QKeyEvent* event)
{
    const QPointer<QObject> self = this;
    if (event->key() == Qt::Key_R) {
        emit reloadPath();
    }
    if (self) {
        Q3ListView::keyPressEvent(event);
    }
}

void ORVAPathBrowserListView::contentsMouseDoubleClickEvent(QMouseEvent* event)
{
    const QPointer<QObject> self = this;
    if (Q3ListViewItem* item = selectedItem()) {
        emit dblClick(item);
    }
    if (self) {
        Q3ListView::contentsMouseDoubleClickEvent(event);
    }
}

void ORVAPathBrowserListView::contentsDragMoveEvent(QDragMoveEvent* event)
{
    event->setAccepted(ORVADicomTreeListMimeData::canDecode(event->mimeData()));
}

void ORVAPathBrowserListView::contentsDropEvent(QDropEvent* event)
{
    const QList<ORVADicomTree*>* const nodes = ORVADicomTreeListMimeData::decode(event->mimeData());
    event->setAccepted(nodes);
    if (nodes && nodes->size() == 1 && nodes->first()->dataset()) {
        emit pathDropped(QFileInfo(nodes->first()->filename()).absolutePath());
    }
}

#include "moc_ORVAPathBrowserListView.cpp"
