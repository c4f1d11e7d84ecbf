#pragma once

#include <functional>
#include <QFileInfo>
#include <QString>

/// Visits what lies in a directory, sorted by name without case, but no hidden entries. Where the visitor returns true
/// for a directory, what lies in it comes next. A link to a directory above itself is not followed,
/// and no directory is entered twice, however many links lead to it.
void orvaWalkDirectory(const QString& directory, const std::function<bool(const QFileInfo&)>& visit);
