#pragma once

#include "ORVAControlsExport.h"
#include "Q3ListViewItem.h"
#include "ScriptWrapper.h"

#include <QObject>

class ORVAScriptListViewItem;
class Q3CheckListItem;

/// Scripts know every item of a list by this one pointer type, check items too. It is never dereferenced.
inline ORVAScriptListViewItem* toScriptItem(Q3ListViewItem* item)
{
    return reinterpret_cast<ORVAScriptListViewItem*>(item);
}

inline Q3ListViewItem* fromScriptItem(ORVAScriptListViewItem* item)
{
    return reinterpret_cast<Q3ListViewItem*>(item);
}

/// An item of a list view as scripts see it. They own the wrapper, the view owns the item.
///
/// Once the item has left its view the wrapper does nothing, gives empty values, and counts as null in arguments.
class ORVACONTROLS_EXPORT ORVAScriptListViewItemWrapper : public QObject, public ScriptWrapper
{
    Q_OBJECT
public:
    static constexpr const char* itemClass = "ORVAScriptListViewItem";

    explicit ORVAScriptListViewItemWrapper(void* item);

    const char* wrappedClass() const override { return itemClass; }
    void* wrappedPointer() const override { return item(); }

public slots:
    /// -1 without one.
    int id() const;
    QString text(int column) const;
    /// Those of the view's columns.
    QStringList texts() const;
    void setText(int column, const QString& text);
    void setTexts(const QStringList& list);
    /// An empty name takes the picture away.
    void setPixmapFile(int column, const QString& pixmapfile);
    void setPixmap(int column, const QPixmap& pixmap);
    bool hasPixmap(int column) const;
    QPixmap pixmap(int column) const;
    ORVAScriptListViewItem* nextSibling() const;
    ORVAScriptListViewItem* firstChild() const;
    ORVAScriptListViewItem* parent() const;
    ORVAScriptListViewItem* itemAbove() const;
    ORVAScriptListViewItem* itemBelow() const;
    void setEnabled(bool b);
    bool isEnabled() const;
    void setMultiLinesEnabled(bool b);
    void setVisible(bool flag);
    /// The argument is not used.
    bool isVisible(bool flag = true) const;
    void setOpen(bool flag);
    bool isOpen() const;
    void setSelected(bool flag);
    bool isSelected() const;
    int childCount() const;
    void setRenameEnabled(int column, bool flag);
    void startRename(int column);
    void showChildren(bool flag);
    /// Also true for radio buttons and their controllers.
    bool isCheckBox() const;
    bool isOn() const;
    void setOn(bool flag);

private:
    Q3ListViewItem* item() const;
    Q3CheckListItem* checkItem() const;
    /// The member's result; an empty one when the item is gone.
    template <class Member, class... Arguments> auto onItem(Member member, const Arguments&... arguments) const;

    Q3ListViewItemPointer _item;
};
