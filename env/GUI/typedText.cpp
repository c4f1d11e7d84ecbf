#include "typedText.h"

#include "ORVALineEdit.h"
#include "ORVAWidgetControl.h"
#include "Q3IconView.h"
#include "Q3ListView.h"

#include <QApplication>
#include <QComboBox>
#include <QMenuBar>
#include <QPointer>
#include <QToolButton>

namespace {

/// The line that is typed into; nullptr for other editors.
QLineEdit* lineOf(QWidget* editor)
{
    auto* const box = qobject_cast<QComboBox*>(editor);
    return box ? box->lineEdit() : qobject_cast<QLineEdit*>(editor);
}

/// The view in a cell of which the editor stands.
QAbstractItemView* viewAround(const QWidget* editor)
{
    const QWidget* const viewport = editor ? editor->parentWidget() : nullptr;
    return viewport ? qobject_cast<QAbstractItemView*>(viewport->parentWidget()) : nullptr;
}

/// A view whose cells can hand over what was typed and stay open. Others do that only when they close.
Q3ListView* listTypedInto(const QWidget* editor)
{
    auto* const list = qobject_cast<Q3ListView*>(viewAround(editor));
    return list && list->defaultRenameAction() == Q3ListView::Accept ? list : nullptr;
}

/// Whether a typed text may still wait for the user to leave the editor.
bool mayHoldTyping(QWidget* editor)
{
    const QLineEdit* const line = lineOf(editor);
    const auto* const marking = qobject_cast<const ORVALineEdit*>(editor);
    // Qt takes a text that a box has completed for unmodified.
    return marking ? marking->isWaiting() : line && (line != editor || line->isModified());
}

/// Keys, menus, tabs and tool buttons start commands while the keyboard stays in an editor of the panel.
bool isTypingElsewhere(const QObject* receiver)
{
    QWidget* const editor = QApplication::focusWidget();
    const auto* const control =
        mayHoldTyping(editor) ? ORVAWidgetControl::findControlForWidgetUpwards(editor) : nullptr;
    const auto* const widget = qobject_cast<const QWidget*>(receiver);
    return control && (!widget || (widget->window() == editor->window() &&
                                   ORVAWidgetControl::findControlForWidgetUpwards(widget) != control));
}

/// Whether a command may follow. Tool buttons run theirs when they are let go, and a dialog that the typed text opens
/// before would get that.
bool mayStartCommand(const QObject* receiver, QEvent::Type type)
{
    if (type == QEvent::Shortcut) {
        const QWidget* const editor = QApplication::focusWidget();
        return !viewAround(editor) || listTypedInto(editor) || qobject_cast<Q3IconView*>(viewAround(editor));
    }
    const auto* const button = qobject_cast<const QToolButton*>(receiver);
    const bool isForClicks = button && !button->menu() && !button->autoRepeat();
    return type == (isForClicks ? QEvent::MouseButtonRelease : QEvent::MouseButtonPress);
}

} // namespace

void orvaHandOverText(QWidget* editor)
{
    if (auto* const line = qobject_cast<ORVALineEdit*>(lineOf(editor))) {
        line->interrupt();
        return;
    }
    if (Q3ListView* const list = listTypedInto(editor)) {
        list->sendTypedText();
        return;
    }
    QPointer<QWidget> next(editor);
    if (next) {
        next->clearFocus();
    }
    while (next && !next->isVisible()) {
        next = next->parentWidget(); // the table, after the editor of a cell
    }
    if (next) {
        next->setFocus();
    }
}

bool orvaHandOverTextBefore(QObject* receiver, QEvent::Type type)
{
    if (!mayStartCommand(receiver, type) || !isTypingElsewhere(receiver)) {
        return true;
    }
    const QPointer<QObject> alive(receiver);
    const QPointer<Q3ListView> list = listTypedInto(QApplication::focusWidget());
    orvaHandOverText(QApplication::focusWidget());
    if (list && qobject_cast<QMenuBar*>(alive)) {
        list->setFocus(); // gets the keyboard back from the menu bar, which the closed editor of a cell could not
    }
    return alive;
}

bool orvaHandOverCellBefore(QWidget* pressed)
{
    const QPointer<QWidget> alive(pressed);
    const QWidget* const focus = QApplication::focusWidget();
    Q3ListView::sendRenamed();
    // A command may have opened the cell again, to have its text corrected.
    return alive && (focus == QApplication::focusWidget() || !alive->isAncestorOf(QApplication::focusWidget()));
}
