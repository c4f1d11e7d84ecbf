/*
 * Shows the outline entries as a tree and lets the user jump to, select or copy the text of one.
 * setEntries rebuilds the whole tree from the flat list, and each item keeps a copy of its entry.
 * Double clicks and the context menu act through these stored positions on whichever edit is
 * active at that moment, and do nothing without one.
 */
#include "ORVATextDocumentOutline.h"

#include "ORVAPlainText.h"
#include "ORVATextEditBase.h"
#include "ORVATextEditor.h"

#include <QApplication>
#include <QClipboard>
#include <QScrollBar>

namespace {

/// The active document's edit, with its cursor there and the focus; null without one.
ORVATextEditBase* showInActiveEdit(int position)
{
    ORVATextEditBase* const edit = ORVATextEditor::self()->activeEdit();
    if (edit) {
        edit->setCursorPosition(position);
        edit->setFocus();
    }
    return edit;
}

// Identifies an item across a rebuild by the texts from the top down, as in "\nOuter\nInner".
// Siblings with the same text share a path, so if one was unfolded, all of them that have children
// will be.
QString pathOfItem(const QTreeWidgetItem* item)
{
    return item ? QString(pathOfItem(item->parent()) + QLatin1Char('\n') + item->text(0)) : QString();
}

} // namespace

ORVATextDocumentOutline::ORVATextDocumentOutline(QWidget* parent) : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QTreeWidget::itemDoubleClicked, this, &ORVATextDocumentOutline::slotItemDoubleClicked);
    connect(this, &QWidget::customContextMenuRequested, this, &ORVATextDocumentOutline::derivedContextMenuRequested);
}

void ORVATextDocumentOutline::setEntries(const std::vector<ORVAOutlineEntry>& entries)
{
    QSet<QString> unfolded;
    for (QTreeWidgetItemIterator item(this, QTreeWidgetItemIterator::HasChildren); *item; ++item) {
        if ((*item)->isExpanded()) {
            unfolded += pathOfItem(*item);
        }
    }
    const int scrolled = verticalScrollBar()->value();
    clear();

    QList<QTreeWidgetItem*> items;
    QList<QTreeWidgetItem*> topItems;
    // Relies on a parent standing before its children, as its item must already be in the list.
    // For the parent index -1 value() returns null, which makes an item without a parent.
    for (const ORVAOutlineEntry& entry : entries) {
        items += new ORVATextDocumentOutlineItem(items.value(entry.parent), entry);
        if (entry.parent < 0) {
            topItems += items.last();
        }
    }
    addTopLevelItems(topItems);
    // Must come after addTopLevelItems: expanding an item has no effect until it belongs to a
    // tree.
    for (QTreeWidgetItem* item : qAsConst(items)) {
        if (item->childCount() > 0 && unfolded.contains(pathOfItem(item))) {
            item->setExpanded(true);
        }
    }
    // Lays the new items out now. Otherwise the scroll bar would still have the range of the
    // emptied tree and cut the old value down.
    executeDelayedItemsLayout();
    verticalScrollBar()->setValue(scrolled);
}

void ORVATextDocumentOutline::slotItemDoubleClicked(QTreeWidgetItem* item, int)
{
    // The cast holds only while the tree contains nothing but the items that setEntries makes.
    static_cast<ORVATextDocumentOutlineItem*>(item)->activate();
}

void ORVATextDocumentOutline::derivedContextMenuRequested(const QPoint& position)
{
    if (QTreeWidgetItem* item = itemAt(position)) {
        static_cast<ORVATextDocumentOutlineItem*>(item)->showContextMenu();
    }
}

ORVATextDocumentOutlineItem::ORVATextDocumentOutlineItem(QTreeWidgetItem* parent, const ORVAOutlineEntry& entry)
    : QTreeWidgetItem(parent, {entry.text}), _entry(entry)
{
}

void ORVATextDocumentOutlineItem::activate()
{
    showInActiveEdit(_entry.start);
}

void ORVATextDocumentOutlineItem::showContextMenu()
{
    (new ORVATextDocumentOutlineContextMenu(this))->popup(QCursor::pos());
}

ORVATextDocumentOutlineContextMenu::ORVATextDocumentOutlineContextMenu(const ORVATextDocumentOutlineItem* item)
    : QMenu(item->treeWidget()), _start(item->entry().start), _end(item->entry().end)
{
    // popup returns at once and nobody keeps the pointer, so the menu has to free itself when it
    // closes.
    setAttribute(Qt::WA_DeleteOnClose);
    addAction(tr("Goto Block"), this, &ORVATextDocumentOutlineContextMenu::gotoLine);
    addAction(tr("Select Block"), this, &ORVATextDocumentOutlineContextMenu::selectText);
    addAction(tr("Copy Block To Clipboard"), this, &ORVATextDocumentOutlineContextMenu::copyToClipboard);
}

void ORVATextDocumentOutlineContextMenu::gotoLine()
{
    showInActiveEdit(_start);
}

void ORVATextDocumentOutlineContextMenu::selectText()
{
    if (ORVATextEditBase* edit = showInActiveEdit(_start)) {
        edit->setTextCursor(orvaSelectRange(edit->document(), _start, _end));
    }
}

// Leaves the cursor and the focus where they are, unlike the other two actions. Without an active
// edit the clipboard keeps its content.
void ORVATextDocumentOutlineContextMenu::copyToClipboard()
{
    if (const ORVATextEditBase* edit = ORVATextEditor::self()->activeEdit()) {
        QApplication::clipboard()->setText(orvaSelectedText(orvaSelectRange(edit->document(), _start, _end)));
    }
}

#include "moc_ORVATextDocumentOutline.cpp"
