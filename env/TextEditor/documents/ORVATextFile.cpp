#include "ORVATextFile.h"

#include "ORVAEncodings.h"
#include "ORVAFile.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

const QByteArray byteOrderMark = QByteArrayLiteral("\xEF\xBB\xBF");
const QLatin1String longLineEnd("\r\n");

/// Characters at which a text document begins a new line.
constexpr char16_t otherLineEnds[] = {u'\r', 0x2029, 0xFDD0, 0xFDD1};

} // namespace

std::optional<QString> ORVATextFile::read(const QString& name)
{
    const QFileInfo info(name);
    if (!info.exists()) {
        const QByteArray bytes = ORVAFile::readFileAsBytes(name);
        _error = QObject::tr("The archive can't be read");
        return bytes.size() == ORVAFile::fileSize(name) ? std::optional(decode(bytes)) : std::nullopt;
    }
    if (!info.isFile()) {
        _error = QObject::tr("It is no ordinary file");
        return std::nullopt;
    }
    QFile file(name);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    _error = file.errorString();
    return file.error() == QFile::NoError ? std::optional(decode(bytes)) : std::nullopt;
}

bool ORVATextFile::write(const QString& name, const QString& text)
{
    const QByteArray bytes = encode(text);
    ORVASaveFile file(name);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.commit()) {
        _error = file.errorString();
        return false;
    }
    _hasMixedLineEnds = false;
    return true;
}

QString ORVATextFile::decode(const QByteArray& bytes)
{
    const std::optional<QString> utf8 = orvaDecodeUtf8(bytes.constData(), bytes.size());
    QString text = utf8 ? *utf8 : QString::fromLatin1(bytes.constData(), bytes.size());
    _encoding = !utf8 ? Encoding::Latin1 : text.size() == bytes.size() ? Encoding::Ascii : Encoding::Utf8;
    _hasByteOrderMark = utf8 && bytes.startsWith(byteOrderMark);
    _hasCarriageReturns = 2 * text.count(longLineEnd) > text.count(QLatin1Char('\n'));

    text.replace(longLineEnd, QLatin1String("\n"));
    for (const char16_t lineEnd : otherLineEnds) {
        text.replace(QChar(lineEnd), QLatin1Char('\n'));
    }
    _hasMixedLineEnds = encode(text) != bytes;
    return text;
}

QByteArray ORVATextFile::encode(const QString& text) const
{
    QByteArray bytes = isLatin1(text) ? text.toLatin1() : text.toUtf8();
    if (_hasCarriageReturns) {
        bytes.replace('\n', "\r\n");
    }
    return _hasByteOrderMark ? byteOrderMark + bytes : bytes;
}

bool ORVATextFile::isLatin1(const QString& text) const
{
    return _encoding == Encoding::Latin1 || (_encoding == Encoding::Ascii && findLatin1Header(text) >= 0);
}

bool ORVATextFile::losesCharacters(const QString& text) const
{
    return isLatin1(text) && !orvaFitsLatin1(text);
}

int ORVATextFile::findLatin1Header(const QString& text)
{
    static const QRegularExpression header(
        QStringLiteral("^// *odl +\\S+ +(latin1)\\b"), QRegularExpression::CaseInsensitiveOption);
    return header.match(text.left(text.indexOf(QLatin1Char('\n')))).capturedStart(1);
}
