#pragma once

#include <QByteArray>

#include <array>

struct ORVAODLToken
{
    enum Kind { OpenBrace, CloseBrace, Equal, String, End };

    Kind kind = End;
    /// The bytes of a string without its marks. They lie in the text itself or, once backslashes were taken out, in
    /// the scanner until it has read two more strings.
    const char* text = "";
    int size = 0;
    /// The line on which the token starts.
    int line = 1;
};

/// Cuts ODL text into tokens, for the parser. The text must outlive the scanner.
class ORVAODLScanner
{
public:
    /// A place to go back to.
    struct Mark
    {
        const char* at;
        int line;
    };

    ORVAODLScanner(const char* begin, const char* end) : _at(begin), _end(end) {}

    ORVAODLToken next();
    Mark mark() const { return {_at, _line}; }
    void goBack(const Mark& mark)
    {
        _at = mark.at;
        _line = mark.line;
    }
    int line() const { return _line; }

private:
    void skipWhiteSpace();
    bool skipComment();
    void readWord(ORVAODLToken& token);
    void readDelimited(ORVAODLToken& token, const char* closingMark);
    void readEscaped(ORVAODLToken& token, const char* closingMark);
    bool isAt(const char* mark) const;

    const char* _at;
    const char* _end;
    int _line = 1;
    std::array<QByteArray, 3> _unescaped;
    size_t _lastUnescaped = 0;
};
