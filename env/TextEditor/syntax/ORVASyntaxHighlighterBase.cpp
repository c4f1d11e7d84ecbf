#include "ORVASyntaxHighlighterBase.h"

#include "ORVADarkColors.h"
#include "ORVAScriptLanguageTokenizer.h"
#include "ORVATextEditorPreferences.h"

#include <QTextLayout>

ORVASyntaxHighlighterBase::ORVASyntaxHighlighterBase(QTextDocument* document) : QSyntaxHighlighter(document) {}

void ORVASyntaxHighlighterBase::highlightBlock(const QString& text)
{
    auto* data = static_cast<ORVATextBlockUserData*>(currentBlockUserData());
    if (data) {
        data->parentheses.clear();
        data->names.clear();
    } else {
        setCurrentBlockUserData(data = new ORVATextBlockUserData);
    }
    if (QStringView(text).trimmed().isEmpty()) {
        setCurrentBlockState(previousBlockState());
    } else {
        // Else each blink of the cursor would measure all letters of the line anew.
        currentBlock().layout()->setCacheEnabled(text.size() > longestColouredLine);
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

void ORVASyntaxHighlighterBase::colour(
    int start, int length, ORVATextEditorHighlighterPrefs::ORVATextEditorHighlightType type)
{
    if (currentBlock().length() <= longestColouredLine) {
        QTextCharFormat format = ORVATextEditorPreferences::current().highlightFormat(type);
        format.setForeground(orvaTextColor(format.foreground().color()));
        setFormat(start, length, format);
    }
}

void ORVASyntaxHighlighterBase::highlightScript(
    ORVAScriptLanguageTokenizer& tokenizer, std::string_view functionKeyword, ORVATextBlockUserData* data)
{
    using Tokenizer = ORVAScriptLanguageTokenizer;
    using Types = ORVATextEditorHighlighterPrefs;

    bool declarationPending = false;
    for (int token = tokenizer.nextToken(); token != Tokenizer::EndOfInput; token = tokenizer.nextToken()) {
        const int start = tokenizer.getTokenStartPos();
        const int length = tokenizer.getTokenLength();
        const auto colourToken = [&](Types::ORVATextEditorHighlightType type) { colour(start, length, type); };
        switch (token) {
        case Tokenizer::Identifier:
            data->names.append({start, length});
            if (std::exchange(declarationPending, false)) {
                colourToken(Types::Declaration);
            } else {
                const bool isCall = tokenizer.nextToken() == Tokenizer::Delimiter && tokenizer.firstCharacter() == '(';
                tokenizer.putBack();
                colourToken(isCall ? Types::Call : Types::Identifier);
            }
            break;
        case Tokenizer::Keyword:
            colourToken(Types::Keyword);
            declarationPending = tokenizer.tokenText() == functionKeyword || tokenizer.tokenText() == "class";
            break;
        case Tokenizer::Delimiter:
            declarationPending = false;
            addBracket(data, tokenizer.firstCharacter(), start);
            break;
        case Tokenizer::String:
            colourToken(Types::String);
            break;
        case Tokenizer::Number:
            colourToken(Types::Number);
            break;
        case Tokenizer::Comment:
            colourToken(Types::Comment);
            break;
        default:
            break;
        }
    }
    setCurrentBlockState(tokenizer.getStateAsInt());
}

#include "moc_ORVASyntaxHighlighterBase.cpp"
