#include "ORVAQSAScopeReader.h"

#include "ORVALineTokenizer.h"
#include "ORVAQSATokenizer.h"

void ORVAQSAScopeReader::readLine(const QTextBlock& line, int column)
{
    ORVALineTokenizer<ORVAQSATokenizer> tokenizer(line.text(), _state);
    while (tokenizer.next()) {
        const ORVAQSATokenizer::Token token = tokenizer.token();
        // The star is a generator's.
        if (token == ORVAQSATokenizer::Comment ||
            (token == ORVAQSATokenizer::Operator && tokenizer.tokenText() == "*")) {
            continue;
        }
        if (_pending != Pending::Nothing) {
            resolvePending(tokenizer, tokenizer.source(), line);
        }
        if (tokenizer.getTokenEndPos() > column) {
            return;
        }
        const bool isKeyword = token == ORVAQSATokenizer::Keyword;
        if (token == ORVAQSATokenizer::Delimiter) {
            readBracket(tokenizer.firstCharacter(), line, tokenizer.getTokenEndPos());
        } else if (isKeyword && (tokenizer.tokenText() == "class" || tokenizer.tokenText() == "function")) {
            _pending = tokenizer.tokenText() == "class" ? Pending::Class : Pending::Function;
        } else if ((isKeyword || token == ORVAQSATokenizer::Identifier) && isInClassBody()) {
            _pending = Pending::Method;
            _methodName = tokenizer.source();
        }
        _pendingStart = line.position() + tokenizer.getTokenStartPos();
    }
    _state = tokenizer.getStateAsInt();
}

bool ORVAQSAScopeReader::isInClassBody() const
{
    return !_scopeStack.isEmpty() && _scopeStack.last().isClass &&
           _openBrackets.size() == _scopeStack.last().depth + 1 && _openBrackets.endsWith('{');
}

void ORVAQSAScopeReader::resolvePending(
    const ORVAQSATokenizer& tokenizer, const QString& source, const QTextBlock& line)
{
    const Pending pending = std::exchange(_pending, Pending::Nothing);
    const bool isClass = pending == Pending::Class;
    const bool isName = tokenizer.token() == ORVAQSATokenizer::Identifier && pending != Pending::Method;
    const bool goesOn =
        isClass ? source == QLatin1String("{") || source == QLatin1String("extends") : source == QLatin1String("(");
    if (!isName && !goesOn) {
        return;
    }
    const QString name = pending == Pending::Method ? _methodName : isName ? source : QString();
    const QString title = (QLatin1String(isClass ? "class " : "function ") + name).trimmed();
    _scopeStack.append({title, _openBrackets.size(), isClass, !name.isEmpty()});
    if (_outline && !name.isEmpty()) {
        _outline->open(title, _pendingStart, line.document());
    }
}

void ORVAQSAScopeReader::readBracket(char bracket, const QTextBlock& line, int end)
{
    if (bracket == '(' || bracket == '[' || bracket == '{') {
        _openBrackets += bracket;
    } else if ((bracket == ')' || bracket == ']') && !_openBrackets.endsWith('{')) {
        _openBrackets.chop(1);
    } else if (bracket == '}') {
        // It also ends what was left open inside it.
        _openBrackets.truncate(std::max(_openBrackets.lastIndexOf('{'), 0));
        while (!_scopeStack.isEmpty() && _scopeStack.last().depth >= _openBrackets.size()) {
            if (_scopeStack.takeLast().hasName && _outline) {
                _outline->close(line, end);
            }
        }
    }
}

QString ORVAQSAScopeReader::scope() const
{
    QString text;
    for (const ORVAQSAScope& definition : _scopeStack) {
        text += definition.title + QLatin1String(" : ");
    }
    return text;
}
