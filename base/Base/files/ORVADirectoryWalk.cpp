#include "ORVADirectoryWalk.h"

#include <QDir>
#include <QSet>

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
    const QFileInfoList entries =
        QDir(directory).entryInfoList(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
    for (const QFileInfo& entry : entries) {
        if (visit(entry) && entry.isDir() && !leadsUpwards(entry)) {
            walk(entry.filePath(), visit, entered);
        }
    }
}

} // namespace

void orvaWalkDirectory(const QString& directory, const std::function<bool(const QFileInfo&)>& visit)
{
    QSet<QString> entered;
    walk(directory, visit, entered);
}
