#pragma once

#include "ORVABaseExport.h"

#include <functional>
#include <QFileInfo>
#include <QString>

/// Directories and files, sorted by name without case, but no hidden ones. Names that are no UTF-8 come last.
ORVABASE_EXPORT QFileInfoList orvaListDirectory(const QString& directory);

/// Visits what lies in a directory, in the order of orvaListDirectory(). Where the visitor returns true for a
/// directory, what lies in it comes next. A link to a directory above itself is not followed, and no directory is
/// entered twice, however many links lead to it.
void orvaWalkDirectory(const QString& directory, const std::function<bool(const QFileInfo&)>& visit);
