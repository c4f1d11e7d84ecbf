#include "ORVAPythonTokenizer.h"

ORVAPythonTokenizer::ORVAPythonTokenizer(ORVAODLInputStream* stream) : ORVAScriptLanguageTokenizer(stream) {}

void ORVAPythonTokenizer::reset()
{
    ORVAScriptLanguageTokenizer::reset();
    _state = Normal;
}

const ORVAScriptLanguageTokenizer::Words& ORVAPythonTokenizer::keywords()
{
    static const Words words(
        "False None True and as assert async await break class continue def del elif else except finally for from "
        "global if import in is lambda nonlocal not or pass raise return try while with yield");
    return words;
}

const QStringList& ORVAPythonTokenizer::builtinList()
{
    static const Words words(
        "ArithmeticError AssertionError AttributeError BaseException BaseExceptionGroup BlockingIOError "
        "BrokenPipeError BufferError BytesWarning ChildProcessError ConnectionAbortedError ConnectionError "
        "ConnectionRefusedError ConnectionResetError DeprecationWarning EOFError Ellipsis EncodingWarning "
        "EnvironmentError Exception ExceptionGroup False FileExistsError FileNotFoundError FloatingPointError "
        "FutureWarning GeneratorExit IOError ImportError ImportWarning IndentationError IndexError InterruptedError "
        "IsADirectoryError KeyError KeyboardInterrupt LookupError MemoryError ModuleNotFoundError NameError None "
        "NotADirectoryError NotImplemented NotImplementedError OSError OverflowError PendingDeprecationWarning "
        "PermissionError ProcessLookupError RecursionError ReferenceError ResourceWarning RuntimeError RuntimeWarning "
        "StopAsyncIteration StopIteration SyntaxError SyntaxWarning SystemError SystemExit TabError TimeoutError True "
        "TypeError UnboundLocalError UnicodeDecodeError UnicodeEncodeError UnicodeError UnicodeTranslateError "
        "UnicodeWarning UserWarning ValueError Warning ZeroDivisionError abs aiter all anext any ascii bin bool "
        "breakpoint bytearray bytes callable chr classmethod compile complex copyright credits delattr dict dir divmod "
        "enumerate eval exec exit filter float format frozenset getattr globals hasattr hash help hex id input int "
        "isinstance issubclass iter len license list locals map max memoryview min next object oct open ord pow print "
        "property quit range repr reversed round set setattr slice sorted staticmethod str sum super tuple type vars "
        "zip");
    return words.list();
}

ORVAScriptLanguageTokenizer::Token ORVAPythonTokenizer::readToken()
{
    static const Words prefixes("r u b f t br rb fr rf tr rt");
    const auto isAtQuote = [this] { return at(_position) == '"' || at(_position) == '\''; };

    if (_state != Normal) {
        return readString();
    }
    if (at(_position) == '#') {
        return readLineComment();
    }
    if (isAtQuote()) {
        return openString();
    }
    if (isAtNumber()) {
        return readNumber("jJ");
    }
    if (!isNameCharacter(at(_position))) {
        return readCharacter();
    }
    readName(false);
    if (isAtQuote() && prefixes.find(_tokenText.toLower())) {
        _tokenText.resize(0);
        return openString();
    }
    return findKeyword(_tokenText) ? Keyword : Identifier;
}

ORVAScriptLanguageTokenizer::Token ORVAPythonTokenizer::openString()
{
    const char quote = at(_position);
    if (at(_position + 1) == quote && at(_position + 2) == quote) {
        _state = quote == '"' ? InTripleDoubleQuotedString : InTripleSingleQuotedString;
        _position += 3;
    } else {
        _state = quote == '"' ? InDoubleQuotedString : InSingleQuotedString;
        ++_position;
    }
    return readString();
}

ORVAScriptLanguageTokenizer::Token ORVAPythonTokenizer::readString()
{
    const bool isDouble = _state == InDoubleQuotedString || _state == InTripleDoubleQuotedString;
    if (readQuoted(isDouble ? '"' : '\'', _state >= InTripleDoubleQuotedString ? 3 : 1)) {
        _state = Normal;
    }
    return String;
}
