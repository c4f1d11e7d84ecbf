#include "ORVAQSAIndenter.h"

#include "ORVALineTokenizer.h"
#include "ORVAQSATokenizer.h"
#include "ORVATextEditBase.h"

int ORVAQSAIndenter::tabWidth = 8;
int ORVAQSAIndenter::indentWidth = 4;
int ORVAQSAIndenter::continuationWidth = 8;

namespace {

int columnOf(const QString& text, int index)
{
    int column = 0;
    for (const QChar character : text.leftRef(index)) {
        column += character == QLatin1Char('\t') ? ORVAQSAIndenter::tabWidth - column % ORVAQSAIndenter::tabWidth : 1;
    }
    return column;
}

} // namespace

/// The tokens of a line without its comments, standing at the first.
class ORVAQSAIndenter::Tokens : public ORVALineTokenizer<ORVAQSATokenizer>
{
public:
    Tokens(const QString& line, int state) : ORVALineTokenizer(line, state), _lineText(line) { advance(); }

    void advance()
    {
        while (next() && token() == Comment) {
            _commentStart = getTokenStartPos();
        }
    }
    bool isAtEnd() const { return token() == EndOfInput; }
    int column() const { return columnOf(_lineText, getTokenStartPos()); }
    /// Of the last comment that was passed.
    int commentStart() const { return _commentStart; }

    bool isWord(std::string_view word) const { return token() == Keyword && tokenText() == word; }
    /// The character of an operator or delimiter, else a blank.
    char sign() const
    {
        return token() == Operator || token() == Delimiter || token() == Unknown ? firstCharacter() : ' ';
    }
    bool isSign(std::string_view signs) const { return signs.find(sign()) != std::string_view::npos; }
    /// Half of "++" or "--".
    bool isStep() const { return isSign("+-") && (at(_tokenStart - 1) == sign() || at(_tokenEnd) == sign()); }
    /// It needs something on both sides.
    bool joins() const { return isSign("%&*+-/<=>^|?:.") && !isStep(); }
    bool opensSubstitution() const { return token() == String && at(_tokenEnd - 1) == '$' && at(_tokenEnd) == '{'; }
    bool isAssignment() const
    {
        const auto isOneOf = [](char character, std::string_view set) { return set.find(character) != set.npos; };
        return sign() == '=' && !isOneOf(at(_tokenStart - 1), "!=<>") && !isOneOf(at(_tokenEnd), "=>");
    }

private:
    const QString& _lineText;
    int _commentStart = 0;
};

int ORVAQSAIndenter::lastLineIndent(const QStringList& lines)
{
    ORVAQSAIndenter indenter;
    for (int i = 0; i < lines.size() - 1; ++i) {
        indenter.readLine(lines[i]);
    }
    return lines.isEmpty() ? 0 : indenter.indentFor(lines.last());
}

int ORVAQSAIndenter::lineIndent(const QString& line)
{
    return columnOf(line, ORVATextEditBase::leadingWhitespaceLength(line));
}

bool ORVAQSAIndenter::isInString() const
{
    return ORVAQSATokenizer::isInString(_state);
}

// --- the column of a line --------------------------------------------------------------------------------------------

int ORVAQSAIndenter::indentFor(const QString& line) const
{
    if (isInString()) {
        return lineIndent(line);
    }
    if (ORVAQSATokenizer::isInComment(_state)) {
        return line.trimmed().isEmpty() ? _commentIndent : lineIndent(line);
    }
    const Tokens first(line, _state);
    if (first.sign() == '#') {
        return 0;
    }
    const Role role = roleOf(first);
    const int column = columnFor(role, first);
    // Labels may stand at the column of their "switch" or further in.
    if (role == Role::Label && lineIndent(line) > column) {
        return lineIndent(line);
    }
    return std::max(role == Role::Label ? column - indentWidth : column, 0);
}

ORVAQSAIndenter::Role ORVAQSAIndenter::roleOf(const Tokens& first) const
{
    const Level& level = _levels.last();
    if (first.isSign(")]}") && levelClosedBy(first.sign()) >= 0) {
        return Role::Closer;
    }
    if (level.bracket != '{') {
        return Role::Item;
    }
    if (level.last == Last::Control) {
        return Role::Body;
    }
    // A star at the start of a line rather begins a generator method than multiplies.
    const bool isJoined = first.joins() && !(first.sign() == '*' && level.hook < 0);
    if (level.last == Last::Operator || (level.last == Last::Value && isJoined)) {
        return Role::Continuation;
    }
    if (first.isWord("else") && !level.openIfs.isEmpty()) {
        return Role::Else;
    }
    const bool isLabel = level.header == Header::Switch && (first.isWord("case") || first.isWord("default"));
    return isLabel ? Role::Label : Role::Statement;
}

int ORVAQSAIndenter::columnFor(Role role, const Tokens& first) const
{
    const Level& level = _levels.last();
    const bool opensBlock = first.sign() == '{';
    switch (role) {
    case Role::Closer:
        return _levels[levelClosedBy(first.sign())].anchor;
    case Role::Body:
        return level.control + (opensBlock ? 0 : indentWidth);
    case Role::Else:
        return level.openIfs.last();
    case Role::Continuation:
        if (opensBlock) {
            return level.statement;
        }
        if (level.continuation >= 0) {
            return level.continuation;
        }
        return level.hook >= 0 ? level.hook : level.statement + continuationWidth;
    default:
        return level.content;
    }
}

