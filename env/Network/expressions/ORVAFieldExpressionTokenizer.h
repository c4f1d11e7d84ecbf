#pragma once

#include <QString>

/// The tokens of a field expression. It stands on the first one after construction.
class ORVAFieldExpressionTokenizer
{
public:
    enum Kind { Or, And, Equal, NotEqual, Not, Open, Close, String, RegularExpression, Field, End };

    explicit ORVAFieldExpressionTokenizer(const QString& expression);

    void next();
    Kind kind() const { return _kind; }
    /// The characters of a string without quotes, a regular expression with its slashes, or a field name.
    const QString& text() const { return _text; }
    /// How messages show the token.
    QString toString() const;

private:
    QString _expression;
    int _position = 0;
    Kind _kind = End;
    QString _text;
};
