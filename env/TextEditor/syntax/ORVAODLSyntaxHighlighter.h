#pragma once

#include "ORVASyntaxHighlighterBase.h"

/// Colours the definition language: tags, directives, names of groups, values, braces and comments.
class ORVATEXTEDITOR_EXPORT ORVAODLSyntaxHighlighter : public ORVASyntaxHighlighterBase
{
    Q_OBJECT
public:
    explicit ORVAODLSyntaxHighlighter(QTextDocument* document = nullptr);

    /// Of a block state.
    static bool isInString(int state);

protected:
    using ORVASyntaxHighlighterBase::highlightBlock;
    void highlightBlock(const QString& text, ORVATextBlockUserData* data) override;
};
