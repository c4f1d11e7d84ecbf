#pragma once

#include "ORVAOutlineBuilder.h"
#include "ORVATextEditorExport.h"

#include <QVector>

/// A block that encloses a line.
struct ORVAPythonScope
{
    /// Its keyword, and the name of a class or function.
    QString title;
    /// The keyword's column; a tab counts as one.
    int indent = 0;
    bool isDefinition = false;
};

/// Follows the blocks of a Python text line by line. Only the first line of a statement opens and closes blocks.
class ORVATEXTEDITOR_EXPORT ORVAPythonScopeReader
{
public:
    /// The outline gets the classes and functions.
    explicit ORVAPythonScopeReader(ORVAOutlineBuilder* outline = nullptr) : _outline(outline) {}

    void readLine(const QTextBlock& line);
    /// Like "class A : def f : ".
    QString scope() const;
    /// What the line after the last one that was read should begin with; may be negative.
    int nextIndentation(int indentSize) const;

private:
    class Tokens;

    bool isInStatement() const { return _state != 0 || _openBrackets > 0 || _endsWithBackslash; }
    /// Leaves the tokenizer at a token that is yet to be counted.
    void beginStatement(Tokens& tokens, const QTextBlock& line);

    ORVAOutlineBuilder* _outline;
    QVector<ORVAPythonScope> _scopeStack;
    int _state = 0;
    int _openBrackets = 0;
    int _statementIndent = 0;
    bool _statementLeavesBlock = false;
    // Of the last line:
    int _lineIndent = 0;
    bool _hasCode = false;
    bool _endsWithColon = false;
    bool _endsWithBackslash = false;
};
