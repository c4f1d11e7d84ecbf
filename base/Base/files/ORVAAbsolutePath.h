#pragma once

#include "ORVAUtils.h"

#include <QDir>

/// The clean path from the root, as paths are compared. An empty one stays empty: it does not mean the current
/// directory.
inline QString orvaAbsolutePath(const QString& path)
{
    const QString cleaned = ORVAUtils::cleanupPath(path);
    return cleaned.isEmpty() || cleaned.startsWith(QLatin1Char('/'))
               ? cleaned
               : QDir::cleanPath(QDir::currentPath() + QLatin1Char('/') + cleaned);
}
