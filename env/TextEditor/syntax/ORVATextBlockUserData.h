#pragma once

#include <QTextBlock>
#include <QVector>

/// In characters. Colours would make longer ones slow to draw, and the cursor's blinking draws them all the time.
constexpr int longestColouredLine = 10'000;

/// A bracket that is code: it stands in no string and no comment.
struct ORVAParenthesisInfo
{
    enum Kind { Opening, Closing };

    Kind kind = Opening;
    QChar character;
    /// The column.
    int position = -1;
};

/// A name in a script that is none of the language's keywords.
struct ORVANameInfo
{
    /// The column.
    int position = -1;
    int length = 0;
};

/// What a highlighter leaves with each line; the line owns it.
class ORVATextBlockUserData : public QTextBlockUserData
{
public:
    // From left to right.
    QVector<ORVAParenthesisInfo> parentheses;
    QVector<ORVANameInfo> names;
};
