#include "ORVAFileWatch.h"

#include "ORVAFile.h"

#include <algorithm>

void ORVAFileWatch::addFile(const QString& path)
{
    if (const auto time = ORVAFile::modificationTime(path)) {
        _entries.emplace_back(path, *time);
    }
}

bool ORVAFileWatch::hasChanged() const
{
    return _changed || std::any_of(_entries.begin(), _entries.end(), [](const auto& entry) {
               return ORVAFile::modificationTime(entry.first) != entry.second;
           });
}
