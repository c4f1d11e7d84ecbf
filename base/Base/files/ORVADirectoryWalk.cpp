#include "ORVADirectoryWalk.h"

#include "kxFileNames.h"

#include <QDir>
#include <QSet>

#include <filesystem>

namespace {

bool leadsUpwards(const QFileInfo& directory)
{
    return directory.isSymLink() && (QFileInfo(directory.path()).canonicalFilePath() + QLatin1Char('/'))
                                        .startsWith(directory.canonicalFilePath() + QLatin1Char('/'));
}

void walk(const QString& directory, const std::function<bool(const QFileInfo&)>& visit, QSet<QString>& entered)
{
    const QString identity = QFileInfo(directory).canonicalFilePath();
    if (entered.contains(identity)) {
        return;
    }
    entered += identity;
    for (const QFileInfo& entry : orvaListDirectory(directory)) {
        if (visit(entry) && entry.isDir() && !leadsUpwards(entry)) {
            walk(entry.filePath(), visit, entered);
        }
    }
}

} // namespace

QFileInfoList orvaListDirectory(const QString& directory)
{
    QFileInfoList entries =
        QDir(directory).entryInfoList(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
    // Qt passes over names that are no UTF-8.
    std::error_code error;
    std::filesystem::directory_iterator all(QFile::encodeName(directory).constData(), error);
    for (; !error && all != std::filesystem::directory_iterator(); all.increment(error)) {
        const std::string name = all->path().filename();
        const QFileInfo entry(QFile::decodeName(all->path().c_str()));
        if (kx::textOfFileName(name) != name && name[0] != '.' && (entry.isDir() || entry.isFile())) {
            entries.append(entry);
        }
    }
    return entries;
}

void orvaWalkDirectory(const QString& directory, const std::function<bool(const QFileInfo&)>& visit)
{
    QSet<QString> entered;
    walk(directory, visit, entered);
}
