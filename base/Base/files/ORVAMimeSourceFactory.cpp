#include "ORVAMimeSourceFactory.h"

#include "ORVABasics.h"
#include "ORVAEncodings.h"
#include "ORVAFile.h"

#include <QImageReader>
#include <QTextCodec>
#include <QUrl>

std::optional<ORVAMimeSourceFactory::Source> ORVAMimeSourceFactory::data(const QString& fileName)
{
    if (!ORVAFile::exists(fileName)) {
        return std::nullopt;
    }
    return Source{ORVAFile::readFileAsBytes(fileName), mimeType(fileName)};
}

QString ORVAMimeSourceFactory::mimeType(const QString& fileName)
{
    static const QHash<QString, QString> textTypes = {
        {QStringLiteral("html"), QStringLiteral("text/html;charset=iso8859-1")},
        {QStringLiteral("htm"), QStringLiteral("text/html;charset=iso8859-1")},
        {QStringLiteral("txt"), QStringLiteral("text/plain")},
        {QStringLiteral("xml"), QStringLiteral("text/xml;charset=UTF-8")},
    };
    static const QList<QByteArray> imageFormats = QImageReader::supportedImageFormats();

    const QString extension = orvaStringGetFileExtension(fileName).toLower();
    const QString textType = textTypes.value(extension);
    if (!textType.isEmpty()) {
        return textType;
    }
    const QString format = extension == QLatin1String("jpg") ? QStringLiteral("jpeg") : extension;
    return imageFormats.contains(format.toLatin1()) ? QLatin1String("image/") + format
                                                    : QStringLiteral("application/octet-stream");
}

QVariant ORVAMimeSourceFactory::resource(const QUrl& url)
{
    const std::optional<Source> source = data(url.isLocalFile() ? url.toLocalFile() : url.path());
    if (!source) {
        return QVariant();
    }
    const bool isText = source->mimeType.startsWith(QLatin1String("text/"));
    return isText ? QVariant(text(source->bytes)) : source->bytes;
}

QString ORVAMimeSourceFactory::text(const QByteArray& page)
{
    if (const QTextCodec* named = QTextCodec::codecForHtml(page, nullptr)) {
        return named->toUnicode(page);
    }
    return orvaDecodeUtf8(page.constData(), page.size()).value_or(QString::fromLatin1(page));
}
