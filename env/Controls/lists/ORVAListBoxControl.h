#pragma once

#include "ORVAFieldObserver.h"
#include "ORVAItemViewControl.h"

class Q3ListBox;
class Q3ListBoxItem;

/// The tag "ListBox": one column of texts from a field or from scripts, which name them by their index.
///
/// -1 stands for no item, and for the end where items are inserted.
class ORVACONTROLS_EXPORT ORVAListBoxControl : public ORVAItemViewControl
{
    Q_OBJECT
public:
    void setupTypicalTags() override;
    void setupExplicitSizeTags() override;
    void setup(QWidget* parent) override;

signals:
    void currentChanged(int idx);
    void returnPressed(int idx);
    void doubleClicked(int idx);
    void selectionChanged();
    /// By double click or Return.
    void selected(int idx);

public slots:
    int countItems();
    int currentItem();
    /// -1 unless only one item can be selected.
    int selectedItem();
    void setCurrentItem(int idx);
    void setSelectedItem(int idx) { selectItem(idx, true); }
    void selectItem(int idx, bool selected);
    bool isItemSelected(int idx);
    QString itemText(int idx);
    void clearItems();
    void removeItem(int idx);
    void setItems(const QStringList& items);
    void insertItems(const QStringList& items, int idx = -1);
    void insertItem(const QString& text, int idx = -1);
    void insertPixmapItem(const QString& pixmapFile, const QString& text, int idx = -1);
    void changeItem(int idx, const QString& text);
    void changeItem(int idx, const QString& text, const QString& pixmapFile);
    /// Fills the list anew, also when the text is the same.
    void fieldChanged();
    void contextMenu(Q3ListBoxItem* item, const QPoint& pos);

private:
    Q3ListBox* _listBox = nullptr;
    QString _rowSeparator;
    ORVAFieldObserver _observer;
};
