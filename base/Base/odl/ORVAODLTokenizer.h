#pragma once

#include "ORVATokenizerBase.h"

/// Tokens of the definition language with their exact positions, for highlighting, folding and completion.
///
/// Strings and comments may stay open at the end of the input; the state carries them into the next block.
class ORVABASE_EXPORT ORVAODLTokenizer : public ORVATokenizerBase
{
public:
    enum Token { OpenBrace, CloseBrace, Equal, String, LineComment, MultiLineComment, EndOfInput };
    enum State { Normal, InWord, InQuotedString, InAtString, InStarString, InComment };
    enum StringType { Word, Quoted, StarQuoted, AtQuoted };

    explicit ORVAODLTokenizer(ORVAODLInputStream* input);
    ~ORVAODLTokenizer() override;

    void setStateFromInt(int state) override;
    int getStateAsInt() const override;
    void reset() override;
    int nextToken() override;

    Token token() const { return _token; }
    StringType tokenStringType() const { return _stringType; }
    State state() const { return _state; }
    void setState(State state) { _state = state; }

private:
    Token readToken();
    Token readString();
    void readUpTo(const char* closingMark);
    Token readComment();
    Token readLineComment();
    bool isAt(const char* mark) const;

    Token _token = EndOfInput;
    StringType _stringType = Word;
    State _state = Normal;
};
