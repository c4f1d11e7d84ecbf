#include "ORVAPlainTextEdit.h"

#include "ORVACompleter.h"
#include "ORVAPlainText.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QMimeData>
#include <QPointer>

ORVAPlainTextEdit::ORVAPlainTextEdit(QWidget* parent) : QTextEdit(parent), _completer(new ORVACompleter(this))
{
    setAcceptRichText(false);
}

QMimeData* ORVAPlainTextEdit::createMimeDataFromSelection() const
{
    auto selection = std::make_unique<QMimeData>();
    selection->setText(orvaSelectedText(textCursor()));
    return selection.release();
}

bool ORVAPlainTextEdit::isReturn(const QKeyEvent* event)
{
    return event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
}

QTextCursor ORVAPlainTextEdit::endOfWordAt(QTextCursor cursor)
{
    while (ORVACompleter::isWordCharNoDots(cursor.document()->characterAt(cursor.position()))) {
        cursor.setPosition(cursor.position() + 1);
    }
    return cursor;
}

QTextCursor ORVAPlainTextEdit::placeCursorForMenu(const QContextMenuEvent* event)
{
    const QTextCursor own = textCursor();
    const QTextCursor click = event->reason() == QContextMenuEvent::Keyboard ? own : cursorForPosition(event->pos());
    if (!own.hasSelection() || click.position() < own.selectionStart() || click.position() > own.selectionEnd()) {
        setTextCursor(click);
    }
    return click;
}

void ORVAPlainTextEdit::runContextMenu(const QContextMenuEvent* event, QMenu* entries, QMenu* standardMenu)
{
    // They are children of the edit, which may go while they are open.
    const QPointer<QMenu> menus[] = {entries, standardMenu};
    entries->addSeparator();
    entries->addActions(standardMenu->actions());
    entries->exec(event->globalPos());
    for (const QPointer<QMenu>& menu : menus) {
        delete menu.data();
    }
}

#include "moc_ORVAPlainTextEdit.cpp"
