/*
 * Keeps the line and token positions for derived tokenizers, which call skipWhiteSpace, then
 * beginToken, then read and set the token's end themselves.
 */
#include "ORVATokenizerBase.h"

ORVATokenizerBase::ORVATokenizerBase(ORVAODLInputStream* input) : _input(input) {}

ORVATokenizerBase::~ORVATokenizerBase() = default;

void ORVATokenizerBase::setInput(ORVAODLInputStream* input)
{
    // The virtual reset also clears the derived tokenizer's state.
    reset();
    _input = input;
}

void ORVATokenizerBase::reset()
{
    resetInternal();
}

void ORVATokenizerBase::resetInternal()
{
    _line = 0;
    _lineStart = 0;
    _tokenStart = 0;
    _tokenEnd = 0;
    _tokenLineStart = 0;
    _tokenLine = 0;
    _skipComments = true;
    _putBack = false;
}

void ORVATokenizerBase::gotoPosition(const Position& position)
{
    _line = position.line;
    _lineStart = position.lineStart;
    if (_input) {
        _input->seek(position.offset);
    }
}

void ORVATokenizerBase::skipWhiteSpace()
{
    while (!_input->eof()) {
        const char byte = static_cast<char>(_input->peek());
        if (byte != ' ' && byte != '\t' && byte != '\r' && byte != '\n') {
            return;
        }
        _input->next();
        // Counted after the line feed is consumed, as countLine takes the stream's position for
        // the new line's start.
        if (byte == '\n') {
            countLine();
        }
    }
}

void ORVATokenizerBase::countLine()
{
    ++_line;
    _lineStart = _input->tell();
}

void ORVATokenizerBase::beginToken()
{
    _tokenText.clear();
    _tokenStart = _input->tell();
    // Kept apart from the running line, which moves on inside tokens of several lines.
    _tokenLineStart = _lineStart;
    _tokenLine = _line;
}
