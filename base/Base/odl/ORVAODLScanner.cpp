/*
 * Splits text into braces, equal signs and strings, passing over white space and comments. A token
 * normally points into the source text; only a string with a backslash is copied, into one of the
 * buffers in _unescaped, which are reused in turn. Such a token therefore lasts only until its
 * buffer comes round again. _line follows _at, so code that passes a line feed has to count it.
 */
#include "ORVAODLScanner.h"

#include <cstring>

namespace {

enum : uint8_t { Plain, Blank, LineFeed, Delimiter };

constexpr std::array<uint8_t, 256> characterKinds()
{
    // Zero is Plain, so quotes, slashes, "@" and bytes beyond ASCII belong to words; they are
    // special only where a token starts.
    std::array<uint8_t, 256> kinds{};
    kinds[' '] = kinds['\t'] = kinds['\r'] = Blank;
    kinds['\n'] = LineFeed;
    kinds['='] = kinds['{'] = kinds['}'] = Delimiter;
    return kinds;
}

constexpr std::array<uint8_t, 256> kindOf = characterKinds();

uint8_t kindAt(const char* at)
{
    // Without the cast, a byte above 127 could become a negative index where char is signed.
    return kindOf[static_cast<uint8_t>(*at)];
}

} // namespace

void ORVAODLScanner::skipWhiteSpace()
{
    while (_at < _end) {
        const uint8_t kind = kindAt(_at);
        if (kind != Blank && kind != LineFeed) {
            return;
        }
        _line += kind == LineFeed;
        ++_at;
    }
}

ORVAODLToken ORVAODLScanner::next()
{
    do {
        skipWhiteSpace();
    } while (_at < _end && *_at == '/' && skipComment());

    ORVAODLToken token;
    // Taken before reading, so a string over several lines carries its first line.
    token.line = _line;
    if (_at == _end) {
        return token;
    }
    switch (*_at) {
    case '{':
        ++_at;
        token.kind = ORVAODLToken::OpenBrace;
        return token;
    case '}':
        ++_at;
        token.kind = ORVAODLToken::CloseBrace;
        return token;
    case '=':
        ++_at;
        token.kind = ORVAODLToken::Equal;
        return token;
    case '"':
        ++_at;
        if (_at < _end && *_at == '*') {
            ++_at;
            readDelimited(token, "*\"");
        } else {
            readDelimited(token, "\"");
        }
        break;
    case '@':
        ++_at;
        if (_at < _end && *_at == '@') {
            ++_at;
            readDelimited(token, "@@");
        } else {
            readWord(token);
        }
        break;
    default:
        readWord(token);
    }
    token.kind = ORVAODLToken::String;
    return token;
}

/// False when the "/" starts a word.
bool ORVAODLScanner::skipComment()
{
    const char second = _end - _at > 1 ? _at[1] : ' ';
    if (second == '/') {
        const void* lineEnd = std::memchr(_at, '\n', static_cast<size_t>(_end - _at));
        // Stays on the line feed, which skipWhiteSpace then counts.
        _at = lineEnd ? static_cast<const char*>(lineEnd) : _end;
        return true;
    }
    if (second != '*') {
        return false;
    }
    for (_at += 2; _at < _end; ++_at) {
        if (isAt("*/")) {
            _at += 2;
            return true;
        }
        _line += *_at == '\n';
    }
    return true;
}

void ORVAODLScanner::readWord(ORVAODLToken& token)
{
    token.text = _at;
    while (_at < _end && kindAt(_at) == Plain) {
        ++_at;
    }
    token.size = static_cast<int>(_at - token.text);
}

bool ORVAODLScanner::isAt(const char* mark) const
{
    // The second byte is read only if the mark has one and the text goes on.
    return *_at == mark[0] && (!mark[1] || (_end - _at > 1 && _at[1] == mark[1]));
}

void ORVAODLScanner::readDelimited(ORVAODLToken& token, const char* closingMark)
{
    token.text = _at;
    for (; _at < _end; ++_at) {
        if (*_at == closingMark[0] && isAt(closingMark)) {
            token.size = static_cast<int>(_at - token.text);
            _at += std::strlen(closingMark);
            return;
        }
        if (*_at == '\\') {
            // The rest needs copying, as the backslashes have to go.
            readEscaped(token, closingMark);
            return;
        }
        _line += *_at == '\n';
    }
    token.size = static_cast<int>(_at - token.text);
}

/// Goes on at the first backslash of a string, whose beginning the token holds.
void ORVAODLScanner::readEscaped(ORVAODLToken& token, const char* closingMark)
{
    // Takes the next buffer so that tokens still in use, such as a tag read before its value, keep
    // their text.
    _lastUnescaped = (_lastUnescaped + 1) % _unescaped.size();
    QByteArray& text = _unescaped[_lastUnescaped];
    text.resize(0);
    text.append(token.text, static_cast<int>(_at - token.text));
    for (; _at < _end; ++_at) {
        if (isAt(closingMark)) {
            _at += std::strlen(closingMark);
            break;
        }
        // Drops the backslash and keeps the next byte as it is, so an escaped quote does not end
        // the string and "\n" gives "n".
        if (*_at == '\\' && ++_at == _end) {
            break;
        }
        _line += *_at == '\n';
        text.append(*_at);
    }
    token.text = text.constData();
    token.size = text.size();
}
