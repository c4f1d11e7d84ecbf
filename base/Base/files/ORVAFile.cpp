#include "ORVAFile.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVADirectoryWalk.h"
#include "ORVAEncodings.h"
#include "ORVAFileNameCodec.h"
#include "ORVAMessage.h"
#include "ORVAUtils.h"
#include "ORVAZipFile.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QMessageBox>
#include <QSet>
#include <QStorageInfo>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

/// The mounted archives, in the order in which they were added.
class ORVAFilePrivate
{
public:
    std::vector<std::unique_ptr<ORVAZipFile>> archives;
};

ORVAFilePrivate* ORVAFile::_p = nullptr;

namespace {

struct ArchivedFile
{
    const ORVAZipFile* archive = nullptr;
    const ORVAZipFile::Entry* entry = nullptr;

    explicit operator bool() const { return entry; }
};

ArchivedFile findArchived(const ORVAFilePrivate* mounted, const QString& path)
{
    if (!mounted || mounted->archives.empty()) {
        return {};
    }
    const QString cleanPath = orvaAbsolutePath(path);
    for (const auto& archive : mounted->archives) {
        if (const ORVAZipFile::Entry* entry = archive->findEntry(cleanPath)) {
            return {archive.get(), entry};
        }
    }
    return {};
}

bool mayWrite(
    const ORVAZipFile& archive, const ORVAZipFile::Entry& entry, const QString& destination,
    ORVAFile::OverwriteMode mode)
{
    const QFileInfo existing(destination);
    switch (mode) {
    case ORVAFile::OverwriteAlways:
        return true;
    case ORVAFile::OverwriteNever:
        return !existing.exists();
    case ORVAFile::OverwriteSameDate:
        return existing.exists() && existing.lastModified() == entry.date();
    case ORVAFile::OverwriteOlder:
        return !existing.exists() || existing.lastModified() < entry.date();
    case ORVAFile::OverwriteAsk:
        break;
    default:
        return false;
    }
    const QString question = QCoreApplication::translate(
                                 "ORVAZipFile", "Should the file %1 be overwritten by a file contained in zipfile %2")
                                 .arg(destination, archive.path());
    if (!orvaCanShowMessageBox()) {
        orvaInfo() << question.toHtmlEscaped() << ": No";
        return false;
    }
    return QMessageBox::warning(
               nullptr, QStringLiteral("Orvane"), question, QMessageBox::Yes | QMessageBox::No, QMessageBox::No) ==
           QMessageBox::Yes;
}

} // namespace

void ORVAFile::init()
{
    if (!_p) {
        ORVAFileNameCodec::install();
        _p = new ORVAFilePrivate;
    }
}

void ORVAFile::cleanup()
{
    delete _p;
    _p = nullptr;
}

bool ORVAFile::addZipFile(const QString& path)
{
    init();
    std::unique_ptr<ORVAZipFile> archive = ORVAZipFile::open(path);
    if (!archive) {
        return false;
    }
    _p->archives.push_back(std::move(archive));
    return true;
}

bool ORVAFile::removeZipFile(const QString& path)
{
    if (!_p) {
        return false;
    }
    const QString cleanPath = orvaAbsolutePath(path);
    const auto found = std::find_if(_p->archives.begin(), _p->archives.end(), [&](const auto& archive) {
        return archive->path().compare(cleanPath, Qt::CaseInsensitive) == 0;
    });
    if (found == _p->archives.end()) {
        return false;
    }
    _p->archives.erase(found);
    return true;
}

bool ORVAFile::isInsideZipFile(const QString& path)
{
    return bool(findArchived(_p, path));
}

bool ORVAFile::exists(const QString& path)
{
    return QFileInfo::exists(path) || isInsideZipFile(path);
}

QString ORVAFile::splitOffLine(const QString& location, int& line)
{
    const int mark = location.lastIndexOf(QLatin1Char('$'));
    bool isNumber = false;
    const int number = location.midRef(mark + 1).toInt(&isNumber);
    const bool hasLine = mark >= 0 && isNumber && !exists(location);
    line = hasLine ? number : -1;
    return hasLine ? location.left(mark) : location;
}

