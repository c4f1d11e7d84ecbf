#include "ORVAModuleCache.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

const QString ORVAModuleDatabase::DATE_TIME_FORMAT = QStringLiteral("dd MM yyyy HH mm ss zzz");

namespace {

const auto ending = QStringLiteral(".orva.cache");

QString usersCacheFile(const QString& modulePath)
{
    const QByteArray key = QCryptographicHash::hash(modulePath.toUtf8(), QCryptographicHash::Md5).toHex();
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + QStringLiteral("/Stelmar/modules/")
        + QString::fromLatin1(key) + ending;
}

QString newestCacheFile(const QString& modulePath)
{
    const QFileInfo beside(modulePath + ending);
    const QFileInfo users(usersCacheFile(modulePath));
    return users.exists() && (!beside.exists() || users.lastModified() > beside.lastModified()) ? users.filePath()
                                                                                                 : beside.filePath();
}

/// Seven numbers from day to millisecond, as DATE_TIME_FORMAT writes them; null for anything else.
QDateTime dateFromText(const QString& text)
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
        if (!inNumber && count++ == 7) {
            return {};
        }
        inNumber = true;
        numbers[count - 1] = numbers[count - 1] * 10 + digit;
    }
    const QDate date(numbers[2], numbers[1], numbers[0]);
    const QTime time(numbers[3], numbers[4], numbers[5], numbers[6]);
    return count == 7 && date.isValid() && time.isValid() ? QDateTime(date, time, Qt::UTC) : QDateTime();
}

} // namespace

QDateTime ORVAModuleCache::currentDate(const QString& file)
{
    const QDateTime date = ORVAFile::lastModifiedDate(file);
    return date.isValid() ? QDateTime(date.date(), date.time(), Qt::UTC) : QDateTime();
}

bool ORVAModuleCache::read(const QString& modulePath, bool withFiles)
{
    QFile file(newestCacheFile(modulePath));
    if (!file.open(QIODevice::ReadOnly)) {
        return false;
    }
    QDataStream stream(file.readAll());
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
    if (!required || (withFiles && !cachedFiles) || !cachedStamp || !modules) {
        return false;
    }
    for (const ORVATree* entry : required->children()) {
        requiredFiles.insert(entry->getValue());
    }
    if (withFiles) {
        for (const ORVATree* entry : cachedFiles->children()) {
            const ORVATree* date = entry->findLocal(QStringLiteral("date"));
            if (!date) {
                orvaError("ORVAModuleDatabase") << "no date found in cache, should not happen";
            }
            files.push_back({entry->getValue(), date ? dateFromText(date->getValue()) : QDateTime()});
        }
        if (cachedLibraries) {
            for (const ORVATree* entry : cachedLibraries->children()) {
                libraries += entry->getValue();
            }
        }
    }
    stamp = dateFromText(cachedStamp->getValue());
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
        cachedFiles->addTree(fileTag, file.path)
            ->addTree(QStringLiteral("date"), file.date.toString(ORVAModuleDatabase::DATE_TIME_FORMAT));
    }
    ORVATree* cachedLibraries = root->addTree(QStringLiteral("CachedDlls"));
    for (const QString& library : libraries) {
        cachedLibraries->addTree(fileTag, library);
    }
    root->addTree(QStringLiteral("ModuleCacheStamp"), stamp.toString(ORVAModuleDatabase::DATE_TIME_FORMAT));
    root->insert(modules);

    if (QFileInfo(modulePath).isWritable() && root->writeToBinaryFile(modulePath + ending, modulePath)) {
        return;
    }
    const QString users = usersCacheFile(modulePath);
    QDir().mkpath(QFileInfo(users).path());
    if (!root->writeToBinaryFile(users, modulePath)) {
        orvaWarning("ORVAModuleDatabase") << "the module cache could not be written: " << users.toHtmlEscaped();
    }
}
