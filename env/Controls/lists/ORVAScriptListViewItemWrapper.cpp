#include "ORVAScriptListViewItemWrapper.h"

#include "ORVAFile.h"
#include "ORVAIdListView.h"
#include "ORVAMessage.h"

ORVAScriptListViewItemWrapper::ORVAScriptListViewItemWrapper(void* item) : _item(static_cast<Q3ListViewItem*>(item)) {}

Q3ListViewItem* ORVAScriptListViewItemWrapper::item() const
{
    // A removed item lives on until the command that removed it has returned.
    Q3ListViewItem* const living = _item.item();
    return living && living->listView() ? living : nullptr;
}

Q3CheckListItem* ORVAScriptListViewItemWrapper::checkItem() const
{
    return dynamic_cast<Q3CheckListItem*>(item());
}

template <class Member, class... Arguments>
auto ORVAScriptListViewItemWrapper::onItem(Member member, const Arguments&... arguments) const
{
    Q3ListViewItem* const living = item();
    using Result = decltype((living->*member)(arguments...));
    return living ? (living->*member)(arguments...) : Result();
}

int ORVAScriptListViewItemWrapper::id() const
{
    const auto* view = qobject_cast<ORVAIdListView*>(onItem(&Q3ListViewItem::listView));
    return view ? view->idForItem(item()) : -1;
}

QString ORVAScriptListViewItemWrapper::text(int column) const
{
    return onItem(&Q3ListViewItem::text, column);
}

QStringList ORVAScriptListViewItemWrapper::texts() const
{
    const Q3ListView* const view = onItem(&Q3ListViewItem::listView);
    QStringList list;
    for (int column = 0; view && column < view->columns(); ++column) {
        list.append(text(column));
    }
    return list;
}

void ORVAScriptListViewItemWrapper::setText(int column, const QString& text)
{
    onItem(&Q3ListViewItem::setText, column, text);
}

void ORVAScriptListViewItemWrapper::setTexts(const QStringList& list)
{
    for (int column = 0; column < list.size(); ++column) {
        setText(column, list.at(column));
    }
}

void ORVAScriptListViewItemWrapper::setPixmapFile(int column, const QString& pixmapfile)
{
    if (!item()) {
        return;
    }
    const QPixmap picture = pixmapfile.isEmpty() ? QPixmap() : ORVAFile::readFileAsPixmap(pixmapfile);
    if (!pixmapfile.isEmpty() && picture.isNull()) {
        orvaWarning("ORVAScriptListViewItemWrapper") << "could not load pixmap file " << pixmapfile.toHtmlEscaped();
    }
    setPixmap(column, picture);
}

void ORVAScriptListViewItemWrapper::setPixmap(int column, const QPixmap& pixmap)
{
    onItem(&Q3ListViewItem::setPixmap, column, pixmap);
}

bool ORVAScriptListViewItemWrapper::hasPixmap(int column) const
{
    return onItem(&Q3ListViewItem::pixmap, column);
}

QPixmap ORVAScriptListViewItemWrapper::pixmap(int column) const
{
    const QPixmap* const picture = onItem(&Q3ListViewItem::pixmap, column);
    return picture ? *picture : QPixmap();
}

ORVAScriptListViewItem* ORVAScriptListViewItemWrapper::nextSibling() const
{
    return toScriptItem(onItem(&Q3ListViewItem::nextSibling));
}

ORVAScriptListViewItem* ORVAScriptListViewItemWrapper::firstChild() const
{
    return toScriptItem(onItem(&Q3ListViewItem::firstChild));
}

ORVAScriptListViewItem* ORVAScriptListViewItemWrapper::parent() const
{
    return toScriptItem(onItem(&Q3ListViewItem::parent));
}

ORVAScriptListViewItem* ORVAScriptListViewItemWrapper::itemAbove() const
{
    return toScriptItem(onItem(&Q3ListViewItem::itemAbove));
}

ORVAScriptListViewItem* ORVAScriptListViewItemWrapper::itemBelow() const
{
    return toScriptItem(onItem(&Q3ListViewItem::itemBelow));
}

void ORVAScriptListViewItemWrapper::setEnabled(bool b)
{
    onItem(&Q3ListViewItem::setEnabled, b);
}

bool ORVAScriptListViewItemWrapper::isEnabled() const
{
    return onItem(&Q3ListViewItem::isEnabled);
}

void ORVAScriptListViewItemWrapper::setMultiLinesEnabled(bool b)
{
    onItem(&Q3ListViewItem::setMultiLinesEnabled, b);
}

void ORVAScriptListViewItemWrapper::setVisible(bool flag)
{
    onItem(&Q3ListViewItem::setVisible, flag);
}

bool ORVAScriptListViewItemWrapper::isVisible(bool) const
{
    return onItem(&Q3ListViewItem::isVisible);
}

void ORVAScriptListViewItemWrapper::setOpen(bool flag)
{
    onItem(&Q3ListViewItem::setOpen, flag);
}

bool ORVAScriptListViewItemWrapper::isOpen() const
{
    return onItem(&Q3ListViewItem::isOpen);
}

void ORVAScriptListViewItemWrapper::setSelected(bool flag)
{
    onItem(&Q3ListViewItem::setSelected, flag);
}

bool ORVAScriptListViewItemWrapper::isSelected() const
{
    return onItem(&Q3ListViewItem::isSelected);
}

int ORVAScriptListViewItemWrapper::childCount() const
{
    return onItem(&Q3ListViewItem::childCount);
}

void ORVAScriptListViewItemWrapper::setRenameEnabled(int column, bool flag)
{
    onItem(&Q3ListViewItem::setRenameEnabled, column, flag);
}

void ORVAScriptListViewItemWrapper::startRename(int column)
{
    onItem(&Q3ListViewItem::startRename, column);
}

void ORVAScriptListViewItemWrapper::showChildren(bool flag)
{
    for (Q3ListViewItem* child = onItem(&Q3ListViewItem::firstChild); child; child = child->nextSibling()) {
        child->setVisible(flag);
    }
}

bool ORVAScriptListViewItemWrapper::isCheckBox() const
{
    return checkItem();
}

bool ORVAScriptListViewItemWrapper::isOn() const
{
    return checkItem() && checkItem()->isOn();
}

void ORVAScriptListViewItemWrapper::setOn(bool flag)
{
    if (checkItem()) {
        checkItem()->setOn(flag);
    }
}

#include "moc_ORVAScriptListViewItemWrapper.cpp"
