#pragma once

#include "ORVABaseExport.h"

#include <QString>
#include <utility>
#include <vector>

/// Remembers files with their modification times and tells later whether one of them changed.
class ORVABASE_EXPORT ORVAFileWatch
{
public:
    /// Nothing for a file that does not exist.
    void addFile(const QString& path);
    /// From now on hasChanged() is true.
    void setHasChanged() { _changed = true; }
    /// A file that disappeared has changed.
    bool hasChanged() const;

protected:
    void clearFiles() { _entries.clear(); }

private:
    std::vector<std::pair<QString, qint64>> _entries;
    bool _changed = false;
};