bool ORVAFile::removeLink(const QString& path)
{
    return !QFileInfo(path).isSymLink() || QFile::remove(path);
}

bool ORVAFile::isNormalFile(const QString& path)
{
    return QFileInfo::exists(path);
}

bool ORVAFile::isReadable(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() ? file.isReadable() : isInsideZipFile(path);
}

bool ORVAFile::isWritable(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() && file.isWritable();
}

bool ORVAFile::isDir(const QString& path)
{
    const QFileInfo file(path);
    if (file.exists()) {
        return file.isDir();
    }
    const ArchivedFile archived = findArchived(_p, path);
    return archived && archived.entry->isDirectory;
}

static QDateTime fileTime(const ORVAFilePrivate* mounted, const QString& path, QFileDevice::FileTime time)
{
    const QFileInfo file(path);
    if (file.exists()) {
        return file.fileTime(time);
    }
    const ArchivedFile archived = findArchived(mounted, path);
    return archived ? archived.entry->date() : QDateTime();
}

QDateTime ORVAFile::lastModifiedDate(const QString& path)
{
    return fileTime(_p, path, QFileDevice::FileModificationTime);
}

std::optional<qint64> ORVAFile::modificationTime(const QString& path)
{
    struct stat status;
    if (stat(QFile::encodeName(path).constData(), &status) == 0) {
        return qint64(status.st_mtim.tv_sec) * 1000000000 + status.st_mtim.tv_nsec;
    }
    const ArchivedFile archived = findArchived(_p, path);
    return archived ? std::optional(archived.entry->date().toMSecsSinceEpoch() * 1000000) : std::nullopt;
}

QDateTime ORVAFile::lastReadDate(const QString& path)
{
    return fileTime(_p, path, QFileDevice::FileAccessTime);
}

QDateTime ORVAFile::creationDate(const QString& path)
{
    const QDateTime birth = fileTime(_p, path, QFileDevice::FileBirthTime);
    // Not every file system keeps it.
    return birth.isValid() ? birth : fileTime(_p, path, QFileDevice::FileMetadataChangeTime);
}

qint64 ORVAFile::fileSize(const QString& path)
{
    const QFileInfo file(path);
    if (file.exists()) {
        return file.size();
    }
    const ArchivedFile archived = findArchived(_p, path);
    return archived ? qint64(archived.entry->size) : 0;
}

QString ORVAFile::readFileAsString(const QString& path)
{
    const QFileInfo file(path);
    if (!file.exists() && !isInsideZipFile(path)) {
        orvaError("ORVAFile") << "file does not exist " << path.toHtmlEscaped();
        return QString();
    }
    const QByteArray bytes = readFileAsBytes(path, true);
    if (bytes.isNull()) {
        orvaError("ORVAFile") << "error reading file " << path.toHtmlEscaped();
        return QString();
    }
    return QString::fromLatin1(bytes);
}

QString ORVAFile::readScriptAsString(const QString& path)
{
    const QString latin1 = readFileAsString(path);
    const QByteArray bytes = latin1.toLatin1();
    return latin1.isEmpty() ? latin1 : orvaDecodeUtf8(bytes.constData(), bytes.size()).value_or(latin1);
}

QByteArray ORVAFile::readFileAsBytes(const QString& path, bool textMode)
{
    QByteArray bytes;
    QFile file(path);
    if (file.exists()) {
        if (!file.open(QIODevice::ReadOnly)) {
            return QByteArray();
        }
        bytes = file.readAll();
        if (file.error() != QFile::NoError) {
            return QByteArray();
        }
        if (bytes.isNull()) {
            bytes = QByteArray("");
        }
    } else if (const ArchivedFile archived = findArchived(_p, path)) {
        bytes = archived.entry->isDirectory ? QByteArray() : archived.archive->readEntry(*archived.entry);
    }
    // Qt's own text mode would drop every "\r", also one inside a value.
    if (textMode && bytes.contains('\r')) {
        bytes.replace("\r\n", "\n");
    }
    return bytes;
}

QPixmap ORVAFile::readFileAsPixmap(const QString& path)
{
    return QPixmap::fromImage(readFileAsImage(path));
}

