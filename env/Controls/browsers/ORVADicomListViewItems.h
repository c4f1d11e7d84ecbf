#pragma once

#include "ORVARichListViewItem.h"

class ORVADicomListView;
class ORVADicomTree;

// Both kinds register with their view, don't own their node, and sort runs of digits by value: "Image 2" comes before
// "Image 10".

/// A node of the hierarchy with its title in rich text.
class ORVADicomListViewTreeItem : public ORVARichListViewItem
{
public:
    static constexpr int RTTI = 68677701;

    ORVADicomListViewTreeItem(
        ORVADicomListView* view, Q3ListViewItem* after, const QString& title, ORVADicomTree* node);
    ORVADicomListViewTreeItem(Q3ListViewItem* parent, Q3ListViewItem* after, const QString& title, ORVADicomTree* node);

    int rtti() const override { return RTTI; }
    QString key(int column, bool ascending) const override;
    ORVADicomTree* node() const { return _node; }

private:
    void enrol();

    ORVADicomTree* _node;
};

/// A node as a row of plain cells, each cut at the end of its first line.
class ORVADicomListViewTableItem : public Q3ListViewItem
{
public:
    static constexpr int RTTI = 68677702;
    static constexpr int maxColumns = 8;

    ORVADicomListViewTableItem(
        ORVADicomListView* view, Q3ListViewItem* after, const QStringList& texts, ORVADicomTree* node);

    int rtti() const override { return RTTI; }
    QString key(int column, bool ascending) const override;
    ORVADicomTree* node() const { return _node; }
    QString fullText(int column) const { return _fullTexts.value(column); }

private:
    QStringList _fullTexts;
    ORVADicomTree* _node;
};
