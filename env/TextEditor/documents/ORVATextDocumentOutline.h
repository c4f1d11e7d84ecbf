#pragma once

#include "ORVAOutlineBuilder.h"
#include "ORVATextEditorExport.h"

#include <QMenu>
#include <QTreeWidget>

/// The tree of the active document's groups, classes and functions. Its items keep the positions that they had when the
/// outline was made.
class ORVATEXTEDITOR_EXPORT ORVATextDocumentOutline : public QTreeWidget
{
    Q_OBJECT
public:
    explicit ORVATextDocumentOutline(QWidget* parent);

    /// What was unfolded stays so, where it is still there.
    void setEntries(const std::vector<ORVAOutlineEntry>& entries);

public slots:
    void slotItemDoubleClicked(QTreeWidgetItem* item, int column);
    void derivedContextMenuRequested(const QPoint& position);

protected:
    QMimeData* mimeData(const QList<QTreeWidgetItem*>) const override { return nullptr; }
    bool dropMimeData(QTreeWidgetItem*, int, const QMimeData*, Qt::DropAction) override { return true; }
};

class ORVATEXTEDITOR_EXPORT ORVATextDocumentOutlineItem : public QTreeWidgetItem
{
public:
    /// The parent may be null.
    ORVATextDocumentOutlineItem(QTreeWidgetItem* parent, const ORVAOutlineEntry& entry);

    const ORVAOutlineEntry& entry() const { return _entry; }
    /// Puts the cursor at its start.
    virtual void activate();
    virtual void showContextMenu();

private:
    ORVAOutlineEntry _entry;
};

/// Keeps the range of its item, which may go while the menu is open.
class ORVATEXTEDITOR_EXPORT ORVATextDocumentOutlineContextMenu : public QMenu
{
    Q_OBJECT
public:
    explicit ORVATextDocumentOutlineContextMenu(const ORVATextDocumentOutlineItem* item);

public slots:
    void selectText();
    void gotoLine();
    void copyToClipboard();

private:
    int _start;
    int _end;
};