QImage ORVAFile::readFileAsImage(const QString& path)
{
    return QImage::fromData(readFileAsBytes(path));
}

bool ORVAFile::haveSameContent(const QString& one, const QString& other)
{
    constexpr qint64 blockSize = 1 << 20;
    QFile first(one);
    QFile second(other);
    if (!first.open(QIODevice::ReadOnly) || !second.open(QIODevice::ReadOnly) || first.size() != second.size()) {
        return false;
    }
    while (!first.atEnd()) {
        const QByteArray block = first.read(blockSize);
        if (block.isEmpty() || block != second.read(blockSize)) {
            return false;
        }
    }
    return true;
}

bool ORVAFile::copyFile(const QString& source, const QString& destination, QString* failure)
{
    QFile from(source);
    if (!from.exists()) {
        if (isInsideZipFile(source)) {
            return extractFile(source, destination, OverwriteAlways);
        }
        orvaWarning("ORVAFile") << "file doesnt exist: " << source.toHtmlEscaped();
        if (failure) {
            *failure = qt_error_string(ENOENT);
        }
        return false;
    }

    // The new file takes the old one's place in one step: a program that has the old one loaded keeps it.
    ORVASaveFile to(destination);
    bool copied = from.open(QIODevice::ReadOnly) && to.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    std::vector<char> buffer(1 << 20);
    while (copied && !from.atEnd()) {
        const qint64 size = from.read(buffer.data(), qint64(buffer.size()));
        copied = size >= 0 && writeWhole(to, buffer.data(), size);
    }
    copied = copied && to.flush();
    if (copied) {
        // Drives that know no owners may refuse both.
        to.setPermissions(from.permissions() | QFile::WriteOwner | QFile::WriteUser);
        to.setFileTime(QFileInfo(source).lastModified(), QFileDevice::FileModificationTime);
        copied = to.commit();
    }
    if (!copied) {
        const QString reason = from.error() != QFile::NoError ? from.errorString() : to.errorString();
        orvaError("ORVAFile") << "Could not copy " << source.toHtmlEscaped() << " to " << destination.toHtmlEscaped()
                              << ": " << reason.toHtmlEscaped();
        if (failure) {
            *failure = reason;
        }
    }
    return copied;
}

bool ORVAFile::writeWhole(QFileDevice& file, const char* data, qint64 size)
{
    // A full disk takes a part, and only the next attempt gives the reason.
    const qint64 part = file.write(data, size);
    return part == size || (part > 0 && file.write(data + part, size - part) == size - part);
}

void ORVAFile::flushSaved(const QString& path)
{
    // A server has it already, and may refuse to replace a file that was just open.
    if (!QStorageInfo(path).device().startsWith("/dev/")) {
        return;
    }
    // On a FAT drive the new name holds nothing until the file is flushed, so the folder comes last.
    const QFileInfo file(path);
    for (const QString& entry : {file.canonicalFilePath(), file.canonicalPath()}) {
        if (const int opened = ::open(QFile::encodeName(entry).constData(), O_RDONLY | O_CLOEXEC); opened >= 0) {
            fsync(opened);
            ::close(opened);
        }
    }
}

void ORVAFile::modifyFileDate(const QString& path, const QDateTime& date)
{
    QFile file(path);
    if (file.open(QIODevice::ReadOnly)) {
        file.setFileTime(date, QFileDevice::FileModificationTime);
    }
}

