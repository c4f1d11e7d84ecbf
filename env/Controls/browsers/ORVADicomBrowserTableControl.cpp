/*
 * Shows the children of one node of a DICOM tree as table rows, with a cell for each entry of
 * their scope. setup() has to run first, since it makes the view that the other methods use.
 * showDicomTree() builds columns and rows and remembers the node; selectTree() and
 * selectedDatasets() then lead from a node to its row and from selected rows to file names.
 */
#include "ORVADicomBrowserTableControl.h"

#include "ORVADicomListViewItems.h"
#include "ORVADicomTree.h"

namespace {

QStringList cellsOf(const ORVADicomTree& node)
{
    const ORVADicomScope& scope = *node.scope();
    QStringList cells;
    for (const ORVADicomScopeEntry& entry : scope.entries()) {
        // A row holds at most eight cells, so of a scope with ten entries the last two values are
        // left out.
        if (cells.size() < ORVADicomListViewTableItem::maxColumns) {
            cells.append(entry.getDisplayValue(
                node.dataset(), scope.getDateFormat(), scope.getTimeFormat(), scope.getDateTimeFormat()));
        }
    }
    return cells;
}

} // namespace

void ORVADicomBrowserTableControl::setup(QWidget* parent)
{
    _listView = new ORVADicomListView(parent, ORVADicomListView::TableId);
    _widget = _listView;
    _listView->setSorting(0);
    setupMinimumSize(_listView, _listView->fontMetrics().horizontalAdvance(QLatin1Char('X')));
    if (setupContextMenu()) {
        connect(_listView, &Q3ListView::contextMenuRequested, this, [this](Q3ListViewItem*, const QPoint& position) {
            showContextMenu(position, _listView->childCount() == 0);
        });
    }
}

void ORVADicomBrowserTableControl::showDicomTree(ORVADicomTree* node)
{
    // Compared by address: the same node keeps its rows and the user's sorting. After a change to
    // its children, null has to be shown in between, or the old rows stay.
    if (node == _shownNode) {
        _listView->clearSelection();
        return;
    }
    _listView->clear();
    while (_listView->columns() > 0) {
        _listView->removeColumn(0);
    }
    _shownNode = node;
    if (!node || node->children().empty() || !node->children().front()->scope()) {
        return;
    }
    for (const ORVADicomScopeEntry& entry : node->children().front()->scope()->entries()) {
        _listView->addColumn(entry.getDisplayName());
    }
    _listView->setResizeMode(Q3ListView::LastColumn);
    // The column that the user has sorted by belonged to another table.
    _listView->setSorting(0);
    Q3ListViewItem* last = nullptr;
    for (const auto& child : node->children()) {
        last = new ORVADicomListViewTableItem(_listView, last, cellsOf(*child), child.get());
    }
}

void ORVADicomBrowserTableControl::selectTree(ORVADicomTree* node)
{
    Q3ListViewItem* const row = _listView->getItemOfTagwood(node);
    _listView->ensureItemVisible(row);
    _listView->setSelected(row, true);
}

QStringList ORVADicomBrowserTableControl::selectedDatasets()
{
    QStringList files;
    for (const ORVADicomTree* node : _listView->selectedNodes()) {
        // Rows that stand for a group add nothing, so the list can be shorter than the selection.
        if (node->isDataset()) {
            files.append(node->filename());
        }
    }
    return files;
}

#include "moc_ORVADicomBrowserTableControl.cpp"
