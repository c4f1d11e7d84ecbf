#pragma once

#include <QTextCursor>
#include <QTextDocument>

// Text of documents with "\n" at the ends of lines and every other character as it is. Qt's own plain text turns
// no-break spaces into blanks.

inline QString orvaPlainText(const QTextDocument* document)
{
    return document->toRawText().replace(QChar::ParagraphSeparator, QLatin1Char('\n'));
}

inline QString orvaSelectedText(const QTextCursor& cursor)
{
    return cursor.selectedText().replace(QChar::ParagraphSeparator, QLatin1Char('\n'));
}

/// A cursor that selects the range, cut to the document.
inline QTextCursor orvaSelectRange(QTextDocument* document, int anchor, int position)
{
    QTextCursor cursor(document);
    cursor.setPosition(qBound(0, anchor, document->characterCount() - 1));
    cursor.setPosition(qBound(0, position, document->characterCount() - 1), QTextCursor::KeepAnchor);
    return cursor;
}
