#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVASimpleWidgetControl.h"

class QAbstractButton;
class QMenu;

/// What the tags "Button" and "ToolButton" share: a button for a boolean field, which it shows and sets, for a trigger
/// field, which it touches, or for a script command alone.
class ORVACONTROLS_EXPORT ORVAFieldButton : public ORVASimpleWidgetControl
{
public:
protected:
    /// Binds the button to the field that the tag's value names, if any.
    void bindField(QAbstractButton* button);
    /// The tags "autoRepeat" and "accel".
    void setupKeyTags();
    /// From the tag "popupMenu"; null without it. The button owns it.
    QMenu* createPopupMenu();
    /// The tags "globalStop" and "command".
    void setupCommandTags();

    void showBoolField();
    void writeBoolField();
    void touchField();

private:
    QAbstractButton* _abstractButton = nullptr;
    ORVAFieldObserver _observer;
};
