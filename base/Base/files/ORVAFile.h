#pragma once

#include "ORVABaseExport.h"

#include <optional>
#include <QByteArray>
#include <QDateTime>
#include <QFileDevice>
#include <QImage>
#include <QPixmap>
#include <QRegExp>
#include <QSaveFile>
#include <QString>
#include <QStringList>

class ORVAFilePrivate;

/// Files on disk and in zip archives, read alike.
///
/// An added archive is mounted over the directory it lies in: the entry Std/x.def of /packs/Std.zip is the file
/// /packs/Std/x.def, whatever the letter case. A file on disk hides one in an archive; nothing is written into
/// archives. Failures are printed and give an empty result. GUI thread.
class ORVABASE_EXPORT ORVAFile
{
public:
    /// When extractFile writes over a file.
    enum OverwriteMode {
        OverwriteAlways = 1,
        OverwriteNever = 2,
        OverwriteSameDate = 4,
        OverwriteOlder = 8,
        OverwriteAsk = 16
    };

    /// For contentOfDirectory.
    enum ListingFlag {
        ListRecursive = 1,
        ListDirectories = 2,
        ListFiles = 4,
        ListRelativePaths = 8,
        ListArchivesOnly = 16
    };

    static void init();
    static void cleanup();

    /// Adding an archive twice mounts it twice.
    static bool addZipFile(const QString& path);
    static bool removeZipFile(const QString& path);
    static bool isInsideZipFile(const QString& path);

    static bool exists(const QString& path);
    /// The file of "FILE$LINE"; the line is -1 without one. A file that has that whole name wins.
    static QString splitOffLine(const QString& location, int& line);
    /// Makes way for a file of the program's own in a folder that others may write to: a link that they put there would
    /// lead the writer elsewhere. False when it stays.
    static bool removeLink(const QString& path);
    /// Exists on disk.
    static bool isNormalFile(const QString& path);
    static bool isReadable(const QString& path);
    static bool isWritable(const QString& path);
    static bool isDir(const QString& path);

    /// Local time; an entry of an archive has one date for all three. Invalid for a missing file.
    static QDateTime lastModifiedDate(const QString& path);
    /// The same in nanoseconds since 1970, for comparisons: one look at the file and no time zone. Nothing for a
    /// missing file.
    static std::optional<qint64> modificationTime(const QString& path);
    static QDateTime lastReadDate(const QString& path);
    static QDateTime creationDate(const QString& path);
    /// 0 for a missing file.
    static qint64 fileSize(const QString& path);

    /// Latin-1 text with "\n" at the line ends; null on failure.
    static QString readFileAsString(const QString& path);
    /// The same for scripts, which are UTF-8 where that is what the file holds.
    static QString readScriptAsString(const QString& path);
    /// In text mode "\r\n" becomes "\n".
    static QByteArray readFileAsBytes(const QString& path, bool textMode = false);
    static QPixmap readFileAsPixmap(const QString& path);
    static QImage readFileAsImage(const QString& path);

    /// Byte for byte; false when one of the two can't be read.
    static bool haveSameContent(const QString& one, const QString& other);
    /// Replaces the destination as a whole and keeps the modification time.
    static bool copyFile(const QString& source, const QString& destination, QString* failure = nullptr);
    /// False when not all fits; errorString() then says why.
    static bool writeWhole(QFileDevice& file, const char* data, qint64 size);
    /// Lets a file that was just saved outlast a loss of power, or of its stick.
    static void flushSaved(const QString& path);
    static void modifyFileDate(const QString& path, const QDateTime& date);
    /// Copies a file out of its archive; an empty target puts it on disk where the archive shows it.
    static bool extractFile(const QString& path, const QString& target, OverwriteMode mode);

    /// Wildcard patterns, separated by ";" or else by blanks, that ignore case.
    static QList<QRegExp> makeFilterList(const QString& filter);
    static bool matchFilterList(const QList<QRegExp>& patterns, const QString& name);
    /// Appends what the target did not hold before, compared without case.
    static void joinLists(QStringList& target, const QStringList& source);

    /// Paths in the directory, sorted by name without case; flags are ListingFlags.
    static QStringList contentOfDirectory(const QString& directory, int flags, const QString& nameFilter = QString());

private:
    static ORVAFilePrivate* _p;
};

/// Keeps the former file also where a server is full: its drive takes all that is written, and refuses it only when the
/// file is closed.
class ORVABASE_EXPORT ORVASaveFile : public QSaveFile
{
public:
    using QSaveFile::QSaveFile;

    bool commit();
};
