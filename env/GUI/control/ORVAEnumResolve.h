#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAWidgetControl.h"

#include <QFrame>
#include <QSizePolicy>

class ORVATree;

/// What the words of panel definitions stand for. Words match without case; a missing node or an unknown word gives the
/// default.
class ORVAGUICORE_EXPORT ORVAEnumResolve
{
public:
    /// Qt::TextFormat has no value for a text that grows like a log.
    static constexpr int LogText = 3;

    /// "h..." is horizontal, anything else vertical.
    static Qt::Orientation orientation(ORVATree* tree, Qt::Orientation defaultValue);
    /// A Qt::TextFormat or LogText.
    static int textFormat(ORVATree* tree, int defaultValue);
    static QFrame::Shape shape(ORVATree* tree, QFrame::Shape defaultValue);
    static QFrame::Shadow shadow(ORVATree* tree, QFrame::Shadow defaultValue);
    static Qt::Alignment alignmentFlags(ORVATree* tree, bool horizontal, Qt::Alignment defaultValue);
    static Qt::Alignment alignmentFlags(
        ORVATree* vertical, ORVATree* horizontal, Qt::Alignment defaultVertical, Qt::Alignment defaultHorizontal);
    static ORVAWidgetControl::_trim trimFlags(ORVATree* tree, ORVAWidgetControl::_trim defaultValue);
    /// The list view's selection modes: 0 single, 1 multi, 2 extended, 3 none.
    static int selectionMode(ORVATree* tree, int defaultValue);
    /// The list view's resize modes: 0 no column, 1 all columns, 2 the last one.
    static int resizeMode(ORVATree* tree, int defaultValue);
    static Qt::ScrollBarPolicy scrollBarMode(ORVATree* tree, Qt::ScrollBarPolicy defaultValue);
    /// 0 control, 1 parent, 2 window, 3 ancestor. Backgrounds always begin at the control, so it changes nothing.
    static int backgroundOrigin(ORVATree* tree, int defaultValue);
    /// expand tells whether the word lets the widget grow; untouched for a missing node, true for an unknown word.
    static QSizePolicy::Policy sizePolicy(ORVATree* tree, QSizePolicy::Policy defaultValue, bool* expand);
};
