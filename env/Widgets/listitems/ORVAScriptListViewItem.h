#pragma once

#include "ORVAWidgetsExport.h"
#include "Q3ListViewItem.h"

/// The item of the panels' list views, which scripts reach through their wrappers.
class ORVAWIDGETS_EXPORT ORVAScriptListViewItem : public Q3ListViewItem
{
public:
    ORVAScriptListViewItem(Q3ListView* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {});
    ORVAScriptListViewItem(
        Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text0, const QString& text1 = {});
    ORVAScriptListViewItem(Q3ListView* parent, const QString& text0, const QString& text1 = {});
    ORVAScriptListViewItem(Q3ListViewItem* parent, const QString& text0, const QString& text1 = {});
};
