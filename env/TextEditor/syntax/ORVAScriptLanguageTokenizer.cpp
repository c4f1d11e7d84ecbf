#include "ORVAScriptLanguageTokenizer.h"

#include <cctype>
#include <cstring>

namespace {

/// Is part of no keyword and no prefix.
constexpr char someLetter = char(0xE4);

bool isOneOf(char character, const char* characters)
{
    return character != '\0' && std::strchr(characters, character);
}

} // namespace

ORVAScriptLanguageTokenizer::Words::Words(const char* words) : _words(QByteArray(words).split(' '))
{
    for (const QByteArray& word : qAsConst(_words)) {
        _index.emplace(word.constData(), size_t(word.size()));
        _list += QString::fromLatin1(word);
    }
}

const char* ORVAScriptLanguageTokenizer::Words::find(const QByteArray& word) const
{
    const auto found = _index.find({word.constData(), size_t(word.size())});
    return found == _index.end() ? nullptr : found->data();
}

ORVAScriptLanguageTokenizer::ORVAScriptLanguageTokenizer(ORVAODLInputStream* stream) : ORVATokenizerBase(stream)
{
    // Reserved memory stays when the text is emptied for the next token.
    _tokenText.reserve(100);
}

void ORVAScriptLanguageTokenizer::reset()
{
    ORVATokenizerBase::reset();
    _token = EndOfInput;
}

void ORVAScriptLanguageTokenizer::fill(ORVAODLInputStream& stream, const QString& text)
{
    QByteArray bytes = text.toLatin1();
    for (int i = bytes.indexOf('?'); i >= 0; i = bytes.indexOf('?', i + 1)) {
        const bool isPair = text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
        const uint character = isPair ? QChar::surrogateToUcs4(text[i], text[i + 1]) : text[i].unicode();
        if (QChar::isLetterOrNumber(character) || QChar::isMark(character)) {
            bytes[i] = someLetter;
            bytes[isPair ? i + 1 : i] = someLetter;
        }
    }
    stream.setByteArray(bytes);
}

int ORVAScriptLanguageTokenizer::nextToken()
{
    if (_putBack) {
        _putBack = false;
        return _token;
    }
    _bytes = _input->data().constData();
    _size = _input->getSize();
    _position = _input->tell();
    const bool continued = isContinuing();
    do {
        skipSpace(!continued);
        _tokenText.resize(0);
        _tokenStart = _position;
        _tokenLine = _line;
        _tokenLineStart = _lineStart;
        _token = _position < _size ? readToken() : EndOfInput;
    } while (_token == Comment && _skipComments && !continued);
    _tokenEnd = _position;
    // The stream can't seek its own end.
    if (_input->seek(_position - 1)) {
        _input->next();
    }
    return _token;
}

void ORVAScriptLanguageTokenizer::skipSpace(bool skipsContinuations)
{
    for (; _position < _size; ++_position) {
        const char character = _bytes[_position];
        if (character == '\n') {
            ++_line;
            _lineStart = _position + 1;
        } else if (
            character != ' ' && character != '\t' && character != '\r' && character != '\f' &&
            !(character == '\\' && skipsContinuations)) {
            return;
        }
    }
}

bool ORVAScriptLanguageTokenizer::isNameCharacter(char character)
{
    return character == '_' || QChar::isLetterOrNumber(uchar(character));
}

void ORVAScriptLanguageTokenizer::takeUpTo(int end)
{
    _tokenText.resize(0);
    _tokenText.append(_bytes + _tokenStart, end - _tokenStart);
    _position = end;
}

void ORVAScriptLanguageTokenizer::takeCharacter()
{
    if (_position >= _size) {
        return;
    }
    _tokenText.append(_bytes[_position]);
    if (_bytes[_position++] == '\n') {
        ++_line;
        _lineStart = _position;
    }
}

void ORVAScriptLanguageTokenizer::readName(bool isDollarALetter)
{
    int end = _position;
    while (isNameCharacter(at(end)) || (isDollarALetter && at(end) == '$')) {
        ++end;
    }
    takeUpTo(end);
}

ORVAScriptLanguageTokenizer::Token ORVAScriptLanguageTokenizer::readNumber(const char* suffixes)
{
    int end = _position;
    const auto skipDigits = [&](bool hexadecimal) {
        while (isDigit(at(end)) || at(end) == '_' || (hexadecimal && std::isxdigit(uchar(at(end))))) {
            ++end;
        }
    };
    if (at(end) == '0' && isOneOf(at(end + 1), "xXbBoO")) {
        end += 2;
        skipDigits(isOneOf(at(end - 1), "xX"));
    } else {
        skipDigits(false);
        if (at(end) == '.') {
            ++end;
            skipDigits(false);
        }
        const int exponent = end + (isOneOf(at(end + 1), "+-") ? 2 : 1);
        if (isOneOf(at(end), "eE") && isDigit(at(exponent))) {
            end = exponent;
            skipDigits(false);
        }
    }
    takeUpTo(isOneOf(at(end), suffixes) ? end + 1 : end);
    return Number;
}

ORVAScriptLanguageTokenizer::Token ORVAScriptLanguageTokenizer::readLineComment()
{
    const void* const lineFeed = std::memchr(_bytes + _position, '\n', size_t(_size - _position));
    takeUpTo(lineFeed ? int(static_cast<const char*>(lineFeed) - _bytes) : _size);
    takeCharacter();
    return Comment;
}

ORVAScriptLanguageTokenizer::Token ORVAScriptLanguageTokenizer::readCharacter()
{
    const char character = at(_position);
    takeCharacter();
    if (isOneOf(character, "(),.:;[]{}`")) {
        return Delimiter;
    }
    return isOneOf(character, "!%&*+-/<=>^~") ? Operator : Unknown;
}

bool ORVAScriptLanguageTokenizer::readQuoted(char quote, int quoteCount)
{
    while (_position < _size) {
        if (at(_position) == quote && (quoteCount == 1 || (at(_position + 1) == quote && at(_position + 2) == quote))) {
            _position += quoteCount;
            return true;
        }
        if (at(_position) == '\\') {
            ++_position;
        }
        takeCharacter();
    }
    return false;
}
