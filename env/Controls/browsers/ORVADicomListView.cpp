/*
 * Keeps a list view whose items stand for nodes of a DICOM tree, and turns keys, menus and drags
 * on it into signals or file operations. Items enter through registerItem(), which fills both the
 * ordered list behind the selection and the hash that leads from a node to its item; clear()
 * empties both. A drag passes from a press through contentsMouseMoveEvent() to dragSelection(),
 * which blocks until the drop. The receiving view gathers the data sets in contentsDropEvent(),
 * copies or moves them in dndFileAction(), at once or from a menu, and asks for a reload with
 * needUpdate().
 */
#include "ORVADicomListView.h"

#include "ORVADicomFiles.h"
#include "ORVADicomListViewItems.h"
#include "ORVADicomTree.h"
#include "ORVADicomTreeListMimeData.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QFileInfo>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QMessageBox>
#include <QTextDocument>
#include <QToolTip>
#include <QUrl>

namespace {

/// A press in one view decides what the drop in another does.
bool wasRightButtonPressed = false;
/// Lives as long as a drag runs.
QPointer<QObject> runningDicomDrag;

bool isDatasetItem(const Q3ListViewItem* item)
{
    const ORVADicomTree* const node = ORVADicomListView::nodeOf(item);
    return node && node->isDataset();
}

/// From the top down, also inside closed groups.
void collectUnhidden(Q3ListViewItem* first, std::vector<Q3ListViewItem*>& items)
{
    for (Q3ListViewItem* item = first; item; item = item->nextSibling()) {
        if (item->isVisible()) {
            items.push_back(item);
            collectUnhidden(item->firstChild(), items);
        }
    }
}

/// Each once, also when a group comes together with its child.
std::vector<ORVASmartPtr<DicomTagList>> collectDatasets(const QList<ORVADicomTree*>& nodes)
{
    std::vector<ORVASmartPtr<DicomTagList>> datasets;
    QSet<DicomTagList*> known;
    for (const ORVADicomTree* node : nodes) {
        for (DicomTagList* dataset : node->leafDatasets()) {
            if (!known.contains(dataset)) {
                known.insert(dataset);
                datasets.emplace_back(dataset);
            }
        }
    }
    return datasets;
}

} // namespace

ORVADicomListView::ORVADicomListView(QWidget* parent, int id) : Q3ListView(parent), _viewId(id)
{
    setSorting(-1);
    setSelectionMode(Extended);
    setAllColumnsShowFocus(true);
    setAcceptDrops(true);
    viewport()->setAcceptDrops(true);
}

// Items

void ORVADicomListView::registerItem(Q3ListViewItem* item)
{
    // nodeOf() must already work here, so items call this from the body of their constructor, when
    // their node and rtti() are in place.
    _items.append(item);
    _itemsByNode.insert(nodeOf(item), item);
}

void ORVADicomListView::clear()
{
    // Emptied before the base class deletes the items, so that nothing called during that finds a
    // dead one here. The press goes too, or moving the mouse on could start a drag from an item
    // that is gone.
    _items.clear();
    _itemsByNode.clear();
    _dragTrees.clear();
    _pressPosition.reset();
    Q3ListView::clear();
}

ORVADicomTree* ORVADicomListView::nodeOf(const Q3ListViewItem* item)
{
    // What has been cleared away may linger until a signal has been delivered, its node does not.
    switch (item && item->listView() ? item->rtti() : 0) {
    case ORVADicomListViewTreeItem::RTTI:
        return static_cast<const ORVADicomListViewTreeItem*>(item)->node();
    case ORVADicomListViewTableItem::RTTI:
        return static_cast<const ORVADicomListViewTableItem*>(item)->node();
    default:
        return nullptr;
    }
}

Q3ListViewItem* ORVADicomListView::getItemOfDataset(const QString& path) const
{
    const QFileInfo wanted(path);
    const QString absolute = wanted.absoluteFilePath();
    const QString ending = QLatin1Char('/') + wanted.fileName();
    for (Q3ListViewItem* item : _items) {
        const QString file = isDatasetItem(item) ? nodeOf(item)->filename() : QString();
        // The cheap comparison of names comes first, and its slash keeps "/data/11.dcm" from
        // passing for "1.dcm". QFileInfo then also accepts another path to the same file, say
        // through a linked directory, as long as the file name is equal.
        if (file.endsWith(ending) && (file == absolute || (wanted.exists() && QFileInfo(file) == wanted))) {
            return item;
        }
    }
    return nullptr;
}

