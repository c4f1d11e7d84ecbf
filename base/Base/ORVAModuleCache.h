#pragma once

#include "ORVATree.h"

#include <set>
#include <vector>
#include <QDateTime>
#include <QString>
#include <QStringList>

/// What the cache file of a module path holds: enough to know its modules without scanning and parsing.
struct ORVAModuleCache {
    struct File {
        QString path;
        QDateTime date; // null when the file was not there
    };

    /// Files that are parsed at every start, since they define more than modules.
    std::set<QString> requiredFiles;
    std::vector<File> files;
    QStringList libraries;
    QDateTime stamp;
    /// One child for each module, with the attributes of its definition.
    ORVATreePtr modules;

    /// False without a complete cache; a corrupted one is reported.
    bool read(const QString& modulePath, bool withFiles);
    /// Beside the module path, or in a read-only installation among the user's caches.
    void write(const QString& modulePath) const;

    /// The file's time on the local clock without its time zone: cheap, and equal to what a cache says at any time of
    /// the year.
    static QDateTime currentDate(const QString& file);
};
