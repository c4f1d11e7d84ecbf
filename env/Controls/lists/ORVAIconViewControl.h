#pragma once

#include "ORVAItemViewControl.h"

class Q3IconView;
class Q3IconViewItem;

/// The tag "IconView": a grid of pictures with texts, which scripts fill and name by their index.
///
/// -1 stands for no item; an index that does not exist changes nothing.
class ORVACONTROLS_EXPORT ORVAIconViewControl : public ORVAItemViewControl
{
    Q_OBJECT
public:
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

signals:
    void currentChanged(int idx);
    void returnPressed(int idx);
    void doubleClicked(int idx);
    void clicked(int idx);
    void rightButtonClicked(int idx);
    void selectionChanged();
    /// Only where no more than one item can be selected.
    void selected(int idx);
    void itemRenamedIdx(int idx, const QString& name);

public slots:
    int countItems();
    int currentItem();
    /// The first of those that are selected.
    int selectedItem();
    void setCurrentItem(int idx);
    void setSelectedItem(int idx) { selectItem(idx, true); }
    /// Selecting an item deselects the others.
    void selectItem(int idx, bool selected);
    bool isItemSelected(int idx);
    QString itemText(int idx);
    void clearItems();
    void removeItem(int idx);
    /// Each goes last, or right after the same item, which reverses their order. Missing texts are empty.
    void insertItems(const QStringList& pixmaps, const QStringList& texts, int after = -1);
    void insertItem(const QString& pixmap, const QString& text, int after = -1);
    void changeItemText(int idx, const QString& text);
    void changeItemPixmap(int idx, const QString& pixmapFile);
    void changeItem(int idx, const QString& pixmapFile, const QString& text);
    void sort(bool ascending);
    void contextMenu(Q3IconViewItem* item, const QPoint& pos);

private:
    void relaySignals();
    void readLayoutTags();
    Q3IconViewItem* itemAt(int idx) const;

    Q3IconView* _iconView = nullptr;
    bool _allowRenaming = false;
};