// Selection

QList<Q3ListViewItem*> ORVADicomListView::getSelectedItems() const
{
    QList<Q3ListViewItem*> selected;
    std::copy_if(_items.begin(), _items.end(), std::back_inserter(selected), std::mem_fn(&Q3ListViewItem::isSelected));
    return selected;
}

QList<ORVADicomTree*> ORVADicomListView::selectedNodes() const
{
    QList<ORVADicomTree*> nodes;
    for (const Q3ListViewItem* item : getSelectedItems()) {
        nodes.append(nodeOf(item));
    }
    return nodes;
}

Q3ListViewItem* ORVADicomListView::onlySelectedItem() const
{
    const QList<Q3ListViewItem*> selected = getSelectedItems();
    return selected.size() == 1 ? selected.first() : nullptr;
}

void ORVADicomListView::selectNodes(const QList<ORVADicomTree*>& nodes)
{
    QList<Q3ListViewItem*> items;
    for (const ORVADicomTree* node : nodes) {
        if (Q3ListViewItem* item = getItemOfTagwood(node)) {
            items.append(item);
        }
    }
    if (!items.isEmpty()) {
        ensureItemVisible(items.first());
        setCurrentItem(items.first());
    }
    // Last, so that it replaces whatever moving the current item has selected.
    setSelectedItems(items);
}

void ORVADicomListView::selectOnly(Q3ListViewItem* item)
{
    // Fetched before clearSelection(), whose listeners may clear the view and with it the item.
    // selectNodes() then looks the node up by its address alone and selects nothing if the item
    // has gone.
    ORVADicomTree* const node = nodeOf(item);
    clearSelection();
    selectNodes({node});
}

bool ORVADicomListView::isFirstSelected() const
{
    const Q3ListViewItem* item = firstChild();
    // itemBelow() follows the items as displayed, so data sets in closed groups do not count here,
    // though selectNeighbour() does step into them.
    while (item && !(isDatasetItem(item) && item->isVisible())) {
        item = item->itemBelow();
    }
    return isSelected(item);
}

bool ORVADicomListView::isLastSelected() const
{
    const Q3ListViewItem* item = lastItem();
    while (item && !isDatasetItem(item)) {
        item = item->itemAbove();
    }
    return isSelected(item);
}

bool ORVADicomListView::selectNeighbour(bool next)
{
    std::vector<Q3ListViewItem*> items;
    collectUnhidden(firstChild(), items);
    // The list is cut at the topmost selected item, whatever the direction. With A, B, C, D and C
    // selected, next leaves D, and previous leaves A, B, turned round to B, A; the first data set
    // in what remains is taken. With nothing selected the list stays whole, so next finds the
    // first data set and previous the last. There is no wrapping around at the ends.
    const auto start = std::find_if(items.begin(), items.end(), std::mem_fn(&Q3ListViewItem::isSelected));
    if (start != items.end()) {
        items.erase(next ? items.begin() : start, next ? start + 1 : items.end());
    }
    if (!next) {
        std::reverse(items.begin(), items.end());
    }
    const auto found = std::find_if(items.begin(), items.end(), isDatasetItem);
    if (found == items.end()) {
        return false;
    }
    selectOnly(*found);
    return true;
}

// Keys, menus and tool tips

void ORVADicomListView::keyPressEvent(QKeyEvent* event)
{
    // The base class may emit signals whose listeners delete this view, so that is checked before
    // a member is used again.
    const QPointer<ORVADicomListView> self = this;
    Q3ListView::keyPressEvent(event);
    if (!self) {
        return;
    }
    switch (event->key()) {
    case Qt::Key_R:
        emit needUpdate();
        break;
    case Qt::Key_Backspace:
        emit backspacePressed(_viewId);
        break;
    case Qt::Key_Return:
        emit returnPressed(_viewId);
        break;
    case Qt::Key_Delete:
        emit deletePressed(_viewId);
        break;
    default:
        return;
    }
    // Only the event is touched from here on, since a listener may have closed the window with
    // this view in it.
    event->accept();
}

QMenu* ORVADicomListView::createPopup()
{
    auto* const menu = new QMenu(this);
    // popup() returns at once, so the menu has to free itself; if the view goes first, it takes
    // the menu along as its child.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    return menu;
}

