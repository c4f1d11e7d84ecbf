#include "ORVAPythonScopeReader.h"

#include "ORVALineTokenizer.h"
#include "ORVAPythonTokenizer.h"
#include "ORVATextEditBase.h"

class ORVAPythonScopeReader::Tokens : public ORVALineTokenizer<ORVAPythonTokenizer>
{
public:
    using ORVALineTokenizer::ORVALineTokenizer;

    bool isKeyword(std::initializer_list<std::string_view> words) const
    {
        return token() == Keyword && std::find(words.begin(), words.end(), tokenText()) != words.end();
    }
    bool isCode() const { return token() != Comment && token() != EndOfInput; }
};

void ORVAPythonScopeReader::readLine(const QTextBlock& line)
{
    const QString text = line.text();
    Tokens tokens(text, _state);
    tokens.next();
    _lineIndent = ORVATextEditBase::leadingWhitespaceLength(text);
    _hasCode = tokens.isCode();
    // A bracket that was left open doesn't swallow the definitions that follow.
    if (_hasCode && (!isInStatement() || tokens.isKeyword({"def", "class"}))) {
        beginStatement(tokens, line);
    }
    _endsWithColon = false;
    for (; tokens.isCode(); tokens.next()) {
        const char delimiter = tokens.token() == Tokens::Delimiter ? tokens.firstCharacter() : ' ';
        _endsWithColon = delimiter == ':';
        if (delimiter == '(' || delimiter == '[' || delimiter == '{') {
            ++_openBrackets;
        } else if ((delimiter == ')' || delimiter == ']' || delimiter == '}') && _openBrackets > 0) {
            --_openBrackets;
        }
    }
    _endsWithBackslash = tokens.token() != Tokens::Comment && text.endsWith(QLatin1Char('\\'));
    _state = tokens.getStateAsInt();
}

void ORVAPythonScopeReader::beginStatement(Tokens& tokens, const QTextBlock& line)
{
    const int column = tokens.getTokenStartPos();
    _openBrackets = 0;
    _statementIndent = column;
    _statementLeavesBlock = tokens.isKeyword({"return", "break", "continue", "pass", "raise"});
    while (!_scopeStack.isEmpty() && _scopeStack.last().indent >= column) {
        if (_scopeStack.takeLast().isDefinition && _outline) {
            _outline->close(line, 0);
        }
    }
    if (tokens.isKeyword({"async"})) {
        tokens.next();
    }
    const bool isDefinition = tokens.isKeyword({"def", "class"});
    if (!isDefinition && !tokens.isKeyword({"if", "else", "elif", "while", "for", "try", "with"})) {
        return;
    }
    QString title = tokens.source();
    if (isDefinition && tokens.nextToken() == Tokens::Identifier) {
        title += QLatin1Char(' ') + tokens.source();
    }
    _scopeStack.append({title, column, isDefinition});
    if (isDefinition && _outline) {
        _outline->open(title, line.position() + column, line.document());
    }
}

QString ORVAPythonScopeReader::scope() const
{
    QString text;
    for (const ORVAPythonScope& block : _scopeStack) {
        text += block.title + QLatin1String(" : ");
    }
    return text;
}

int ORVAPythonScopeReader::nextIndentation(int indentSize) const
{
    const bool endsStatement = _hasCode && !isInStatement();
    const int base = endsStatement ? _statementIndent : _lineIndent;
    if (_endsWithColon) {
        return base + indentSize;
    }
    return endsStatement && _statementLeavesBlock ? base - indentSize : base;
}
