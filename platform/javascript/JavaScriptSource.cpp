#include "JavaScriptSource.h"

#include <QRegularExpression>
#include <QSet>

namespace {

const QSet<QString> lexicalKeywords{QStringLiteral("let"), QStringLiteral("const"), QStringLiteral("class")};
const QSet<QString> declaringKeywords =
    lexicalKeywords + QSet<QString>{QStringLiteral("function"), QStringLiteral("var")};

/// Those that can't be assigned to, also in strict code.
const QSet<QString>& reservedWords()
{
    static const QStringList words =
        QStringLiteral("arguments await break case catch class const continue debugger default delete do else enum "
                       "eval export extends false finally for function if implements import in instanceof interface "
                       "let new null package private protected public return static super switch this throw true try "
                       "typeof var void while with yield __index __isSet __value")
            .split(QLatin1Char(' '));
    static const QSet<QString> set(words.begin(), words.end());
    return set;
}

// As the engine's own lexer decides; letters beyond the first 65536 are left out.
bool isNameStart(QChar character)
{
    return character.isLetter() || character.category() == QChar::Number_Letter || character == QLatin1Char('_') ||
           character == QLatin1Char('$');
}
bool isNamePart(QChar character)
{
    const QChar::Category category = character.category();
    return isNameStart(character) || category == QChar::Number_DecimalDigit || category == QChar::Mark_NonSpacing ||
           category == QChar::Mark_SpacingCombining || category == QChar::Punctuation_Connector;
}

/// Code for the words from `first` on; there may be thousands.
void addAccess(const QStringList& words, int first, int count, QString& code)
{
    if (count == 1) {
        code += QStringLiteral("return __isSet ? %1 = __value : %1;").arg(words[first]);
    } else if (count > 1) {
        const int half = count / 2;
        code += QStringLiteral("if (__index < %1) ").arg(first + half);
        addAccess(words, first, half, code);
        code += QLatin1String(" else ");
        addAccess(words, first + half, count - half, code);
    }
}

} // namespace

JavaScriptSource::JavaScriptSource(const QString& code) : _code(code)
{
    QSet<QString> words;
    QString previous;
    bool isLexical = false;
    int line = 1;
    int counted = 0;
    for (int start = 0, end = 0; start < code.size(); start = end + 1) {
        for (end = start; end < code.size() && isNamePart(code[end]); ++end) {
        }
        // Members stand behind a dot, other names behind three.
        const bool isMember = start > 1 && code[start - 1] == QLatin1Char('.') && code[start - 2] != QLatin1Char('.');
        if (start == end || isMember || !isNameStart(code[start])) {
            continue;
        }
        const QString word = code.mid(start, end - start);
        if (declaringKeywords.contains(previous) && !_declarations.contains(word)) {
            line += code.midRef(counted, start - counted).count(QLatin1Char('\n'));
            counted = start;
            _declarations.insert(word, line);
        }
        isLexical |= lexicalKeywords.contains(word);
        // What a declared name can't have behind it.
        static const QString others = QStringLiteral("'\"`(.:");
        if (!reservedWords().contains(word) && (end == code.size() || !others.contains(code[end]))) {
            words.insert(word);
        }
        previous = word;
    }
    if (isLexical) {
        _words = words.values();
    }
}

QString JavaScriptSource::markedCode() const
{
    // Texts and comments are passed over as far as a pattern can know them. Where it is wrong, the mark is no
    // JavaScript: it ends every kind of text, and a regular expression, right before something that can't follow.
    static const QRegularExpression form(QStringLiteral(
        "'(?:\\\\.|[^'\\\\\\n])*+'|\"(?:\\\\.|[^\"\\\\\\n])*+\"|`(?:\\\\(?s:.)|[^`\\\\])*+`|//.*|/\\*(?s:.*?)\\*/"
        "|(?<![\\w$.])throw\\b()"));
    static const QString mark = QStringLiteral(R"("]/'\'`'", __thrown =)");
    QString result;
    int copied = 0;
    for (auto matches = form.globalMatch(_code); matches.hasNext();) {
        const int position = matches.next().capturedStart(1);
        if (position >= 0) {
            result += _code.midRef(copied, position - copied) + mark;
            copied = position;
        }
    }
    return result + _code.midRef(copied);
}

QString JavaScriptSource::ending() const
{
    // As a declaration, the call leaves the value of the script's last statement alone.
    QString result = QStringLiteral("\n;let __end = __ended();function __access(__index, __isSet, __value) {");
    addAccess(_words, 0, _words.size(), result);
    return result + QLatin1Char('}');
}
