#pragma once

#include "ORVAScriptLanguageTokenizer.h"

#include <algorithm>

/// A tokenizer with its own input: one line of a text, begun in the state that the line before has left.
template <class Tokenizer> class ORVALineTokenizer : public Tokenizer
{
public:
    ORVALineTokenizer() : Tokenizer(nullptr) {}
    ORVALineTokenizer(const QString& line, int state) : Tokenizer(nullptr) { setLine(line, state); }
    ORVALineTokenizer(const ORVALineTokenizer&) = delete;
    ORVALineTokenizer& operator=(const ORVALineTokenizer&) = delete;

    /// Comments are tokens. The state may be the -1 of a block that has none.
    void setLine(const QString& line, int state)
    {
        _text = line;
        ORVAScriptLanguageTokenizer::fill(_stream, line);
        this->setInput(&_stream);
        this->setStateFromInt(std::max(state, 0));
        this->setSkipComments(false);
    }

    /// False at the line's end.
    bool next() { return this->nextToken() != Tokenizer::EndOfInput; }
    /// The token as the line has it, with quotes and all its letters.
    QString source() const { return _text.mid(this->getTokenStartPos(), this->getTokenLength()); }

    /// The state in which the line ends.
    int finish()
    {
        while (next()) {
        }
        return this->getStateAsInt();
    }

private:
    QString _text;
    ORVAODLInputStream _stream;
};
