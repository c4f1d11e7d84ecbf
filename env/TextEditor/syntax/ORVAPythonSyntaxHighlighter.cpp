#include "ORVAPythonSyntaxHighlighter.h"

void ORVAPythonSyntaxHighlighter::highlightBlock(const QString& text, ORVATextBlockUserData* data)
{
    _tokenizer.setLine(text, previousBlockState());
    highlightScript(_tokenizer, "def", data);
}

#include "moc_ORVAPythonSyntaxHighlighter.cpp"
