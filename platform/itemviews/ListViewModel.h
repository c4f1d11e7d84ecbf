#pragma once

#include "ListViewBranch.h"
#include "Q3ListView.h"

#include <QAbstractItemModel>
#include <QCollator>

class ListViewModel;

/// Holds the items at the top of a view.
class ListViewRoot : public Q3ListViewItem
{
public:
    explicit ListViewRoot(ListViewModel* modelOfRoot) : _model(modelOfRoot) { _isRoot = true; }
    ListViewModel* modelOfView() const { return _model; }

private:
    ListViewModel* _model;
};

struct ListViewColumn
{
    QString text;
    QIcon icon;
    int alignment = Qt::AlignLeft | Qt::AlignVCenter;
    Q3ListView::WidthMode widthMode = Q3ListView::Maximum;
    /// Set from outside; holds in the mode Manual.
    int width = 0;
    /// What the cells met so far need.
    int contentsWidth = 0;
};

/// The items of a Q3ListView as Qt's views see them.
///
/// A list that is being filled from empty stays unknown to the tree view until it is needed: the items are then shown
/// all at once, not one by one.
class ListViewModel : public QAbstractItemModel
{
public:
    explicit ListViewModel(Q3ListView* view);
    ~ListViewModel() override;

    Q3ListView* view() const { return _view; }
    Q3ListViewItem* root() const { return _root.get(); }
    static Q3ListViewItem* itemOf(const QModelIndex& index)
    {
        return static_cast<Q3ListViewItem*>(index.internalPointer());
    }
    /// Invalid while the list is not shown.
    QModelIndex indexOf(const Q3ListViewItem* item, int column = 0) const;

    void insert(Q3ListViewItem* holder, int row, Q3ListViewItem* item);
    void take(Q3ListViewItem* item);
    /// Takes all items out and marks them as gone.
    std::unique_ptr<ListViewBranch> takeAll();
    bool isShown() const { return _isShown; }
    void show();
    void hide();

    /// Appends the column.
    void addColumn(const ListViewColumn& column);
    void removeColumn(int column);
    void headerChanged(int column) { emit headerDataChanged(Qt::Horizontal, column, column); }

    int sortColumn() const { return _sortColumn; }
    bool isAscending() const { return _ascending; }
    void setSorting(int column, bool ascending);
    /// Sorts what has changed since the last time.
    void sortChanged();
    void sortAll();
    void sortChildren(const Q3ListViewItem* holder);
    void keyChanged(const Q3ListViewItem* item);

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& child) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    bool hasChildren(const QModelIndex& parent = {}) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    /// The items at or below the given one whose children are to be sorted.
    void collectHolders(const Q3ListViewItem* item, bool all, std::vector<const Q3ListViewItem*>* holders) const;
    void sort(const std::vector<const Q3ListViewItem*>& holders);

    Q3ListView* _view;
    std::unique_ptr<Q3ListViewItem> _root;
    bool _isShown = false;
    int _sortColumn = -1;
    bool _ascending = true;
    bool _needsSorting = false;
    QCollator _collator;
};
