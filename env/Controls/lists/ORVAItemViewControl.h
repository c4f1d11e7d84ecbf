#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"
#include "Q3ListView.h"

class QMenu;

/// Base of the controls that show a list of items: the tags that they share.
class ORVACONTROLS_EXPORT ORVAItemViewControl : public ORVASimpleWidgetControl
{
protected:
    ORVAItemViewControl();

    /// Reads "contextMenu" and "contextMenuOnEmptyList". False without a menu.
    bool setupContextMenu();
    /// The position is a global one.
    void showContextMenu(const QPoint& position, bool isListEmpty);
    /// Looks up the field that the control's value names, if it names one.
    void lookupListField();
    Q3ListView::SelectionMode selectionModeOfTag() const;
    /// The value of a tag with its escapes resolved.
    QString separatorOfTag(const QString& tag, const QString& defaultValue) const;
    /// What the list is first filled from: the tag "values", or else the field.
    QString initialText() const;
    /// An empty text has no rows; in any other, empty rows count.
    static QStringList splitRows(const QString& text, const QString& separator);

private:
    QMenu* _contextMenu = nullptr;
    bool _contextMenuOnEmptyList = true;
};
