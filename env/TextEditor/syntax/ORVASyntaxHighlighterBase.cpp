#include "ORVASyntaxHighlighterBase.h"

#include "ORVAScriptLanguageTokenizer.h"
#include "ORVATextEditorPreferences.h"

ORVASyntaxHighlighterBase::ORVASyntaxHighlighterBase(QTextDocument* document) : QSyntaxHighlighter(document) {}

void ORVASyntaxHighlighterBase::highlightBlock(const QString& text)
{
    auto* data = static_cast<ORVATextBlockUserData*>(currentBlockUserData());
    if (data) {
        data->parentheses.clear();
    } else {
        setCurrentBlockUserData(data = new ORVATextBlockUserData);
    }
    if (QStringView(text).trimmed().isEmpty()) {
        setCurrentBlockState(previousBlockState());
    } else {
        highlightBlock(text, data);
    }
}

void ORVASyntaxHighlighterBase::addBracket(ORVATextBlockUserData* data, char character, int column)
{
    if (character == '(' || character == '[' || character == '{') {
        data->parentheses.append({ORVAParenthesisInfo::Opening, QLatin1Char(character), column});
    } else if (character == ')' || character == ']' || character == '}') {
        data->parentheses.append({ORVAParenthesisInfo::Closing, QLatin1Char(character), column});
    }
}

void ORVASyntaxHighlighterBase::highlightScript(
    ORVAScriptLanguageTokenizer& tokenizer, std::string_view functionKeyword, ORVATextBlockUserData* data)
{
    using Tokenizer = ORVAScriptLanguageTokenizer;
    using Types = ORVATextEditorHighlighterPrefs;
    const ORVATextEditorPreferences& preferences = ORVATextEditorPreferences::current();

    bool declarationPending = false;
    for (int token = tokenizer.nextToken(); token != Tokenizer::EndOfInput; token = tokenizer.nextToken()) {
        const int start = tokenizer.getTokenStartPos();
        const int length = tokenizer.getTokenLength();
        const auto colour = [&](Types::ORVATextEditorHighlightType type) {
            setFormat(start, length, preferences.highlightFormat(type));
        };
        switch (token) {
        case Tokenizer::Identifier:
            if (std::exchange(declarationPending, false)) {
                colour(Types::Declaration);
            } else {
                const bool isCall = tokenizer.nextToken() == Tokenizer::Delimiter && tokenizer.firstCharacter() == '(';
                tokenizer.putBack();
                colour(isCall ? Types::Call : Types::Identifier);
            }
            break;
        case Tokenizer::Keyword:
            colour(Types::Keyword);
            declarationPending = tokenizer.tokenText() == functionKeyword || tokenizer.tokenText() == "class";
            break;
        case Tokenizer::Delimiter:
            declarationPending = false;
            addBracket(data, tokenizer.firstCharacter(), start);
            break;
        case Tokenizer::String:
            colour(Types::String);
            break;
        case Tokenizer::Number:
            colour(Types::Number);
            break;
        case Tokenizer::Comment:
            colour(Types::Comment);
            break;
        default:
            break;
        }
    }
    setCurrentBlockState(tokenizer.getStateAsInt());
}

#include "moc_ORVASyntaxHighlighterBase.cpp"
