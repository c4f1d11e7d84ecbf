#pragma once

#include "ORVAOutlineBuilder.h"
#include "ORVATextEditorExport.h"

#include <QVector>

#include <climits>

class ORVAQSATokenizer;

/// A class, function or method that encloses a place.
struct ORVAQSAScope
{
    /// Its keyword, and its name if it has one.
    QString title;
    /// The number of brackets that are open around it.
    int depth = 0;
    bool isClass = false;
    bool hasName = false;
};

/// Follows the classes, functions and methods of a JavaScript text line by line. Each lasts from its keyword or name to
/// the end of its body.
class ORVATEXTEDITOR_EXPORT ORVAQSAScopeReader
{
public:
    /// The outline gets those that have a name.
    explicit ORVAQSAScopeReader(ORVAOutlineBuilder* outline = nullptr) : _outline(outline) {}

    /// Tokens that end beyond the column are left out, but for the name of a function or class.
    void readLine(const QTextBlock& line, int column = INT_MAX);
    /// Like "class A : function f : ".
    QString scope() const;

private:
    enum class Pending { Nothing, Class, Function, Method };

    /// Decides by the token whether what is pending has become a scope.
    void resolvePending(const ORVAQSATokenizer& tokenizer, const QString& source, const QTextBlock& line);
    void readBracket(char bracket, const QTextBlock& line, int end);
    bool isInClassBody() const;

    ORVAOutlineBuilder* _outline;
    QVector<ORVAQSAScope> _scopeStack;
    QByteArray _openBrackets;
    int _state = 0;
    Pending _pending = Pending::Nothing;
    int _pendingStart = 0;
    QString _methodName;
};
