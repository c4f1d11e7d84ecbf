/*
 * Reads and writes the cache of a module path and compares two lists of its files. The cache is a
 * tree in a binary file that lies beside the module path or, failing that, among the user's
 * caches, and reading takes the newer of the two. Dates are stored as text on the local clock, and
 * a file that was missing has an empty one. A caller reads the old cache, fills a second object
 * with what is there now, and asks changedFiles() for the difference.
 */
#include "ORVAModuleCache.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"

#include <algorithm>
#include <ctime>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QStandardPaths>

// dateFromText() relies on this order of day, month, year, hour, minute, second and millisecond. A
// change here needs the same change there.
const QString ORVAModuleDatabase::DATE_TIME_FORMAT = QStringLiteral("dd MM yyyy HH mm ss zzz");

namespace {

const auto ending = QStringLiteral(".orva.cache");

QString usersCacheFile(const QString& modulePath)
{
    // The hash makes one flat file name of 32 hex digits out of a path of any length. Another
    // spelling of the same folder gets another cache.
    const QByteArray key = QCryptographicHash::hash(modulePath.toUtf8(), QCryptographicHash::Md5).toHex();
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) +
           QStringLiteral("/Stelmar/modules/") + QString::fromLatin1(key) + ending;
}

QString newestCacheFile(const QString& modulePath)
{
    // On equal dates the file beside the path wins. Its name is also returned when neither exists,
    // and then opening it fails in read().
    const QFileInfo beside(modulePath + ending);
    const QFileInfo users(usersCacheFile(modulePath));
    return users.exists() && (!beside.exists() || users.lastModified() > beside.lastModified()) ? users.filePath()
                                                                                                : beside.filePath();
}

/// Seven numbers from day to millisecond, as DATE_TIME_FORMAT writes them; nothing for anything else.
std::optional<qint64> dateFromText(const QString& text)
{
    int numbers[7] = {};
    int count = 0;
    bool inNumber = false;
    for (const QChar character : text) {
        const int digit = character.unicode() - '0';
        if (digit < 0 || digit > 9) {
            inNumber = false;
            continue;
        }
        // The eighth number ends the reading. Fewer than seven are found out at the end, so an
        // empty text gives no date.
        if (!inNumber && count++ == 7) {
            return std::nullopt;
        }
        inNumber = true;
        // The remainder keeps a number at four digits, so a long run of digits cannot overflow:
        // "12345" is read as 2345.
        numbers[count - 1] = numbers[count - 1] % 1000 * 10 + digit;
    }
    tm time{};
    time.tm_mday = numbers[0];
    time.tm_mon = numbers[1] - 1;
    time.tm_year = numbers[2] - 1900;
    time.tm_hour = numbers[3];
    time.tm_min = numbers[4];
    time.tm_sec = numbers[5];
    // timegm() applies no time zone, which matches the UTC in textFromDate(), so a date survives
    // writing and reading unchanged. "01 01 1970 00 00 01 500" gives 1500.
    return count == 7 ? std::optional<qint64>(timegm(&time) * 1000 + numbers[6]) : std::nullopt;
}

QString textFromDate(const std::optional<qint64>& date)
{
    // The C locale writes the plain digits that dateFromText() looks for, whatever the user's
    // language.
    return date ? QLocale::c().toString(
                      QDateTime::fromMSecsSinceEpoch(*date, Qt::UTC), ORVAModuleDatabase::DATE_TIME_FORMAT)
                : QString();
}

} // namespace

std::optional<qint64> ORVAModuleCache::currentDate(const QString& file)
{
    const auto time = ORVAFile::modificationTime(file);
    if (!time) {
        return std::nullopt;
    }
    const time_t seconds = *time / 1000000000;
    tm local;
    localtime_r(&seconds, &local);
    // The local clock's fields are read as if they were UTC, which gives milliseconds on the local
    // clock. One hour ahead of UTC, 1500000000 nanoseconds become 3601 seconds and 500
    // milliseconds, thus 3601500.
    return timegm(&local) * 1000 + *time / 1000000 % 1000;
}

