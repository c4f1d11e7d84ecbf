#pragma once

#include "BasaltMemory.h"

/// Where a nested tag directory lies: one step for each level down from the top of the file.
class BASALT_EXPORT BasaltrootPath
{
public:
    struct PathEntry
    {
        int first;
        int second;
    };

    BasaltrootPath() = default;
    BasaltrootPath(int first, int second) : BasaltrootPath(nullptr, first, second) {}
    /// A null parent is the top.
    BasaltrootPath(const BasaltrootPath* parent, int first, int second);

    void add(int first, int second) { _entries.push_back({first, second}); }
    void clear() { _entries.clear(); }
    /// Behind the end: the last entry. An empty path has none.
    const PathEntry& operator[](int index) const
    {
        return index < getLength() ? _entries[size_t(index)] : _entries.back();
    }
    int getLength() const { return int(_entries.size()); }

private:
    BasaltVector<PathEntry> _entries;
};
