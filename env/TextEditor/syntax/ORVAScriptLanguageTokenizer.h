#pragma once

#include "ORVATextEditorExport.h"
#include "ORVATokenizerBase.h"

#include <QStringList>

#include <string_view>
#include <unordered_set>

/// What the tokenizers of the script languages share: their kinds of token, names, numbers, quotes and line comments.
class ORVATEXTEDITOR_EXPORT ORVAScriptLanguageTokenizer : public ORVATokenizerBase
{
public:
    /// The text of a String is its content, without the quotes.
    enum Token { Identifier, Keyword, Operator, Delimiter, String, Number, Comment, Unknown, EndOfInput };

    explicit ORVAScriptLanguageTokenizer(ORVAODLInputStream* stream);

    void reset() override;
    int nextToken() override;
    Token token() const { return _token; }
    /// The first character of the token as it stands in the input.
    char firstCharacter() const { return at(_tokenStart); }
    /// Valid until the next token is read.
    std::string_view tokenText() const { return {_tokenText.constData(), size_t(_tokenText.size())}; }

    /// Fills the stream with one byte for each character, so that offsets stay right. Letters beyond Latin-1 go in as
    /// some letter: names to be shown come from the text, not from tokens.
    static void fill(ORVAODLInputStream& stream, const QString& text);

protected:
    /// The words of a language, from a text that lists them with blanks between.
    class Words
    {
    public:
        explicit Words(const char* words);
        /// The entry with its closing zero, or null.
        const char* find(const QByteArray& word) const;
        const QStringList& list() const { return _list; }

    private:
        QList<QByteArray> _words;
        std::unordered_set<std::string_view> _index;
        QStringList _list;
    };

    /// Reads the token at _position, which is no white space, and moves _position behind it.
    virtual Token readToken() = 0;
    /// True while a string or comment of an earlier line goes on.
    virtual bool isContinuing() const = 0;

    /// 0 beyond the ends of the input.
    char at(int position) const { return position >= 0 && position < _size ? _bytes[position] : '\0'; }
    static bool isDigit(char character) { return character >= '0' && character <= '9'; }
    static bool isNameCharacter(char character);
    bool isAtNumber() const { return isDigit(at(_position)) || (at(_position) == '.' && isDigit(at(_position + 1))); }

    /// Takes what lies between the token's start and there as its text.
    void takeUpTo(int end);
    /// Moves one character on and adds it to the token's text.
    void takeCharacter();
    void readName(bool isDollarALetter);
    Token readNumber(const char* suffixes);
    Token readLineComment();
    /// An operator, a delimiter or an unknown character.
    Token readCharacter();
    /// Reads a string's content and its closing quotes; false when the input ends before them.
    bool readQuoted(char quote, int quoteCount);

    int _position = 0;
    int _size = 0;
    Token _token = EndOfInput;

private:
    void skipSpace(bool skipsContinuations);

    const char* _bytes = nullptr;
};
