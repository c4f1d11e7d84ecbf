#pragma once

#include "ORVATree.h"

#include <optional>
#include <QDateTime>
#include <QSet>
#include <QString>
#include <QStringList>
#include <vector>

/// What the cache file of a module path holds: enough to know its modules without scanning and parsing.
struct ORVAModuleCache
{
    struct File
    {
        QString path;
        /// When it was changed, in milliseconds on the local clock; nothing when the file was not there.
        std::optional<qint64> date;
    };

    /// Files that are parsed at every start, since they define more than modules. Their order is that of the menus and
    /// styles in them.
    QStringList requiredFiles;
    std::vector<File> files;
    QStringList libraries;
    QDateTime stamp;
    /// One child for each module, with the attributes of its definition.
    ORVATreePtr modules;

    /// False without a complete cache; a corrupted one is reported.
    bool read(const QString& modulePath, bool withFiles);
    /// Beside the module path, or in a read-only installation among the user's caches.
    void write(const QString& modulePath) const;

    /// The files that are new, changed or gone in the other list.
    QSet<QString> changedFiles(const ORVAModuleCache& current) const;

    /// As in File.
    static std::optional<qint64> currentDate(const QString& file);
};
