#include "JavaScriptSource.h"

#include <QRegularExpression>

#include <set>

namespace {

/// Reads code roughly: enough to tell declarations from what stands in texts, comments and blocks.
class Scanner
{
public:
    explicit Scanner(const QString& code) : _code(code) {}

    QVector<JavaScriptSource::Declaration> declarations()
    {
        while (next()) {
            if (_depth != 0) {
                continue;
            }
            if (_token == QLatin1String("let") || _token == QLatin1String("const")) {
                readDeclarations();
            } else if (_token == QLatin1String("class") || _token == QLatin1String("function")) {
                const bool isClass = _token == QLatin1String("class");
                if (next() && _token == QLatin1String("*") && !next()) {
                    break;
                }
                if (isName()) {
                    declare(_token, isClass);
                }
            }
        }
        return _declarations;
    }

    /// The positions behind the keyword of every "throw" statement that was read.
    const std::set<int>& throws() const { return _throws; }

private:
    /// Members may bear the keyword's name.
    bool isThrowStatement(const QString& previous) const
    {
        static const QRegularExpression member(QStringLiteral("\\s*(?:[:,;=}]|\\([\\w\\s,$]*\\)\\s*\\{)"));
        return _token == QLatin1String("throw") && previous != QLatin1String(".") &&
               !member.match(_code, _position, QRegularExpression::NormalMatch, QRegularExpression::AnchoredMatchOption)
                    .hasMatch();
    }

    QChar at(int position) const { return position < _code.size() ? _code[position] : QChar(); }
    void declare(const QString& name, bool isLexical)
    {
        _line += _code.midRef(_counted, _position - _counted).count(QLatin1Char('\n'));
        _counted = _position;
        _declarations.append({name, _line, isLexical});
    }
    bool isName() const { return isNameCharacter(_token[0]) && !_token[0].isDigit(); }
    static bool isNameCharacter(QChar c)
    {
        return c.isLetterOrNumber() || c == QLatin1Char('_') || c == QLatin1Char('$');
    }

    void skipSpaceAndComments()
    {
        _newLine = false;
        while (_position < _code.size()) {
            if (_code[_position].isSpace()) {
                _newLine |= _code[_position++] == QLatin1Char('\n');
            } else if (_code[_position] == QLatin1Char('/') && at(_position + 1) == QLatin1Char('/')) {
                _position = end(_code.indexOf(QLatin1Char('\n'), _position), 0);
            } else if (_code[_position] == QLatin1Char('/') && at(_position + 1) == QLatin1Char('*')) {
                _position = end(_code.indexOf(QLatin1String("*/"), _position + 2), 2);
            } else {
                return;
            }
        }
    }

    int end(int found, int length) const { return found < 0 ? _code.size() : found + length; }

    /// To behind the closing quote; a template's "${...}" may hold further texts.
    void skipText(QChar quote)
    {
        while (_position < _code.size()) {
            const QChar c = _code[_position++];
            if (c == QLatin1Char('\\')) {
                ++_position;
            } else if (c == quote || (c == QLatin1Char('\n') && quote != QLatin1Char('`'))) {
                return;
            } else if (quote == QLatin1Char('`') && c == QLatin1Char('$') && at(_position) == QLatin1Char('{')) {
                const int outside = _depth;
                while (next() && _depth > outside) {
                }
            }
        }
    }

    void skipRegularExpression()
    {
        bool isInClass = false;
        while (_position < _code.size()) {
            const QChar c = _code[_position++];
            if (c == QLatin1Char('\\')) {
                ++_position;
            } else if (c == QLatin1Char('[') || c == QLatin1Char(']')) {
                isInClass = c == QLatin1Char('[');
            } else if (c == QLatin1Char('\n') || (c == QLatin1Char('/') && !isInClass)) {
                return;
            }
        }
    }

