#pragma once

#include <QTextBlock>
#include <QVector>

/// A bracket that is code: it stands in no string and no comment.
struct ORVAParenthesisInfo
{
    enum Kind { Opening, Closing };

    Kind kind = Opening;
    QChar character;
    /// The column.
    int position = -1;
};

/// What a highlighter leaves with each line; the line owns it.
class ORVATextBlockUserData : public QTextBlockUserData
{
public:
    /// From left to right.
    QVector<ORVAParenthesisInfo> parentheses;
};
