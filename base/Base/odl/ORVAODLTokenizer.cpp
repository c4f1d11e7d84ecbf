/*
 * Cuts the bytes of an input stream into tokens and records the text, range and starting line of
 * what it reads. nextToken skips white space, marks the start through the base class and lets
 * readToken choose a reader by the state and the next bytes. The state ties the calls together: a
 * string or comment that meets the end of the input leaves it set, so the caller can save it and
 * restore it before the next input, where reading goes on inside that token.
 */
#include "ORVAODLTokenizer.h"

#include <cstring>

namespace {

bool endsWord(char byte)
{
    // strchr also finds the terminating zero of its list, so a zero byte would count as an end.
    // readToken would then return an empty word without moving on.
    return byte != '\0' && std::strchr("\t\n\r ={}", byte);
}

} // namespace

ORVAODLTokenizer::ORVAODLTokenizer(ORVAODLInputStream* input) : ORVATokenizerBase(input) {}

ORVAODLTokenizer::~ORVAODLTokenizer() = default;

void ORVAODLTokenizer::setStateFromInt(int state)
{
    _state = static_cast<State>(state);
}

int ORVAODLTokenizer::getStateAsInt() const
{
    return _state;
}

void ORVAODLTokenizer::reset()
{
    ORVATokenizerBase::reset();
    _token = EndOfInput;
    _state = Normal;
}

int ORVAODLTokenizer::nextToken()
{
    if (_putBack) {
        _putBack = false;
        return _token;
    }
    // The rest of a comment begun in an earlier input is returned even when comments are skipped.
    // Comments that start in this input are passed over.
    const bool continued = _state != Normal;
    bool isComment = false;
    do {
        skipWhiteSpace();
        beginToken();
        _token = readToken();
        isComment = _token == LineComment || _token == MultiLineComment;
    } while (isComment && _skipComments && !continued);
    return _token;
}

ORVAODLTokenizer::Token ORVAODLTokenizer::readToken()
{
    // Comes before the state is looked at, so an open string or comment stays open across empty
    // input.
    if (_input->eof()) {
        return EndOfInput;
    }
    if (_state == InComment) {
        return readComment();
    }
    if (_state != Normal) {
        return readString();
    }
    if (isAt("//")) {
        return readLineComment();
    }
    if (isAt("/*")) {
        _tokenText = "/*";
        _input->next();
        _input->next();
        _state = InComment;
        return readComment();
    }
    switch (const char byte = static_cast<char>(_input->peek())) {
    case '{':
    case '}':
    case '=':
        _input->next();
        _tokenEnd = _tokenStart + 1;
        return byte == '{' ? OpenBrace : byte == '}' ? CloseBrace : Equal;
    case '"':
        _state = isAt("\"*") ? InStarString : InQuotedString;
        break;
    case '@':
        _state = isAt("@@") ? InAtString : InWord;
        break;
    default:
        _state = InWord;
        return readString();
    }
    // Opening marks are consumed but not added to the text, while the token's start stays before
    // them. "ab" in quotes thus has a text of 2 bytes and a length of 4.
    _input->next();
    if (_state == InStarString || _state == InAtString) {
        _input->next();
    }
    return readString();
}

bool ORVAODLTokenizer::isAt(const char* mark) const
{
    const int size = static_cast<int>(std::strlen(mark));
    const int position = _input->tell();
    // Checking the remaining size first keeps memcmp within the data.
    return _input->getSize() - position >= size &&
           std::memcmp(_input->data().constData() + position, mark, static_cast<size_t>(size)) == 0;
}

ORVAODLTokenizer::Token ORVAODLTokenizer::readString()
{
    switch (_state) {
    case InQuotedString:
        _stringType = Quoted;
        readUpTo("\"");
        break;
    case InStarString:
        _stringType = StarQuoted;
        readUpTo("*\"");
        break;
    case InAtString:
        _stringType = AtQuoted;
        readUpTo("@@");
        break;
    default:
        _stringType = Word;
        while (!_input->eof() && !endsWord(static_cast<char>(_input->peek()))) {
            _tokenText.append(static_cast<char>(_input->get()));
        }
        _state = Normal;
    }
    _tokenEnd = _input->tell();
    return String;
}

/// The state stays when the input ends before the mark.
void ORVAODLTokenizer::readUpTo(const char* closingMark)
{
    while (!_input->eof()) {
        if (isAt(closingMark)) {
            _input->seek(_input->tell() + static_cast<int>(std::strlen(closingMark)) - 1);
            _input->next();
            _state = Normal;
            return;
        }
        char byte = static_cast<char>(_input->get());
        // The byte after a backslash is taken as it is, so it cannot begin a closing mark: a\"b
        // yields a"b.
        if (byte == '\\') {
            if (_input->eof()) {
                return;
            }
            byte = static_cast<char>(_input->get());
        }
        if (byte == '\n') {
            countLine();
        }
        _tokenText.append(byte);
    }
}

ORVAODLTokenizer::Token ORVAODLTokenizer::readComment()
{
    while (!_input->eof() && _state == InComment) {
        if (isAt("*/")) {
            // Takes the star here and the slash below, so the closing mark is part of the text.
            _tokenText.append(static_cast<char>(_input->get()));
            _state = Normal;
        }
        const char byte = static_cast<char>(_input->get());
        if (byte == '\n') {
            countLine();
        }
        _tokenText.append(byte);
    }
    _tokenEnd = _input->tell();
    return MultiLineComment;
}

ORVAODLTokenizer::Token ORVAODLTokenizer::readLineComment()
{
    while (!_input->eof()) {
        const char byte = static_cast<char>(_input->get());
        if (byte == '\n') {
            countLine();
            break;
        }
        _tokenText.append(byte);
    }
    // The line feed lies within the token's range but not in its text.
    _tokenEnd = _input->tell();
    return LineComment;
}
