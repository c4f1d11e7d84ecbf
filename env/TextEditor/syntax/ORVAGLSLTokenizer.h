#pragma once

#include "ORVAQSATokenizer.h"

/// Tokens of the shading language: those of JavaScript with other keywords.
class ORVATEXTEDITOR_EXPORT ORVAGLSLTokenizer : public ORVAQSATokenizer
{
public:
    explicit ORVAGLSLTokenizer(ORVAODLInputStream* stream);

    const char* findKeywordVirtual(const QByteArray& word) const override { return keywords().find(word); }
    static const QStringList& keywordList() { return keywords().list(); }

private:
    static const Words& keywords();
};
