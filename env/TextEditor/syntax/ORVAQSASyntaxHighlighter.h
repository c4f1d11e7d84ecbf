#pragma once

#include "ORVALineTokenizer.h"
#include "ORVAQSATokenizer.h"
#include "ORVASyntaxHighlighterBase.h"

/// Colours JavaScript.
class ORVATEXTEDITOR_EXPORT ORVAQSASyntaxHighlighter : public ORVASyntaxHighlighterBase
{
    Q_OBJECT
public:
    explicit ORVAQSASyntaxHighlighter(QTextDocument* document) : ORVASyntaxHighlighterBase(document) {}

protected:
    using ORVASyntaxHighlighterBase::highlightBlock;
    void highlightBlock(const QString& text, ORVATextBlockUserData* data) override;

private:
    ORVALineTokenizer<ORVAQSATokenizer> _tokenizer;
};
