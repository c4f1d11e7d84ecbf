/*
 * Reads the definition language token by token into a current statement and a stack of open
 * groups. The field _expecting decides whether a string becomes a name or a value; an opening
 * brace pushes the statement, and a closing one takes it back. All of this carries over from line
 * to line, so lines must be read in document order, and a copy of a reader can go on from where
 * the first one stood. With a cursor, reading stops at the first token that shows the statement
 * there to be complete.
 */
#include "ORVAODLScopeReader.h"

#include "ORVALineTokenizer.h"
#include "ORVAODLSyntaxHighlighter.h"
#include "ORVAODLTokenizer.h"

#include <QRegularExpression>

namespace {

/// The string that was just read, without its marks and with the letters that the document has.
QString contentOfString(const ORVALineTokenizer<ORVAODLTokenizer>& tokenizer, bool isContinued)
{
    static const QRegularExpression escape(QStringLiteral("\\\\(.)"));
    QString text = tokenizer.source();
    if (tokenizer.tokenStringType() == ORVAODLTokenizer::Word) {
        return text;
    }
    const int markLength = tokenizer.tokenStringType() == ORVAODLTokenizer::Quoted ? 1 : 2;
    text.remove(0, isContinued ? 0 : markLength);
    // The state is normal again only if the string ended on this line; otherwise there is no
    // closing mark to cut.
    text.chop(tokenizer.state() == ORVAODLTokenizer::Normal ? markLength : 0);
    return text.contains(QLatin1Char('\\')) ? text.replace(escape, QStringLiteral("\\1")) : text;
}

} // namespace

void ORVAODLScopeReader::readToCursor(QTextBlock line, int cursor)
{
    _cursor = cursor;
    _cursorInComment =
        _state == ORVAODLTokenizer::InComment && line.text().left(cursor - line.position()).trimmed().isEmpty();
    for (; line.isValid() && !_reachedCursor; line = line.next()) {
        readLine(line);
    }
}

void ORVAODLScopeReader::readLine(const QTextBlock& line)
{
    const int lineStart = line.position();
    ORVALineTokenizer<ORVAODLTokenizer> tokenizer(line.text(), _state);
    bool isContinued = ORVAODLSyntaxHighlighter::isInString(_state);
    while (!_reachedCursor && tokenizer.next()) {
        const int start = lineStart + tokenizer.getTokenStartPos();
        const int end = lineStart + tokenizer.getTokenEndPos();
        switch (tokenizer.token()) {
        case ORVAODLTokenizer::String:
            if (std::exchange(isContinued, false)) {
                continueString(contentOfString(tokenizer, true), end);
            } else {
                readString(contentOfString(tokenizer, false), start, end, lineStart);
            }
            break;
        case ORVAODLTokenizer::Equal:
            readEquals();
            break;
        case ORVAODLTokenizer::OpenBrace:
            openGroup(line, start);
            break;
        case ORVAODLTokenizer::CloseBrace:
            closeGroup(line, start);
            break;
        default:
            _cursorInComment |= start <= _cursor && _cursor <= end;
        }
    }
    _state = tokenizer.getStateAsInt();
}

bool ORVAODLScopeReader::beginStatement()
{
    // A statement has no end mark, so the start of the next one decides. With valueEnd 5, a cursor
    // at 5 keeps the tag and ends the reading, while a cursor at 6 lets the tag be replaced.
    _reachedCursor = std::max(_tag.nameEnd, _tag.valueEnd) >= _cursor;
    if (!_reachedCursor) {
        _tag = {};
    }
    return !_reachedCursor;
}

void ORVAODLScopeReader::readString(const QString& text, int start, int end, int lineStart)
{
    if (_expecting == Expecting::EqualsOrValue || _expecting == Expecting::Value) {
        _tag.value = text;
        _tag.valueStart = start;
        _tag.valueEnd = end;
        _expecting = Expecting::Brace;
    } else if (beginStatement()) {
        _tag.name = text;
        _tag.nameStart = start;
        _tag.nameEnd = end;
        _tag.nameLineStart = lineStart;
        _expecting = Expecting::EqualsOrValue;
    }
}

void ORVAODLScopeReader::continueString(const QString& text, int end)
{
    // The first part has already moved _expecting on, so Brace here means that the value is being
    // continued. The parts "ab and cd" on two lines become: ab cd.
    const bool isValue = _expecting == Expecting::Brace;
    (isValue ? _tag.value : _tag.name) += QLatin1Char(' ') + text;
    (isValue ? _tag.valueEnd : _tag.nameEnd) = end;
}

void ORVAODLScopeReader::readEquals()
{
    // An equals sign without a name before it begins a nameless statement, so that the string
    // behind it is still taken as a value.
    if (_expecting == Expecting::EqualsOrValue || beginStatement()) {
        _tag.hasEquals = true;
        _expecting = Expecting::Value;
    }
}

void ORVAODLScopeReader::openGroup(const QTextBlock& line, int position)
{
    if (_expecting == Expecting::Name || _tag.nameStart < 0) {
        _tag = {};
        _tag.nameStart = position;
        _tag.nameLineStart = line.position();
    }
    _tag.braceStart = position;
    _expecting = Expecting::Name;
    // A cursor at or before the brace is not inside the group, so the group stays off the stack,
    // though the tag already knows its brace.
    _reachedCursor = _cursor <= position;
    if (_reachedCursor) {
        return;
    }
    _scopeStack.append(_tag);
    if (_outline) {
        _outline->open(_tag.name + QLatin1Char(' ') + _tag.value, _tag.nameStart, line.document());
    }
}

void ORVAODLScopeReader::closeGroup(const QTextBlock& line, int position)
{
    _expecting = Expecting::Name;
    _reachedCursor = _cursor <= position;
    if (_reachedCursor || _scopeStack.isEmpty()) {
        return;
    }
    _tag = _scopeStack.takeLast();
    if (_outline) {
        _outline->close(line, position + 1 - line.position());
    }
}
