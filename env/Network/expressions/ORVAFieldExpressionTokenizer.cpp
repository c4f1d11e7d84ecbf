#include "ORVAFieldExpressionTokenizer.h"

namespace {

struct Operator
{
    QLatin1String text;
    ORVAFieldExpressionTokenizer::Kind kind;
};

/// Longer ones before those that they begin with.
const Operator operators[] = {
    {QLatin1String("||"), ORVAFieldExpressionTokenizer::Or},
    {QLatin1String("&&"), ORVAFieldExpressionTokenizer::And},
    {QLatin1String("=="), ORVAFieldExpressionTokenizer::Equal},
    {QLatin1String("!="), ORVAFieldExpressionTokenizer::NotEqual},
    {QLatin1String("!"), ORVAFieldExpressionTokenizer::Not},
    {QLatin1String("("), ORVAFieldExpressionTokenizer::Open},
    {QLatin1String(")"), ORVAFieldExpressionTokenizer::Close},
};

bool isFieldNameCharacter(QChar character)
{
    return character.isLetterOrNumber() || character == QLatin1Char('_') || character == QLatin1Char('.') ||
           character == QLatin1Char(':');
}

} // namespace

ORVAFieldExpressionTokenizer::ORVAFieldExpressionTokenizer(const QString& expression) : _expression(expression)
{
    next();
}

void ORVAFieldExpressionTokenizer::next()
{
    const int length = _expression.length();
    while (_position < length && _expression.at(_position).isSpace()) {
        ++_position;
    }
    _text.clear();
    if (_position == length) {
        _kind = End;
        return;
    }
    for (const Operator& candidate : operators) {
        if (_expression.midRef(_position).startsWith(candidate.text)) {
            _kind = candidate.kind;
            _text = candidate.text;
            _position += candidate.text.size();
            return;
        }
    }

    const int start = _position;
    const QChar first = _expression.at(start);
    if (first == QLatin1Char('"') || first == QLatin1Char('\'') || first == QLatin1Char('/')) {
        int end = _expression.indexOf(first, start + 1);
        end = end < 0 ? length : end;
        _position = qMin(end + 1, length);
        if (first != QLatin1Char('/')) {
            _kind = String;
            _text = _expression.mid(start + 1, end - start - 1);
            return;
        }
        if (end < length && _position < length && _expression.at(_position) == QLatin1Char('i')) {
            ++_position;
        }
        _kind = RegularExpression;
    } else {
        do {
            ++_position;
        } while (_position < length && isFieldNameCharacter(_expression.at(_position)));
        _kind = Field;
    }
    _text = _expression.mid(start, _position - start);
}

QString ORVAFieldExpressionTokenizer::toString() const
{
    switch (_kind) {
    case String:
        return QStringLiteral("String(%1)").arg(_text);
    case RegularExpression:
        return QStringLiteral("RegExp(%1)").arg(_text);
    case Field:
        return QStringLiteral("Field(%1)").arg(_text);
    case End:
        return QStringLiteral("EndOfFile");
    default:
        return _text;
    }
}
