#include "ORVATextEditorHighlighterPrefs.h"

#include "ORVAMessage.h"

#include <QDataStream>

namespace {

struct HighlightType
{
    const char* storageKey;
    const char* displayName;
    Qt::GlobalColor color;
    bool bold;
};

const HighlightType highlightTypes[ORVATextEditorHighlighterPrefs::typeCount] = {
    {"Call", "Call", Qt::darkRed, false},
    {"Comment", "Comment", Qt::darkGreen, false},
    {"Declaration", "Declaration", Qt::black, true},
    {"Identifier", "Identifier", Qt::black, false},
    {"Keyword", "Keyword", Qt::darkYellow, false},
    {"ODLBraces", "ODL Braces", Qt::black, false},
    {"ODLPreprocessor", "ODL Preprocessor", Qt::darkGreen, false},
    {"ODLTag", "ODL Tag", Qt::darkYellow, false},
    {"ODLValue", "ODL Value", Qt::darkBlue, false},
    {"Number", "Number", Qt::blue, false},
    {"String", "String", Qt::blue, false},
};

constexpr qint32 highlighterVersion = 1;

} // namespace

ORVATextEditorHighlighterPrefs::ORVATextEditorHighlighterPrefs()
{
    for (int type = 0; type < typeCount; ++type) {
        setFormat(type, highlightTypes[type].color, highlightTypes[type].bold);
    }
}

void ORVATextEditorHighlighterPrefs::setFormat(int type, const QColor& color, bool bold)
{
    QTextCharFormat format;
    format.setForeground(color);
    if (bold) {
        format.setFontWeight(QFont::Bold);
    }
    _formats[size_t(type)] = format;
}

QStringList ORVATextEditorHighlighterPrefs::displayNames()
{
    QStringList names;
    for (const HighlightType& type : highlightTypes) {
        names += QLatin1String(type.displayName);
    }
    return names;
}

QByteArray ORVATextEditorHighlighterPrefs::toBytes() const
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << highlighterVersion << qint32(typeCount);
    for (int type = 0; type < typeCount; ++type) {
        stream << QString::fromLatin1(highlightTypes[type].storageKey) << color(type) << isBold(type);
    }
    return bytes;
}

void ORVATextEditorHighlighterPrefs::readBytes(const QByteArray& bytes)
{
    QDataStream stream(bytes);
    qint32 version = 0;
    qint32 count = 0;
    stream >> version >> count;
    if (version != highlighterVersion) {
        orvaError("ORVATextEditorPreferences") << "unknown highlighter version " << version;
        return;
    }
    for (int entry = 0; entry < std::min(count, typeCount); ++entry) {
        QString key;
        QColor storedColor;
        bool bold = false;
        stream >> key >> storedColor >> bold;
        for (int type = 0; type < typeCount && stream.status() == QDataStream::Ok; ++type) {
            if (key == QLatin1String(highlightTypes[type].storageKey)) {
                setFormat(type, storedColor, bold);
            }
        }
    }
}
