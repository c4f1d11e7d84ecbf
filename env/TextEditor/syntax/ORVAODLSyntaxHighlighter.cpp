#include "ORVAODLSyntaxHighlighter.h"

#include "ORVALineTokenizer.h"
#include "ORVAODLTokenizer.h"

ORVAODLSyntaxHighlighter::ORVAODLSyntaxHighlighter(QTextDocument* document) : ORVASyntaxHighlighterBase(document) {}

bool ORVAODLSyntaxHighlighter::isInString(int state)
{
    return state >= ORVAODLTokenizer::InQuotedString && state <= ORVAODLTokenizer::InStarString;
}

void ORVAODLSyntaxHighlighter::highlightBlock(const QString& text, ORVATextBlockUserData* data)
{
    using Types = ORVATextEditorHighlighterPrefs;
    ORVALineTokenizer<ORVAODLTokenizer> tokenizer(text, previousBlockState());
    const auto isBraceNext = [&tokenizer] {
        const bool isBrace = tokenizer.nextToken() == ORVAODLTokenizer::OpenBrace;
        tokenizer.putBack();
        return isBrace;
    };

    bool valueNext = false;
    bool tagSeen = false;
    while (tokenizer.next()) {
        const int start = tokenizer.getTokenStartPos();
        const int length = tokenizer.getTokenLength();
        Types::ORVATextEditorHighlightType type = Types::Comment;
        switch (tokenizer.token()) {
        case ORVAODLTokenizer::OpenBrace:
        case ORVAODLTokenizer::CloseBrace:
            type = Types::ODLBraces;
            valueNext = tagSeen = false;
            addBracket(data, text[start].toLatin1(), start);
            break;
        case ORVAODLTokenizer::Equal:
            valueNext = true;
            tagSeen = false;
            continue;
        case ORVAODLTokenizer::String:
            if (std::exchange(valueNext, false) || tokenizer.tokenStringType() != ORVAODLTokenizer::Word) {
                type = Types::String;
            } else if (tagSeen && isBraceNext()) {
                type = Types::ODLValue;
            } else {
                type = text[start] == QLatin1Char('#') ? Types::ODLPreprocessor : Types::ODLTag;
                tagSeen = true;
            }
            break;
        default:
            break;
        }
        colour(start, length, type);
    }
    setCurrentBlockState(tokenizer.getStateAsInt());
}

#include "moc_ORVAODLSyntaxHighlighter.cpp"
