/*
 * Tells from a path what kind of shot it names, reads the application and number out of the file
 * name, and copies or deletes a shot together with its thumbnail. The extension alone decides the
 * kind, while comparing and copying ask the disk whether the path is a folder of frames. Copying
 * and deleting both leave the thumbnail until last, because the gallery finds shots by their
 * thumbnails.
 */
#include "ORVAScreenshotFile.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAUtils.h"

#include <QDir>
#include <QRegularExpression>

namespace {

QRegularExpressionMatch partsOfShotName(const QString& path)
{
    // The middle part may itself hold underscores: "Shot_My_App_0012.png" gives "My_App" and
    // "0012". A name that does not fit gives no match, so both captures are empty.
    static const QRegularExpression form(QStringLiteral(R"(^[^_]*_(.*?)_(\d*)\.)"));
    return form.match(QFileInfo(path).fileName());
}

QStringList framesOfSeries(const QString& series)
{
    return QDir(series).entryList(QDir::Files | QDir::Hidden, QDir::Name);
}

bool areSameShot(const QString& one, const QString& other)
{
    if (!QFileInfo(one).isDir()) {
        return ORVAFile::haveSameContent(one, other);
    }
    const QStringList frames = framesOfSeries(one);
    // Both lists are sorted by name, so one missing or renamed frame already makes them differ
    // before any content is read.
    return frames == framesOfSeries(other) && std::all_of(frames.begin(), frames.end(), [&](const QString& frame) {
               return ORVAFile::haveSameContent(QDir(one).filePath(frame), QDir(other).filePath(frame));
           });
}

bool copyShot(const QString& source, const QString& target)
{
    if (!QFileInfo(source).isDir()) {
        return ORVAFile::copyFile(source, target);
    }
    const QStringList frames = framesOfSeries(source);
    // QDir::mkdir() fails for a folder that exists, so frames are never mixed into another series.
    return QDir().mkdir(target) && std::all_of(frames.begin(), frames.end(), [&](const QString& frame) {
               return ORVAFile::copyFile(QDir(source).filePath(frame), QDir(target).filePath(frame));
           });
}

} // namespace

bool ORVAScreenshotFile::isImage() const
{
    return _path.endsWith(QLatin1String(".png")) || _path.endsWith(QLatin1String(".jpg")) ||
           _path.endsWith(QLatin1String(".tif"));
}

bool ORVAScreenshotFile::isMovie() const
{
    return _path.endsWith(QLatin1String(".avi"));
}

bool ORVAScreenshotFile::isImageSeries() const
{
    return _path.endsWith(QLatin1String(".images"));
}

QString ORVAScreenshotFile::application() const
{
    return partsOfShotName(_path).captured(1);
}

QString ORVAScreenshotFile::number() const
{
    return partsOfShotName(_path).captured(2);
}

bool ORVAScreenshotFile::belongsTo(const QString& application) const
{
    // For "Shot_App2_0001.png" this is "App2_0001.png". The underscore appended below keeps the
    // application "App" from matching it.
    const QString afterFirstWord = QFileInfo(_path).fileName().section(QLatin1Char('_'), 1);
    return afterFirstWord.startsWith(application + QLatin1Char('_'));
}

bool ORVAScreenshotFile::copyInto(const QString& directory) const
{
    const QFileInfo source(_path);
    QString target = QDir(directory).filePath(source.fileName());
    if (QFileInfo::exists(target)) {
        if (areSameShot(_path, target)) {
            return true;
        }
        // The old number is cut off so that a free one can take its place: "Shot_App_0012" becomes
        // "Shot_App_". A name of another form has an empty number and keeps its whole stem.
        const QString stem = source.completeBaseName();
        target = ORVAUtils::getUniqueFilename(
            directory, stem.chopped(stem.endsWith(number()) ? number().size() : 0), QLatin1Char('.') + source.suffix());
    }
    const bool hasThumbnail = QFileInfo::exists(thumbnailName());
    if (target.isEmpty() || !ORVAUtils::createDeepDirectory(directory) || !copyShot(_path, target) ||
        (hasThumbnail && !ORVAFile::copyFile(thumbnailName(), target + thumbnailSuffix))) {
        orvaError("ORVAScreenshotGallery")
            << "could not copy screenshot " << _path.toHtmlEscaped() << " to " << directory.toHtmlEscaped();
        return false;
    }
    return true;
}

bool ORVAScreenshotFile::remove() const
{
    // A shot that someone else has deleted counts as gone, too. Its folder must be searchable for
    // that, since exists() is also false for a file that may not be looked up.
    const bool isGone = (isImageSeries() ? ORVAUtils::removeDirectory(_path) : QFile::remove(_path)) ||
                        (QFileInfo(QFileInfo(_path).path()).isExecutable() && !QFileInfo::exists(_path));
    // What is still there keeps its thumbnail, by which the gallery finds it.
    if (!isGone || (!QFile::remove(thumbnailName()) && QFileInfo::exists(thumbnailName()))) {
        orvaError("ORVAScreenshotGallery") << "could not delete screenshot " << _path.toHtmlEscaped();
    }
    return isGone;
}
