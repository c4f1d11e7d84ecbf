#pragma once

#include "ORVAODLInputStream.h"

/// Base of the text editor's tokenizers: keeps the positions of the current token.
///
/// The editor reads one text block at a time: it restores the state saved with the previous block, asks for tokens
/// up to the end of input and saves the state with this block. Lines are counted from 0.
class ORVABASE_EXPORT ORVATokenizerBase
{
public:
    struct Position
    {
        int offset = 0;
        int line = 0;
        int lineStart = 0;
    };

    /// The stream is not owned and may be null until setInput.
    explicit ORVATokenizerBase(ORVAODLInputStream* input);
    ORVATokenizerBase(const ORVATokenizerBase&) = default;
    ORVATokenizerBase& operator=(const ORVATokenizerBase&) = default;
    virtual ~ORVATokenizerBase();

    virtual void setStateFromInt(int state) = 0;
    virtual int getStateAsInt() const = 0;
    /// Resets, so options are set after it.
    virtual void setInput(ORVAODLInputStream* input);
    virtual void reset();
    /// The kind of the next token, a value of the derived class's Token.
    virtual int nextToken() = 0;

    /// On after each reset: comments are no tokens.
    void setSkipComments(bool on) { _skipComments = on; }
    /// The next nextToken returns the current token again.
    void putBack() { _putBack = true; }

    QByteArray tokenString() const { return _tokenText; }
    int getTokenStartPos() const { return _tokenStart; }
    int getTokenEndPos() const { return _tokenEnd; }
    int getTokenLength() const { return _tokenEnd - _tokenStart; }
    /// The offset at which the token's line starts.
    int getTokenLinePos() const { return _tokenLineStart; }
    int getTokenLine() const { return _tokenLine; }
    void gotoPosition(const Position& position);

protected:
    void resetInternal();
    void skipWhiteSpace();
    /// The line feed before the stream's position has been consumed.
    void countLine();
    /// The token starts at the stream's position.
    void beginToken();

    QByteArray _tokenText;
    int _line = 0;
    int _lineStart = 0;
    int _tokenStart = 0;
    int _tokenEnd = 0;
    int _tokenLineStart = 0;
    int _tokenLine = 0;
    bool _skipComments = true;
    bool _putBack = false;
    ORVAODLInputStream* _input;
};
