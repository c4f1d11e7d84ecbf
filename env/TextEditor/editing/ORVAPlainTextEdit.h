#pragma once

#include "ORVATextEditorExport.h"

#include <QTextEdit>

class ORVACompleter;

/// What documents and the console share: plain text that the clipboard gets as it is, and a popup for completions.
class ORVATEXTEDITOR_EXPORT ORVAPlainTextEdit : public QTextEdit
{
    Q_OBJECT
public:
    ORVACompleter* completer() const { return _completer; }

    /// Moves the cursor to the click, unless that lies in the selection. Returns a cursor at the click.
    QTextCursor placeCursorForMenu(const QContextMenuEvent* event);
    /// Runs a menu of the entries, and below them those of the standard menu. Takes both.
    static void runContextMenu(const QContextMenuEvent* event, QMenu* entries, QMenu* standardMenu);

protected:
    explicit ORVAPlainTextEdit(QWidget* parent);

    QMimeData* createMimeDataFromSelection() const override;
    static bool isReturn(const QKeyEvent* event);
    static QTextCursor endOfWordAt(QTextCursor cursor);

private:
    ORVACompleter* _completer;
};
