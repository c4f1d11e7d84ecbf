#pragma once

#include "ORVATextEditorExport.h"

#include <QStringList>
#include <QTextCharFormat>

#include <array>

/// The colour and the weight of each kind of token.
class ORVATEXTEDITOR_EXPORT ORVATextEditorHighlighterPrefs
{
public:
    enum ORVATextEditorHighlightType {
        Call,
        Comment,
        Declaration,
        Identifier,
        Keyword,
        ODLBraces,
        ODLPreprocessor,
        ODLTag,
        ODLValue,
        Number,
        String
    };
    static constexpr int typeCount = String + 1;

    ORVATextEditorHighlighterPrefs();

    const QTextCharFormat& format(int type) const { return _formats[size_t(type)]; }
    QColor color(int type) const { return format(type).foreground().color(); }
    bool isBold(int type) const { return format(type).fontWeight() == QFont::Bold; }
    void setFormat(int type, const QColor& color, bool bold);
    bool operator==(const ORVATextEditorHighlighterPrefs& other) const { return _formats == other._formats; }

    /// In the order of the types.
    static QStringList displayNames();

    QByteArray toBytes() const;
    /// Types that the bytes don't name keep their format. An unknown version is reported and changes nothing.
    void readBytes(const QByteArray& bytes);

private:
    std::array<QTextCharFormat, typeCount> _formats;
};
