#pragma once

#include "ORVABaseExport.h"

#include <optional>
#include <QByteArray>
#include <QString>
#include <QVariant>

class QUrl;

/// Gives rich-text views the files they ask for, also those in mounted archives.
class ORVABASE_EXPORT ORVAMimeSourceFactory
{
public:
    struct Source
    {
        QByteArray bytes;
        QString mimeType;
    };

    /// Nothing when the file does not exist.
    static std::optional<Source> data(const QString& fileName);
    /// From the file's extension.
    static QString mimeType(const QString& fileName);

    /// For QTextBrowser::loadResource and QTextDocument::loadResource overrides: text as QString, anything else as
    /// bytes; invalid when the file does not exist.
    static QVariant resource(const QUrl& url);
    /// In the encoding that the page names, else UTF-8 or, where that fails, Latin-1.
    static QString text(const QByteArray& page);
};