int ORVAQSAIndenter::levelClosedBy(char bracket) const
{
    // A brace also ends what was left open inside it.
    for (int level = _levels.size() - 1; level > 0; --level) {
        const bool isBrace = _levels[level].bracket == '{';
        if (isBrace || bracket != '}') {
            return isBrace == (bracket == '}') ? level : -1;
        }
    }
    return -1;
}

// --- reading ---------------------------------------------------------------------------------------------------------

void ORVAQSAIndenter::readLine(const QString& line)
{
    Tokens tokens(line, _state);
    if (!isInString() && !tokens.isAtEnd() && tokens.sign() != '#') {
        _anchor = lineIndent(line);
        beginLine(roleOf(tokens));
    } else if (tokens.opensSubstitution()) {
        _anchor = lineIndent(line);
    }
    for (_awaitsContent = _awaitsHook = false; !tokens.isAtEnd(); tokens.advance()) {
        readToken(tokens);
    }
    _state = tokens.getStateAsInt();

    if (ORVAQSATokenizer::isInComment(_state) && !line.trimmed().isEmpty()) {
        const int opening = line.indexOf(QLatin1String("/*"), tokens.commentStart());
        const int text = opening < 0 ? 0 : opening + 2;
        const QString rest = line.mid(text);
        _commentIndent =
            columnOf(line, text + (rest.trimmed().isEmpty() ? 0 : ORVATextEditBase::leadingWhitespaceLength(rest)));
    }
}

/// The lines that follow go by the column that this one really has.
void ORVAQSAIndenter::beginLine(Role role)
{
    Level& level = _levels.last();
    if (role == Role::Closer) {
        return;
    }
    if (role == Role::Continuation) {
        level.continuation = _anchor;
        return;
    }
    level.statement = _anchor;
    level.hook = level.continuation = -1;
    level.openConditionals = 0;
    if (role != Role::Body && role != Role::Else) {
        level.content = _anchor + (role == Role::Label ? indentWidth : 0);
        level.openIfs.clear();
    }
}

void ORVAQSAIndenter::readToken(const Tokens& tokens)
{
    Level& level = _levels.last();
    if (std::exchange(_awaitsContent, false)) {
        level.content = level.statement = tokens.column();
    }
    if (std::exchange(_awaitsHook, false)) {
        level.hook = tokens.column();
    }
    const Header before = std::exchange(_header, Header::None);
    level.last = Last::Value;
    if (tokens.token() == Tokens::Keyword) {
        readKeyword(tokens, before);
    } else if (tokens.sign() != ' ') {
        readPunctuation(tokens, before);
    }
}

void ORVAQSAIndenter::readKeyword(const Tokens& tokens, Header before)
{
    Level& level = _levels.last();
    if (tokens.isWord("if")) {
        level.openIfs.append(_anchor);
    } else if (tokens.isWord("else") && !level.openIfs.isEmpty()) {
        level.openIfs.removeLast();
    }
    const bool endsLoop = tokens.isWord("while") && before == Header::Do;
    if (tokens.isWord("else") || tokens.isWord("do")) {
        level.last = Last::Control;
        level.control = _anchor;
        _header = tokens.isWord("do") ? Header::Do : Header::None;
    } else if (tokens.isWord("switch")) {
        _header = Header::Switch;
    } else if (
        !endsLoop && (tokens.isWord("if") || tokens.isWord("for") || tokens.isWord("while") || tokens.isWord("with"))) {
        _header = Header::Control;
    }
}

void ORVAQSAIndenter::readPunctuation(const Tokens& tokens, Header before)
{
    Level& level = _levels.last();
    const char sign = tokens.sign();
    if (tokens.isSign("([{")) {
        Level inner;
        inner.bracket = sign;
        inner.header = before;
        inner.anchor = _anchor;
        inner.content = inner.statement = _anchor + (sign == '{' ? indentWidth : continuationWidth);
        _levels.append(inner);
        _awaitsContent = true;
    } else if (tokens.isSign(")]}")) {
        closeBracket(sign);
    } else if (tokens.isSign(";,") || (sign == ':' && level.openConditionals == 0)) {
        level.last = Last::Separator;
        level.hook = level.continuation = -1;
    } else if (tokens.joins()) {
        level.last = Last::Operator;
        level.openConditionals += sign == '?' ? 1 : sign == ':' ? -1 : 0;
        _awaitsHook = tokens.isAssignment();
    }
}

void ORVAQSAIndenter::closeBracket(char bracket)
{
    const int index = levelClosedBy(bracket);
    if (index < 0) {
        return;
    }
    const Level closed = _levels[index];
    _levels.resize(index);
    _anchor = closed.anchor;
    if (closed.header == Header::Control) {
        _levels.last().last = Last::Control;
        _levels.last().control = closed.anchor;
    } else if (closed.header == (bracket == '}' ? Header::Do : Header::Switch)) {
        _header = closed.header;
    }
}
