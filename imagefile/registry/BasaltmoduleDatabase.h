#pragma once

#include "BasaltMemory.h"
#include "BasaltmoduleEntry.h"

/// The registered format modules, the last one added first. It owns none of them.
class BasaltmoduleDatabase
{
public:
    /// Lives until the process ends, and longer than the plug-ins' static objects.
    static BasaltmoduleDatabase& get();

    void add(BasaltmoduleEntry& entry);
    void remove(const BasaltmoduleEntry& entry);
    const BasaltVector<BasaltmoduleEntry*>& entries() const { return _entries; }

    /// The first error ends it.
    int initAll();
    void exitAll();

private:
    BasaltVector<BasaltmoduleEntry*> _entries;
};