QSet<QString> ORVAModuleCache::changedFiles(const ORVAModuleCache& current) const
{
    // Nearly always both lists are the same, and no table is needed.
    const auto [old, now] = std::mismatch(
        files.begin(), files.end(), current.files.begin(), current.files.end(),
        [](const File& a, const File& b) { return a.date == b.date && a.path == b.path; });
    QHash<QString, std::optional<qint64>> unmatched;
    std::for_each(old, files.end(), [&](const File& file) { unmatched.insert(file.path, file.date); });
    QSet<QString> result;
    for (auto file = now; file != current.files.end(); ++file) {
        // Taking a file out leaves only the vanished ones in the table. With A, B and C before,
        // and A, a newer C and D now, the loop finds C and D, and B remains. A file that has only
        // moved within the list is not reported.
        if (!unmatched.contains(file->path) || unmatched.take(file->path) != file->date) {
            result.insert(file->path);
        }
    }
    return result + QSet<QString>(unmatched.keyBegin(), unmatched.keyEnd());
}

bool ORVAModuleCache::read(const QString& modulePath, bool withFiles)
{
    QFile file(newestCacheFile(modulePath));
    if (!file.open(QIODevice::ReadOnly)) {
        return false;
    }
    QDataStream stream(&file);
    const ORVATreePtr root = new ORVATree(QStringLiteral("root"));
    if (!root->readFromDataStream(stream, modulePath)) {
        orvaError("ORVAModuleDatabase") << file.fileName().toHtmlEscaped() << " was corrupted and is ignored!";
        return false;
    }

    const ORVATree* required = root->findLocalNoCase(QStringLiteral("RequiredFiles"));
    const ORVATree* cachedFiles = root->findLocalNoCase(QStringLiteral("CachedFiles"));
    const ORVATree* cachedLibraries = root->findLocalNoCase(QStringLiteral("CachedDlls"));
    const ORVATree* cachedStamp = root->findLocalNoCase(QStringLiteral("ModuleCacheStamp"));
    modules = root->findLocalNoCase(QStringLiteral("ModuleCache"));
    // The stamp must be there but is not taken over. A missing list of libraries is accepted.
    if (!required || (withFiles && !cachedFiles) || !cachedStamp || !modules) {
        return false;
    }
    for (const ORVATree* entry : required->children()) {
        // The lists are appended to, so read() needs a fresh object. Without withFiles, both the
        // files and the libraries stay empty.
        requiredFiles += entry->getValue();
    }
    if (withFiles) {
        for (const ORVATree* entry : cachedFiles->children()) {
            const ORVATree* date = entry->findLocal(QStringLiteral("date"));
            if (!date) {
                orvaError("ORVAModuleDatabase") << "no date found in cache, should not happen";
            }
            // A file without a date differs from an existing one, so it will count as changed.
            files.push_back({entry->getValue(), date ? dateFromText(date->getValue()) : std::nullopt});
        }
        if (cachedLibraries) {
            for (const ORVATree* entry : cachedLibraries->children()) {
                libraries += entry->getValue();
            }
        }
    }
    return true;
}

void ORVAModuleCache::write(const QString& modulePath) const
{
    const auto fileTag = QStringLiteral("file");
    const ORVATreePtr root = new ORVATree(QStringLiteral("OrvaneCache"));
    ORVATree* required = root->addTree(QStringLiteral("RequiredFiles"));
    for (const QString& path : requiredFiles) {
        required->addTree(fileTag, path);
    }
    ORVATree* cachedFiles = root->addTree(QStringLiteral("CachedFiles"));
    for (const File& file : files) {
        cachedFiles->addTree(fileTag, file.path)->addTree(QStringLiteral("date"), textFromDate(file.date));
    }
    ORVATree* cachedLibraries = root->addTree(QStringLiteral("CachedDlls"));
    for (const QString& library : libraries) {
        cachedLibraries->addTree(fileTag, library);
    }
    root->addTree(
        QStringLiteral("ModuleCacheStamp"), QLocale::c().toString(stamp, ORVAModuleDatabase::DATE_TIME_FORMAT));
    // The modules must have been set before, as they become part of the written tree.
    root->insert(modules);

    // Any step that fails leads on to the user's cache. A file written here is newer than an older
    // one of the user, so the next read() prefers it.
    if (QFileInfo(modulePath).isWritable() && ORVAFile::removeLink(modulePath + ending) &&
        root->writeToBinaryFile(modulePath + ending, modulePath)) {
        return;
    }
    const QString users = usersCacheFile(modulePath);
    // The folder may not exist yet at the first write.
    QDir().mkpath(QFileInfo(users).path());
    if (!root->writeToBinaryFile(users, modulePath)) {
        orvaWarning("ORVAModuleDatabase") << "the module cache could not be written: " << users.toHtmlEscaped();
    } else if (ORVAFile::isNormalFile(modulePath)) {
        orvaInfo() << modulePath.toHtmlEscaped() << " is read-only, its module cache is kept in "
                   << users.toHtmlEscaped();
    }
}
