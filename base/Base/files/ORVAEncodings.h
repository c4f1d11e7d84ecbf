#pragma once

#include <algorithm>
#include <optional>
#include <QByteArray>
#include <QString>
#include <QTextCodec>

inline bool orvaFitsLatin1(const QString& text)
{
    return std::all_of(text.begin(), text.end(), [](QChar character) { return character.unicode() <= 0xFF; });
}

/// Nothing when the bytes are no valid UTF-8, which next to no Latin-1 text with letters beyond ASCII is.
inline std::optional<QString> orvaDecodeUtf8(const char* bytes, int size)
{
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes, size, &state);
    return state.invalidChars == 0 && state.remainingChars == 0 ? std::optional(text) : std::nullopt;
}
