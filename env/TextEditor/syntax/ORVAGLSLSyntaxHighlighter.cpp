#include "ORVAGLSLSyntaxHighlighter.h"

void ORVAGLSLSyntaxHighlighter::highlightBlock(const QString& text, ORVATextBlockUserData* data)
{
    _tokenizer.setLine(text, previousBlockState());
    highlightScript(_tokenizer, {}, data);
}

#include "moc_ORVAGLSLSyntaxHighlighter.cpp"
