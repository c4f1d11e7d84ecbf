#pragma once

#include "ORVATextEditorExport.h"

#include <QByteArray>
#include <QString>

#include <optional>

/// How a text lies in its file: encoding, byte-order mark and line ends. What was read is written back the same way.
///
/// Valid UTF-8 is UTF-8, anything else Latin-1. Texts have "\n" at the ends of lines.
class ORVATEXTEDITOR_EXPORT ORVATextFile
{
public:
    /// Also from a mounted archive. Nothing after a failure, of which error() tells.
    std::optional<QString> read(const QString& name);
    /// The file is replaced as a whole or not at all; its mode stays, and so does a link that leads to it.
    bool write(const QString& name, const QString& text);
    QString error() const { return _error; }

    /// The file that was read has line ends of several kinds, which a text can't tell apart.
    bool hasMixedLineEnds() const { return _hasMixedLineEnds; }
    /// Whether the text is written as Latin-1, which lacks some of its characters.
    bool losesCharacters(const QString& text) const;
    /// From now on. A header of the definition language that names Latin-1 must be changed too.
    void useUtf8() { _encoding = Encoding::Utf8; }
    /// The position of the word "latin1" in such a header; -1 without one.
    static int findLatin1Header(const QString& text);

private:
    enum class Encoding { Ascii, Utf8, Latin1 };

    QString decode(const QByteArray& bytes);
    QByteArray encode(const QString& text) const;
    bool isLatin1(const QString& text) const;

    Encoding _encoding = Encoding::Ascii;
    bool _hasByteOrderMark = false;
    bool _hasCarriageReturns = false;
    bool _hasMixedLineEnds = false;
    QString _error;
};
