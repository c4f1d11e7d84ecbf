#include "ORVAFileWatch.h"

#include "ORVAFile.h"

#include <algorithm>

void ORVAFileWatch::addFile(const QString& path)
{
    if (ORVAFile::exists(path)) {
        _entries.append({path, ORVAFile::lastModifiedDate(path)});
    }
}

bool ORVAFileWatch::hasChanged() const
{
    return _changed || std::any_of(_entries.begin(), _entries.end(), [](const auto& entry) {
        return ORVAFile::lastModifiedDate(entry.first) != entry.second;
    });
}
