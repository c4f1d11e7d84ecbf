#pragma once

#include "ORVATextEditorExport.h"

#include <QObject>
#include <QTextCharFormat>

class QTextCursor;
class QTextEdit;

/// Marks the cursor's line, and the bracket at the cursor with its partner. It reads the lists of brackets that the
/// highlighters leave with the lines, never the text.
class ORVATEXTEDITOR_EXPORT ORVAParenthesisMatcher : public QObject
{
    Q_OBJECT
public:
    enum MatchType { NoMatch, Match, Mismatch };

    explicit ORVAParenthesisMatcher(QObject* parent);

    /// Selects from an opening bracket behind the cursor, or else a closing one before it, to its partner.
    static MatchType match(QTextCursor* cursor);

public slots:
    /// Replaces the edit's extra selections.
    void match(QTextEdit* edit);

private:
    QTextCharFormat _matchedFormat;
    QTextCharFormat _mismatchedFormat;
    QTextCharFormat _currentLineFormat;
};
