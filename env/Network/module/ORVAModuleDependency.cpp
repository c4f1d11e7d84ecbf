#include "ORVAModuleDependency.h"

#include "ORVAUtils.h"

void ORVAModuleDependency::addDir(const QString& path)
{
    _dirs.insert(ORVAUtils::cleanupPath(path));
}

void ORVAModuleDependency::addScriptFile(const QString& path)
{
    _scriptFiles.insert(ORVAUtils::cleanupPath(path));
}

QStringList ORVAModuleDependency::sorted(const QSet<QString>& set)
{
    QStringList list = set.values();
    list.sort();
    return list;
}
