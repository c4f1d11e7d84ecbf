#pragma once

#include "ORVAGLSLTokenizer.h"
#include "ORVALineTokenizer.h"
#include "ORVASyntaxHighlighterBase.h"

/// Colours the shading language.
class ORVATEXTEDITOR_EXPORT ORVAGLSLSyntaxHighlighter : public ORVASyntaxHighlighterBase
{
    Q_OBJECT
public:
    explicit ORVAGLSLSyntaxHighlighter(QTextDocument* document) : ORVASyntaxHighlighterBase(document) {}

protected:
    using ORVASyntaxHighlighterBase::highlightBlock;
    void highlightBlock(const QString& text, ORVATextBlockUserData* data) override;

private:
    ORVALineTokenizer<ORVAGLSLTokenizer> _tokenizer;
};
