#pragma once

#include "ORVAControlsExport.h"
#include "ORVASmartPtr.h"
#include "Q3ListView.h"

#include <QPointer>

#include <optional>

class DicomTagList;
class ORVADicomTree;
class QMenu;

/// The tree of a DicomBrowser, or its table. Keys become signals for the browser; nodes can be dragged into another
/// such view, which copies or moves their files into its root directory.
///
/// Items point to nodes: whoever owns those clears the view before they go.
class ORVACONTROLS_EXPORT ORVADicomListView : public Q3ListView
{
    Q_OBJECT

public:
    enum Id { TreeId = 0, TableId = 1 };

    ORVADicomListView(QWidget* parent, int id);

    int id() const { return _viewId; }
    /// Where dropped files go. Without one, drops are refused.
    const QString& root() const { return _root; }
    void setRoot(const QString& directory) { _root = directory; }

    void registerItem(Q3ListViewItem* item);
    void clear() override;

    /// Null for anything but an item of such a view.
    static ORVADicomTree* nodeOf(const Q3ListViewItem* item);
    Q3ListViewItem* getItemOfTagwood(const ORVADicomTree* node) const { return _itemsByNode.value(node); }
    Q3ListViewItem* getItemOfDataset(const QString& path) const;

    /// In the order in which they were made.
    QList<Q3ListViewItem*> getSelectedItems() const;
    QList<ORVADicomTree*> selectedNodes() const;
    /// Null unless exactly one is selected.
    Q3ListViewItem* onlySelectedItem() const;
    /// Selects the items of these nodes and no others, and brings the first into view.
    void selectNodes(const QList<ORVADicomTree*>& nodes);
    /// Makes it the current item as well. Listeners hear of it even when it was selected before.
    void selectOnly(Q3ListViewItem* item);

    /// Of the data sets as they are shown.
    bool isFirstSelected() const;
    bool isLastSelected() const;
    /// Selects the next or the previous data set; false when there is none.
    bool selectNeighbour(bool next);

    /// A drag points to nodes, so they must stay while it runs. False when none runs; otherwise the function is called
    /// after it, if the context still lives then.
    static bool waitsForDrag(QObject* context, std::function<void()> function);
    /// Tells the user, who may have no log to look at. Does not wait.
    void showFailure(const QString& text);

signals:
    void deletePressed(int id);
    void returnPressed(int id);
    void backspacePressed(int id);
    void needUpdate();

protected slots:
    void contextMenuCopyFileName();
    void contextMenuOpenDir();
    void contextMenuDelete();
    void dndMenuMove() { dndFileAction(Qt::MoveAction); }
    void dndMenuCopy() { dndFileAction(Qt::CopyAction); }
    void dndMenuLink() { dndFileAction(Qt::LinkAction); }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void contentsMousePressEvent(QMouseEvent* event) override;
    void contentsMouseReleaseEvent(QMouseEvent* event) override;
    void contentsMouseMoveEvent(QMouseEvent* event) override;
    void contentsDragMoveEvent(QDragMoveEvent* event) override;
    void contentsDropEvent(QDropEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    QMenu* createPopup();
    void dragSelection();
    bool takesDrop(const QDropEvent* event) const;
    void dndFileAction(Qt::DropAction action);

    const int _viewId;
    QString _root;
    QList<Q3ListViewItem*> _items;
    QHash<const ORVADicomTree*, Q3ListViewItem*> _itemsByNode;
    /// Set while moving the mouse may start a drag.
    std::optional<QPoint> _pressPosition;
    QList<ORVADicomTree*> _dragTrees;
    std::vector<ORVASmartPtr<DicomTagList>> _dropped;
    QPointer<ORVADicomListView> _dropSource;
};