bool ORVAFile::extractFile(const QString& path, const QString& target, OverwriteMode mode)
{
    const ArchivedFile archived = findArchived(_p, path);
    if (!archived) {
        return false;
    }
    if (archived.entry->isDirectory) {
        orvaError("ORVAZipFile") << "extracting file failed " << path.toHtmlEscaped();
        return false;
    }
    if (target.isEmpty() && !ORVAUtils::createDeepDirectory(orvaStringRemoveLastPathComponent(path))) {
        orvaError("ORVAZipFile") << "creating directory failed " << path.toHtmlEscaped();
        return false;
    }
    const QString destination = target.isEmpty() ? path : target;
    if (!mayWrite(*archived.archive, *archived.entry, destination, mode)) {
        return false;
    }

    // Only a complete file appears at the destination.
    ORVASaveFile file(destination);
    if (!file.open(QIODevice::WriteOnly)) {
        orvaError("ORVAZipFile") << "opening file for writing " << destination.toHtmlEscaped() << " failed";
        return false;
    }
    const bool isRead = archived.archive->readEntry(
        *archived.entry, [&file](const char* bytes, int size) { return file.write(bytes, size) == size; });
    if (!isRead && file.error() == QFile::NoError) {
        orvaError("ORVAZipFile") << "extracting file failed " << path.toHtmlEscaped();
        return false;
    }
    if (!isRead || !file.flush() || !file.setFileTime(archived.entry->date(), QFileDevice::FileModificationTime) ||
        !file.commit()) {
        orvaError("ORVAZipFile") << "writing file " << destination.toHtmlEscaped() << " failed";
        return false;
    }
    return true;
}

QList<QRegExp> ORVAFile::makeFilterList(const QString& filter)
{
    const bool hasBlanksOnly = !filter.contains(QLatin1Char(';')) && filter.contains(QLatin1Char(' '));
    QList<QRegExp> patterns;
    const QStringList parts = filter.split(QLatin1Char(hasBlanksOnly ? ' ' : ';'), Qt::SkipEmptyParts);
    for (const QString& part : parts) {
        patterns.append(QRegExp(part.trimmed(), Qt::CaseInsensitive, QRegExp::Wildcard));
    }
    return patterns;
}

bool ORVAFile::matchFilterList(const QList<QRegExp>& patterns, const QString& name)
{
    return std::any_of(
        patterns.begin(), patterns.end(), [&name](const QRegExp& pattern) { return pattern.exactMatch(name); });
}

void ORVAFile::joinLists(QStringList& target, const QStringList& source)
{
    QSet<QString> known;
    for (const QString& text : qAsConst(target)) {
        known.insert(text.toLower());
    }
    for (const QString& text : source) {
        if (!known.contains(text.toLower())) {
            target.append(text);
        }
    }
}

QStringList ORVAFile::contentOfDirectory(const QString& directory, int flags, const QString& nameFilter)
{
    const QString path = orvaAbsolutePath(directory);
    const QList<QRegExp> patterns = makeFilterList(nameFilter);
    QStringList result;
    if (!(flags & ListArchivesOnly) && !path.isEmpty()) {
        orvaWalkDirectory(path, [&](const QFileInfo& entry) {
            const bool isRecursive = flags & ListRecursive;
            const bool isWanted = flags & (entry.isDir() ? ListDirectories : ListFiles);
            // In a recursive listing the filter is for files.
            const bool isFree = patterns.isEmpty() || (isRecursive && entry.isDir());
            if (isWanted && (isFree || matchFilterList(patterns, entry.fileName()))) {
                result.append(entry.filePath());
            }
            return isRecursive;
        });
    }
    if (_p) {
        for (const auto& archive : _p->archives) {
            const ORVAZipFile::Entry* entry = archive->findEntry(path);
            if (entry && entry->isDirectory) {
                const QStringList archived = archive->contentOfDirectory(*entry, flags, patterns);
                if (result.isEmpty()) {
                    result = archived;
                } else {
                    joinLists(result, archived);
                }
            }
        }
    }
    // Entries begin with the directory as the caller wrote it, whichever letter case an archive has for it.
    const auto withSlash = [](const QString& name) {
        return name.endsWith(QLatin1Char('/')) ? name : name + QLatin1Char('/');
    };
    const QString shown = flags & ListRecursive ? path : ORVAUtils::cleanupPath(directory);
    const QString beginning = flags & ListRelativePaths ? QString() : withSlash(shown);
    const int length = withSlash(path).length();
    for (QString& entry : result) {
        entry.replace(0, length, beginning);
    }
    return result;
}

bool ORVASaveFile::commit()
{
    if (!isOpen() || !flush()) {
        return false;
    }
    // Closing a copy of its descriptor tells what the drive will say.
    const int copy = dup(handle());
    if (copy >= 0 && ::close(copy) != 0 && errno != EINTR) { // scripts that run long get signals
        setErrorString(qt_error_string());
        return false;
    }
    return QSaveFile::commit();
}
