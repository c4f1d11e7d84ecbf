#include "ORVAQSASyntaxHighlighter.h"

void ORVAQSASyntaxHighlighter::highlightBlock(const QString& text, ORVATextBlockUserData* data)
{
    _tokenizer.setLine(text, previousBlockState());
    highlightScript(_tokenizer, "function", data);
}

#include "moc_ORVAQSASyntaxHighlighter.cpp"
