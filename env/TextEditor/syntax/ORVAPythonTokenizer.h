#pragma once

#include "ORVAScriptLanguageTokenizer.h"

/// Tokens of Python. A prefix like "rb" belongs to its string; a string that is not closed runs on.
class ORVATEXTEDITOR_EXPORT ORVAPythonTokenizer : public ORVAScriptLanguageTokenizer
{
public:
    enum State {
        Normal,
        InIdentifier,
        InDoubleQuotedString,
        InSingleQuotedString,
        InTripleDoubleQuotedString,
        InTripleSingleQuotedString
    };

    explicit ORVAPythonTokenizer(ORVAODLInputStream* stream);

    void setStateFromInt(int state) override { _state = State(state); }
    int getStateAsInt() const override { return _state; }
    void reset() override;
    State state() const { return _state; }
    void setState(State state) { _state = state; }
    static bool isInString(int state) { return state >= InDoubleQuotedString; }

    /// Null for a word that is no keyword.
    static const char* findKeyword(const QByteArray& word) { return keywords().find(word); }
    static const QStringList& keywordList() { return keywords().list(); }
    static const QStringList& builtinList();

private:
    static const Words& keywords();
    Token readToken() override;
    bool isContinuing() const override { return _state != Normal; }
    Token openString();
    Token readString();

    State _state = Normal;
};
