#pragma once

#include <QEvent>

class QWidget;

// What is typed waits in its editor until the user presses Return or leaves. A key, a menu, a tab, a tool button or the
// end of a window may need it earlier: then the editor hands it over, and the user goes on where he was. Until he
// leaves, a new value of the field replaces his text only where it says something else (see ORVALineEdit).

/// The editor hands over what was typed.
void orvaHandOverText(QWidget* editor);

/// The editor that has the keyboard does so if the event may start a command. False when that has deleted the receiver.
bool orvaHandOverTextBefore(QObject* receiver, QEvent::Type type);

/// The same for a cell that this press has closed. False when the press must not arrive any more.
bool orvaHandOverCellBefore(QWidget* pressed);
