#pragma once

#include <QTextCursor>
#include <QTextDocument>

struct TextMatch
{
    /// Null when the text is nowhere.
    QTextCursor cursor;
    bool isWrapped = false;
};

/// Searches from the cursor to the end of its document and then from the other end.
inline TextMatch findWrapping(const QString& text, QTextCursor start, QTextDocument::FindFlags flags)
{
    const QTextDocument* const document = start.document();
    const QTextCursor ahead = document->find(text, start, flags);
    if (!ahead.isNull()) {
        return {ahead, false};
    }
    start.movePosition(flags.testFlag(QTextDocument::FindBackward) ? QTextCursor::End : QTextCursor::Start);
    const QTextCursor behind = document->find(text, start, flags);
    return {behind, !behind.isNull()};
}
