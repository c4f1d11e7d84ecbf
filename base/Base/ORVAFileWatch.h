#pragma once

#include "ORVABaseExport.h"

#include <QDateTime>
#include <QList>
#include <QPair>
#include <QString>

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
    QList<QPair<QString, QDateTime>> _entries;
    bool _changed = false;
};
