#pragma once

#include "ORVATextBlockUserData.h"
#include "ORVATextEditorExport.h"
#include "ORVATextEditorHighlighterPrefs.h"

#include <QSyntaxHighlighter>

#include <string_view>

class ORVAScriptLanguageTokenizer;

/// Base of the highlighters: each line gets the list of its brackets and, as block state, that of the language's
/// tokenizer. A highlighter is a child of its document.
class ORVATEXTEDITOR_EXPORT ORVASyntaxHighlighterBase : public QSyntaxHighlighter
{
    Q_OBJECT
public:
    explicit ORVASyntaxHighlighterBase(QTextDocument* document);

protected:
    void highlightBlock(const QString& text) override;
    /// For lines that are not blank. Sets formats and block state, and fills the empty list of brackets.
    virtual void highlightBlock(const QString& text, ORVATextBlockUserData* data) = 0;

    /// Lines of many thousand characters stay without colours, which would take the layout minutes.
    void colour(int start, int length, ORVATextEditorHighlighterPrefs::ORVATextEditorHighlightType type);
    /// All of that for a script language, whose tokenizer stands at the line's start. The name behind "class" or behind
    /// the function keyword is a declaration.
    void highlightScript(
        ORVAScriptLanguageTokenizer& tokenizer, std::string_view functionKeyword, ORVATextBlockUserData* data);
    /// Does nothing for a character that is no bracket.
    static void addBracket(ORVATextBlockUserData* data, char character, int column);
};