void ORVADicomListView::contextMenuEvent(QContextMenuEvent* event)
{
    if (!(event->modifiers() & Qt::ControlModifier)) {
        Q3ListView::contextMenuEvent(event);
        // A menu of the panel around would take the right button from a drag.
        event->accept();
        return;
    }
    if (!ORVAPrefs::self()->variableIsTrue(QStringLiteral("Developer"))) {
        return;
    }
    _pressPosition.reset();
    QMenu* const menu = createPopup();
    menu->addAction(tr("Copy Filename"), this, &ORVADicomListView::contextMenuCopyFileName);
    menu->addAction(tr("Open Directory"), this, &ORVADicomListView::contextMenuOpenDir)->setEnabled(onlySelectedItem());
    menu->addAction(tr("Delete"), this, &ORVADicomListView::contextMenuDelete);
    menu->popup(event->globalPos());
}

void ORVADicomListView::contextMenuCopyFileName()
{
    const QList<ORVADicomTree*> nodes = selectedNodes();
    if (nodes.isEmpty()) {
        return;
    }
    QStringList files;
    for (const ORVADicomTree* node : nodes) {
        if (node->isDataset()) {
            files.append(node->filename());
        }
    }
    QClipboard* const clipboard = QApplication::clipboard();
    clipboard->setText(files.join(QLatin1Char(' ')));
    if (clipboard->supportsSelection()) {
        clipboard->setText(files.join(QLatin1Char(' ')), QClipboard::Selection);
    }
}

void ORVADicomListView::contextMenuOpenDir()
{
    if (const ORVADicomTree* node = nodeOf(onlySelectedItem()); node && node->dataset()) {
        ORVAPrefs::self()->openFileAtPath(QFileInfo(node->filename()).absolutePath());
    }
}

void ORVADicomListView::contextMenuDelete()
{
    emit deletePressed(_viewId);
}

bool ORVADicomListView::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip || !showToolTips()) {
        return Q3ListView::viewportEvent(event);
    }
    const QPoint position = static_cast<QHelpEvent*>(event)->pos();
    const auto* const row = dynamic_cast<ORVADicomListViewTableItem*>(itemAt(position));
    if (!row) {
        return Q3ListView::viewportEvent(event);
    }
    const QModelIndex index = indexAt(position);
    const QString text = row->fullText(index.column());
    const QRect cell = visualRect(index);
    // Empty text is passed on as it is, because it hides the tip, whereas convertFromPlainText()
    // would wrap it in a paragraph and so make it count as text. Other text is escaped, so that a
    // "<" in a DICOM value is not read as markup. The tip goes when the mouse leaves the cell.
    QToolTip::showText(
        viewport()->mapToGlobal(cell.topLeft()), text.isEmpty() ? text : Qt::convertFromPlainText(text), viewport(),
        cell);
    return true;
}

