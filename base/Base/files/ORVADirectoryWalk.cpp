#include "ORVADirectoryWalk.h"

#include <QDir>

namespace {

bool leadsUpwards(const QFileInfo& directory)
{
    return directory.isSymLink() && (QFileInfo(directory.path()).canonicalFilePath() + QLatin1Char('/'))
                                        .startsWith(directory.canonicalFilePath() + QLatin1Char('/'));
}

} // namespace

void orvaWalkDirectory(const QString& directory, const std::function<bool(const QFileInfo&)>& visit)
{
    const QFileInfoList entries =
        QDir(directory).entryInfoList(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
    for (const QFileInfo& entry : entries) {
        if (visit(entry) && entry.isDir() && !leadsUpwards(entry)) {
            orvaWalkDirectory(entry.filePath(), visit);
        }
    }
}
