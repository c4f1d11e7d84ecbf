#pragma once

#include "ORVAScriptLanguageTokenizer.h"

/// Tokens of JavaScript. Templates and regular expressions are strings; the braces of "${...}" are delimiters.
///
/// As a number the state has a State in its lowest three bits. Above them lies one bit for each brace that is open
/// inside a template, the innermost lowest: set for "${", clear for an ordinary one.
class ORVATEXTEDITOR_EXPORT ORVAQSATokenizer : public ORVAScriptLanguageTokenizer
{
public:
    enum State { Normal, InIdentifier, InDoubleQuotedString, InSingleQuotedString, InBlockComment, InTemplate };

    explicit ORVAQSATokenizer(ORVAODLInputStream* stream);

    void setStateFromInt(int state) override;
    int getStateAsInt() const override;
    void reset() override;
    State state() const { return _state; }
    void setState(State state) { _state = state; }
    static bool isInString(int state);
    static bool isInComment(int state);

    /// Null for a word that is no keyword.
    static const char* findKeyword(const QByteArray& word) { return keywords().find(word); }
    virtual const char* findKeywordVirtual(const QByteArray& word) const { return findKeyword(word); }
    static const QStringList& keywordList() { return keywords().list(); }
    static const QStringList& builtinList();

protected:
    /// Languages that only look like it have no templates, no regular expressions and no "$" in names.
    bool _isJavaScript = true;

private:
    /// Decides what a "/" means, and whether a word can be a keyword.
    enum class Previous { Nothing, Value, Dot, Other };

    static const Words& keywords();
    Token readToken() override;
    bool isContinuing() const override { return _state != Normal; }
    Token readCode();
    Token readContinued();
    Token readBlockComment();
    Token readTemplate();
    Token readBrace();
    /// False, having read nothing, when the "/" divides.
    bool readRegularExpression();
    Previous classify(Token token) const;

    State _state = Normal;
    uint _openBraces = 0;
    bool _isAtSubstitution = false;
    Previous _previous = Previous::Nothing;
};
