#include "BasaltmoduleDatabase.h"

#include <algorithm>

BasaltmoduleDatabase& BasaltmoduleDatabase::get()
{
    static BasaltmoduleDatabase& database = *new (Basaltnew(sizeof(BasaltmoduleDatabase))) BasaltmoduleDatabase;
    return database;
}

void BasaltmoduleDatabase::add(BasaltmoduleEntry& entry)
{
    _entries.reserve(_entries.size() + 1);
    remove(entry);
    _entries.insert(_entries.begin(), &entry);
}

void BasaltmoduleDatabase::remove(const BasaltmoduleEntry& entry)
{
    _entries.erase(std::remove(_entries.begin(), _entries.end(), &entry), _entries.end());
}

int BasaltmoduleDatabase::initAll()
{
    for (BasaltmoduleEntry* const entry : _entries) {
        if (const int error = entry->initIfNecessary()) {
            return error;
        }
    }
    return 0;
}

void BasaltmoduleDatabase::exitAll()
{
    for (BasaltmoduleEntry* const entry : _entries) {
        entry->exit();
    }
}

static BasaltmoduleEntry* moduleEntryOf(Basalthandle module)
{
    const bool isEntry = BasaltbaseClass::check(module, BasaltbaseClass::ModuleEntry) == 0;
    return isEntry ? static_cast<BasaltmoduleEntry*>(module) : nullptr;
}

int BasaltaddModule(Basalthandle module)
{
    if (const int error = BasaltbaseClass::check(module, BasaltbaseClass::ModuleEntry)) {
        return error;
    }
    return Basaltguard([&] {
        BasaltmoduleDatabase::get().add(*static_cast<BasaltmoduleEntry*>(module));
        return 0;
    });
}

int BasaltremoveModule(Basalthandle module)
{
    if (const int error = BasaltbaseClass::check(module, BasaltbaseClass::ModuleEntry)) {
        return error;
    }
    BasaltmoduleEntry& entry = *static_cast<BasaltmoduleEntry*>(module);
    BasaltmoduleDatabase::get().remove(entry);
    entry.exit();
    return 0;
}

Basalthandle BasaltfindModuleByName(const char* name)
{
    for (BasaltmoduleEntry* const entry : BasaltmoduleDatabase::get().entries()) {
        if (entry->checkName(name)) {
            return entry;
        }
    }
    return nullptr;
}

Basalthandle BasaltfindModuleByAlias(const char* name)
{
    for (BasaltmoduleEntry* const entry : BasaltmoduleDatabase::get().entries()) {
        if (entry->checkAliasList(name)) {
            return entry;
        }
    }
    return nullptr;
}

int BasaltgetAllModules(int max, Basalthandle* modules)
{
    const BasaltVector<BasaltmoduleEntry*>& entries = BasaltmoduleDatabase::get().entries();
    if (modules && max > 0) {
        std::copy_n(entries.begin(), std::min(entries.size(), size_t(max)), modules);
    }
    return int(entries.size());
}

const char* BasaltgetModuleName(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getName() : nullptr;
}

const char* BasaltgetModuleAliasList(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getAliasList() : nullptr;
}

const char* BasaltgetModuleInfo(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getInfo() : nullptr;
}

const char* BasaltgetModuleCopyright(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getCopyright() : nullptr;
}

int BasaltgetModuleFlags(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getFlags() : -1;
}

const int* BasaltgetModuleImageProps(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getImageProps() : nullptr;
}

const int* BasaltgetModuleFormatProps(Basalthandle module)
{
    const BasaltmoduleEntry* const entry = moduleEntryOf(module);
    return entry ? entry->getFormatProps() : nullptr;
}
