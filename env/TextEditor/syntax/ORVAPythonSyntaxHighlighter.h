#pragma once

#include "ORVALineTokenizer.h"
#include "ORVAPythonTokenizer.h"
#include "ORVASyntaxHighlighterBase.h"

/// Colours Python.
class ORVATEXTEDITOR_EXPORT ORVAPythonSyntaxHighlighter : public ORVASyntaxHighlighterBase
{
    Q_OBJECT
public:
    explicit ORVAPythonSyntaxHighlighter(QTextDocument* document) : ORVASyntaxHighlighterBase(document) {}

protected:
    using ORVASyntaxHighlighterBase::highlightBlock;
    void highlightBlock(const QString& text, ORVATextBlockUserData* data) override;

private:
    ORVALineTokenizer<ORVAPythonTokenizer> _tokenizer;
};
