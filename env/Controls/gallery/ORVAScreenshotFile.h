#pragma once

#include "ORVAControlsExport.h"

#include <QString>

/// A picture, a movie or a folder of recorded frames on disk, with its thumbnail beside it.
///
/// Its name has the form WORD_APPLICATION_NUMBER.EXTENSION.
class ORVACONTROLS_EXPORT ORVAScreenshotFile
{
public:
    static constexpr QLatin1String thumbnailSuffix{".thumb.png", 10};

    explicit ORVAScreenshotFile(const QString& path) : _path(path) {}

    QString fileName() const { return _path; }
    QString thumbnailName() const { return _path + thumbnailSuffix; }
    bool isImage() const;
    bool isMovie() const;
    bool isImageSeries() const;

    /// Both are empty for a name of another form.
    QString application() const;
    QString number() const;
    bool belongsTo(const QString& application) const;

    /// With its thumbnail. Nothing happens when the directory has it already; when another one has its name there, the
    /// copy gets a free number. False after a message.
    bool copyInto(const QString& directory) const;
    /// With its thumbnail. False, after a message, when it is still there.
    bool remove() const;

private:
    QString _path;
};
