#pragma once

#include "ORVATextEditorExport.h"

#include <QStringList>
#include <QTextBlock>
#include <QVector>

/// Tells at which column a line of JavaScript should begin, having read the lines above it as they stand.
///
/// Semicolons don't matter: a line continues the one before only inside "(" and "[", or where an operator or a dot
/// joins them.
class ORVATEXTEDITOR_EXPORT ORVAQSAIndenter
{
public:
    /// In columns; for all indenters. What was read with other widths must be read again.
    static int tabWidth;
    static int indentWidth;
    static int continuationWidth;

    /// The column for the last of the lines; 0 when there are none.
    static int lastLineIndent(const QStringList& lines);

    void readLine(const QString& line);
    void readLine(const QTextBlock& line) { readLine(line.text()); }
    /// The column for the line that comes next; never negative.
    int indentFor(const QString& line) const;
    /// The next line begins inside a string: its blanks are data.
    bool isInString() const;
    /// The column at which the line's text begins.
    static int lineIndent(const QString& line);

private:
    class Tokens;

    /// What a line is to the bracket that it begins in.
    enum class Role { Closer, Item, Statement, Continuation, Body, Else, Label };
    /// What the last token inside a bracket makes of the next line.
    enum class Last { Separator, Value, Operator, Control };
    /// The keyword that a bracket follows, directly or behind its condition.
    enum class Header { None, Control, Switch, Do };

    /// An open bracket, or the file. All numbers are columns, -1 while unknown.
    struct Level
    {
        char bracket = '{';
        Header header = Header::None;
        /// Of the line that the bracket belongs to, and so of its closing line.
        int anchor = 0;
        /// Of the statements or items inside.
        int content = 0;
        /// Of the present statement: its first line, the right side of its assignment, its last further line.
        int statement = 0;
        int hook = -1;
        int continuation = -1;
        /// Of the "if", "for" or the like whose body comes next.
        int control = 0;
        /// Of each "if" that an "else" may follow.
        QVector<int> openIfs;
        int openConditionals = 0;
        Last last = Last::Separator;
    };

    Role roleOf(const Tokens& first) const;
    int columnFor(Role role, const Tokens& first) const;
    void beginLine(Role role);
    void readToken(const Tokens& tokens);
    void readKeyword(const Tokens& tokens, Header before);
    void readPunctuation(const Tokens& tokens, Header before);
    void closeBracket(char bracket);
    /// -1 for a bracket that closes nothing.
    int levelClosedBy(char bracket) const;

    QVector<Level> _levels{Level()};
    int _state = 0;
    /// The column of the line, or of the line that opened the last bracket that it has closed.
    int _anchor = 0;
    /// For a blank line inside a comment.
    int _commentIndent = 0;
    Header _header = Header::None;
    /// The next token of the line gives the column to the bracket, or the assignment, before it.
    bool _awaitsContent = false;
    bool _awaitsHook = false;
};
