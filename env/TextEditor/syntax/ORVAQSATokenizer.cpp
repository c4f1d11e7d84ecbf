#include "ORVAQSATokenizer.h"

namespace {

constexpr int stateBits = 3;
constexpr int stateMask = (1 << stateBits) - 1;
/// Block states are not negative.
constexpr uint fullBraceStack = 1u << (30 - stateBits);

} // namespace

ORVAQSATokenizer::ORVAQSATokenizer(ORVAODLInputStream* stream) : ORVAScriptLanguageTokenizer(stream) {}

void ORVAQSATokenizer::setStateFromInt(int state)
{
    _state = State(state & stateMask);
    _openBraces = uint(state) >> stateBits;
}

int ORVAQSATokenizer::getStateAsInt() const
{
    return int(_openBraces << stateBits) | _state;
}

void ORVAQSATokenizer::reset()
{
    ORVAScriptLanguageTokenizer::reset();
    _state = Normal;
    _openBraces = 0;
    _isAtSubstitution = false;
    _previous = Previous::Nothing;
}

bool ORVAQSATokenizer::isInString(int state)
{
    return (state & stateMask) >= InDoubleQuotedString && !isInComment(state);
}

bool ORVAQSATokenizer::isInComment(int state)
{
    return (state & stateMask) == InBlockComment;
}

const ORVAScriptLanguageTokenizer::Words& ORVAQSATokenizer::keywords()
{
    static const Words words(
        "Infinity NaN break case catch class const continue debugger default delete do else enum export extends false "
        "finally for function if import in instanceof let new null of return static super switch this throw true try "
        "typeof undefined var void while with yield");
    return words;
}

const QStringList& ORVAQSATokenizer::builtinList()
{
    static const Words words(
        "Array ArrayBuffer Atomics Boolean DataView Date Error EvalError Float32Array Float64Array Function Int16Array "
        "Int32Array Int8Array JSON Map Math Number Object Promise Proxy RangeError ReferenceError Reflect RegExp Set "
        "SharedArrayBuffer String Symbol SyntaxError TypeError URIError Uint16Array Uint32Array Uint8Array "
        "Uint8ClampedArray decodeURI decodeURIComponent encodeURI encodeURIComponent escape eval "
        "isFinite isNaN parseFloat parseInt unescape");
    return words.list();
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readToken()
{
    const Token token = _state == Normal ? readCode() : readContinued();
    if (token != Comment) {
        _previous = classify(token);
    }
    return token;
}

ORVAQSATokenizer::Previous ORVAQSATokenizer::classify(Token token) const
{
    static const Words values("this super true false null undefined NaN Infinity");
    const char character = firstCharacter();
    const bool isDoubled = at(_tokenStart - 1) == character;
    switch (token) {
    case Keyword:
        return values.find(_tokenText) ? Previous::Value : Previous::Other;
    case Operator:
        return isDoubled && (character == '+' || character == '-') ? Previous::Value : Previous::Other;
    case Delimiter:
        if (character == '.') {
            return isDoubled ? Previous::Other : Previous::Dot;
        }
        return character == ')' || character == ']' || character == '}' ? Previous::Value : Previous::Other;
    case Unknown:
        return Previous::Other;
    default:
        return Previous::Value;
    }
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readCode()
{
    const char character = at(_position);
    if (character == '/' && at(_position + 1) == '/') {
        return readLineComment();
    }
    if (character == '/' && at(_position + 1) == '*') {
        takeUpTo(_position + 2);
        _state = InBlockComment;
        return readBlockComment();
    }
    if (character == '/' && _isJavaScript && readRegularExpression()) {
        return String;
    }
    if (character == '"' || character == '\'' || (character == '`' && _isJavaScript)) {
        _state = character == '"' ? InDoubleQuotedString : character == '`' ? InTemplate : InSingleQuotedString;
        ++_position;
        return readContinued();
    }
    if (character == '{' || character == '}') {
        return readBrace();
    }
    if (isAtNumber()) {
        return readNumber(_isJavaScript ? "" : "fFuU");
    }
    if (!isNameCharacter(character) && !(character == '$' && _isJavaScript)) {
        return readCharacter();
    }
    readName(_isJavaScript);
    // A member may bear a keyword's name.
    return _previous != Previous::Dot && findKeywordVirtual(_tokenText) ? Keyword : Identifier;
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readContinued()
{
    if (_state == InBlockComment) {
        return readBlockComment();
    }
    if (_state == InTemplate) {
        return readTemplate();
    }
    if (readQuoted(_state == InDoubleQuotedString ? '"' : '\'', 1)) {
        _state = Normal;
    }
    return String;
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readBlockComment()
{
    while (_position < _size && _state == InBlockComment) {
        if (at(_position) == '*' && at(_position + 1) == '/') {
            takeCharacter();
            _state = Normal;
        }
        takeCharacter();
    }
    return Comment;
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readTemplate()
{
    while (_position < _size) {
        _isAtSubstitution = at(_position) == '$' && at(_position + 1) == '{';
        if (_isAtSubstitution || at(_position) == '`') {
            ++_position;
            _state = Normal;
            break;
        }
        if (at(_position) == '\\') {
            ++_position;
        }
        takeCharacter();
    }
    return String;
}

ORVAScriptLanguageTokenizer::Token ORVAQSATokenizer::readBrace()
{
    if (at(_position) == '}') {
        _state = _openBraces & 1 ? InTemplate : Normal;
        _openBraces >>= 1;
    } else if (_openBraces < fullBraceStack) {
        _openBraces = _openBraces << 1 | (_isAtSubstitution ? 1 : 0);
    }
    _isAtSubstitution = false;
    return readCharacter();
}

bool ORVAQSATokenizer::readRegularExpression()
{
    // Of the line before nothing is known; but a division that begins a line has a blank behind its sign.
    const bool isSpaced = at(_position + 1) == ' ' || (at(_position + 1) == '=' && at(_position + 2) == ' ');
    if (_previous == Previous::Value || (_previous == Previous::Nothing && isSpaced)) {
        return false;
    }
    bool isInClass = false;
    for (int end = _position + 1; end < _size && at(end) != '\n'; ++end) {
        if (at(end) == '\\') {
            ++end;
        } else if (at(end) == '[' || at(end) == ']') {
            isInClass = at(end) == '[';
        } else if (at(end) == '/' && !isInClass) {
            _position = end + 1;
            readName(false);
            return true;
        }
    }
    return false;
}