    /// The next token: a word, a text ("" stands for all of them) or a single character.
    bool next()
    {
        const bool afterValue =
            !_token.isEmpty() &&
            (isNameCharacter(_token[0]) || _token[0] == QLatin1Char(')') || _token[0] == QLatin1Char(']') ||
             _token[0] == QLatin1Char('}') || _token[0] == QLatin1Char('"')) &&
            _token != QLatin1String("return") && _token != QLatin1String("typeof");
        skipSpaceAndComments();
        if (_position >= _code.size()) {
            return false;
        }
        const int start = _position;
        const QChar c = _code[_position++];
        if (isNameCharacter(c)) {
            while (isNameCharacter(at(_position))) {
                ++_position;
            }
            const QString previous = std::exchange(_token, _code.mid(start, _position - start));
            if (isThrowStatement(previous)) {
                _throws.insert(_position);
            }
            return true;
        }
        _token = c;
        if (c == QLatin1Char('"') || c == QLatin1Char('\'') || c == QLatin1Char('`')) {
            skipText(c);
            _token = QStringLiteral("\"");
        } else if (c == QLatin1Char('/') && !afterValue) {
            skipRegularExpression();
            _token = QStringLiteral("\"");
        } else if (c == QLatin1Char('{') || c == QLatin1Char('(') || c == QLatin1Char('[')) {
            ++_depth;
        } else if (c == QLatin1Char('}') || c == QLatin1Char(')') || c == QLatin1Char(']')) {
            --_depth;
        }
        return true;
    }

    /// Behind "let" or "const": names or patterns with their values, separated by commas.
    void readDeclarations()
    {
        const int outside = _depth;
        while (next()) {
            if (_depth > outside) {
                readPattern(outside);
            } else if (isName()) {
                declare(_token, true);
            } else {
                return;
            }
            if (!skipValue(outside)) {
                return;
            }
        }
    }

    /// In "{a, b: {c}, d = 1}" the names are a, c and d: those that no colon and no value follows up on.
    void readPattern(int outside)
    {
        QString candidate;
        while (_depth > outside && next()) {
            if (_token == QLatin1String("=")) {
                skipDefault(outside);
            }
            if (isName()) {
                candidate = _token;
                continue;
            }
            if (!candidate.isEmpty() && _token != QLatin1String(":")) {
                declare(candidate, true);
            }
            candidate.clear();
        }
    }

    void skipDefault(int outside)
    {
        const int inside = _depth;
        while (next() && _depth >= inside && !(_depth == inside && _token == QLatin1String(","))) {
        }
        if (_depth < outside) {
            _depth = outside;
        }
    }

    /// True when a comma leads to another declaration.
    bool skipValue(int outside)
    {
        static const QString joining = QStringLiteral("=+-*/%&|^!~?:<>,.([{");
        while (true) {
            const QString previous = _token;
            const int back = _position;
            if (!next()) {
                return false;
            }
            if (_depth == outside && _token == QLatin1String(",")) {
                return true;
            }
            const bool isContinued = joining.contains(previous[0]) || joining.contains(_token[0]) ||
                                     _token == QLatin1String("in") || _token == QLatin1String("instanceof");
            if (_depth <= outside && (_token == QLatin1String(";") || (_newLine && !isContinued))) {
                // The token may begin a declaration of its own.
                if (_token != QLatin1String(";")) {
                    _position = back;
                    _token = QStringLiteral(";");
                }
                return false;
            }
        }
    }

    const QString& _code;
    int _position = 0;
    int _depth = 0;
    bool _newLine = false;
    QString _token;
    QVector<JavaScriptSource::Declaration> _declarations;
    std::set<int> _throws;
    /// The lines up to a position.
    int _line = 0;
    int _counted = 0;
};

} // namespace

JavaScriptSource::JavaScriptSource(const QString& code)
{
    Scanner scanner(code);
    _declarations = scanner.declarations();
    int copied = 0;
    for (const int position : scanner.throws()) {
        _preparedCode += code.midRef(copied, position - copied) + QLatin1String(" __thrown =");
        copied = position;
    }
    // As a declaration, the call leaves the value of the script's last statement alone.
    _preparedCode += code.midRef(copied) + QLatin1String("\n;let __end = __ended([");
    for (const Declaration& declaration : qAsConst(_declarations)) {
        if (declaration.isLexical) {
            _preparedCode += QStringLiteral("['%1', () => %1, $v => { %1 = $v; }], ").arg(declaration.name);
        }
    }
    _preparedCode += QLatin1String("]);");
}