void ORVADicomListView::showFailure(const QString& text)
{
    auto* const box = new QMessageBox(QMessageBox::Warning, QStringLiteral("Orvane"), text, QMessageBox::Ok, this);
    // A path in the text may look like markup.
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

// Dragging

void ORVADicomListView::contentsMousePressEvent(QMouseEvent* event)
{
    wasRightButtonPressed = event->button() == Qt::RightButton;
    _pressPosition.reset();
    const QPoint position = contentsToViewport(event->pos());
    if (const Q3ListViewItem* item = itemAt(position)) {
        // The width of the branch lines and the handle in front of the title. With steps of 20, a
        // margin of 1 and a decorated root, an item of depth 1 gives 20 * (1 + 1) + 1 = 41, so a
        // press up to 41 pixels into the first column starts no drag.
        const int decoration = treeStepSize() * (item->depth() + (rootIsDecorated() ? 1 : 0)) + itemMargin();
        if (position.x() > header()->sectionViewportPosition(0) + decoration) {
            _pressPosition = event->pos();
        }
    }
    Q3ListView::contentsMousePressEvent(event);
}

void ORVADicomListView::contentsMouseReleaseEvent(QMouseEvent* event)
{
    _pressPosition.reset();
    Q3ListView::contentsMouseReleaseEvent(event);
}

void ORVADicomListView::contentsMouseMoveEvent(QMouseEvent* event)
{
    if (_pressPosition && event->buttons() != Qt::NoButton &&
        (*_pressPosition - event->pos()).manhattanLength() > QApplication::startDragDistance()) {
        _pressPosition.reset();
        dragSelection();
    } else {
        Q3ListView::contentsMouseMoveEvent(event);
    }
}

void ORVADicomListView::dragSelection()
{
    _dragTrees = selectedNodes();
    if (_dragTrees.isEmpty()) {
        return;
    }
    auto* const drag = new QDrag(viewport());
    drag->setMimeData(new ORVADicomTreeListMimeData(&_dragTrees));
    if (_dragTrees.first()->isDataset()) {
        drag->mimeData()->setUrls({QUrl::fromLocalFile(_dragTrees.first()->filename())});
    }
    // Its end marks the end of the drag: when the function returns, the destructor empties
    // runningDicomDrag and calls whatever waitsForDrag() has connected.
    QObject running;
    runningDicomDrag = &running;
    // Should the window be closed, the drag would go with it and leave its event loop running for ever.
    connect(this, &QObject::destroyed, &running, &QDrag::cancel);
    // Blocks until the drop is done. Only a copy is offered; a move is chosen in the menu after a
    // drag with the right button.
    drag->exec(Qt::CopyAction);
}

bool ORVADicomListView::waitsForDrag(QObject* context, std::function<void()> function)
{
    if (runningDicomDrag) {
        connect(runningDicomDrag, &QObject::destroyed, context, std::move(function));
    }
    return runningDicomDrag;
}

// Dropping

bool ORVADicomListView::takesDrop(const QDropEvent* event) const
{
    // A drag has the viewport of its view as source, so this refuses a drop onto the view it came
    // from.
    return !_root.isEmpty() && ORVADicomTreeListMimeData::canDecode(event->mimeData()) && event->source() != viewport();
}

void ORVADicomListView::contentsDragMoveEvent(QDragMoveEvent* event)
{
    event->setAccepted(takesDrop(event));
}

void ORVADicomListView::contentsDropEvent(QDropEvent* event)
{
    event->setAccepted(takesDrop(event));
    if (!event->isAccepted()) {
        return;
    }
    // Data sets are kept and not nodes, because the menu may be answered after the drag, when the
    // nodes may be gone.
    _dropped = collectDatasets(*ORVADicomTreeListMimeData::decode(event->mimeData()));
    _dropSource = event->source() ? qobject_cast<ORVADicomListView*>(event->source()->parent()) : nullptr;
    const Qt::DropAction action = event->dropAction();
    if (!wasRightButtonPressed && (action == Qt::CopyAction || action == Qt::MoveAction || action == Qt::LinkAction)) {
        dndFileAction(action);
        return;
    }
    // The drag still holds the mouse.
    const auto ask = [this, position = viewport()->mapToGlobal(contentsToViewport(event->pos()))] {
        QMenu* const menu = createPopup();
        menu->addAction(tr("Copy"), this, &ORVADicomListView::dndMenuCopy);
        menu->addAction(tr("Move"), this, &ORVADicomListView::dndMenuMove);
        menu->popup(position);
    };
    if (!waitsForDrag(this, ask)) {
        ask();
    }
}

void ORVADicomListView::dndFileAction(Qt::DropAction action)
{
    const std::vector<ORVASmartPtr<DicomTagList>> datasets = std::exchange(_dropped, {});
    if (_root.isEmpty()) {
        return;
    }
    const bool isMove = action == Qt::MoveAction;
    int failures = 0;
    for (const DicomTagList* dataset : datasets) {
        const QString file = ORVADicomFiles::pathOf(*dataset);
        if (action == Qt::LinkAction) {
            orvaWarning("ORVADicomListView")
                << "DicomBrowser: LINK not implemented on this platform! (" << __FILE__ << ':' << __LINE__ << ')';
        } else if (
            !ORVADicomFiles::isUnchanged(*dataset) ||
            !(isMove ? ORVADicomFiles::move(file, _root) : ORVADicomFiles::copy(file, _root))) {
            // Counted and passed over; the remaining files are still tried. A file that
            // isUnchanged() rejects is neither copied nor moved.
            ++failures;
        }
    }
    if (failures > 0) {
        const QString text = isMove ? tr("%1 of %2 Datasets could not be moved to %3.")
                                    : tr("%1 of %2 Datasets could not be copied to %3.");
        // The path goes in last: a "%1" in it would otherwise be filled by the next arg().
        showFailure(text.arg(failures).arg(datasets.size()).arg(_root));
    }
    // Null if the source view was closed while the menu was open. Its tree has lost the files and
    // needs reading again as well.
    if (isMove && _dropSource) {
        emit _dropSource->needUpdate();
    }
    emit needUpdate();
}

#include "moc_ORVADicomListView.cpp"
