#include "BasaltmoduleDatabase.h"

#include <cstring>
#include <filesystem>

#include <dlfcn.h>
#include <fnmatch.h>
#include <strings.h>

namespace {

bool isDebugBuild(const std::string& name)
{
    const char ending[] = "_d.so";
    const size_t length = sizeof(ending) - 1;
    return name.size() >= length && strcasecmp(name.c_str() + name.size() - length, ending) == 0;
}

std::filesystem::path ownFolder()
{
    Dl_info info;
    if (!dladdr(reinterpret_cast<void*>(&BasaltloadModules), &info) || !info.dli_fname) {
        return {};
    }
    return std::filesystem::absolute(info.dli_fname).parent_path();
}

std::filesystem::path folderOf(std::string name)
{
    if (!name.empty() && name.back() == '\\') {
        name.pop_back();
    }
    return name.empty() ? std::filesystem::current_path() : std::filesystem::absolute(name);
}

/// A plug-in registers its modules while it is loaded. It stays loaded: nobody closes the library.
void loadPlugins(const std::filesystem::path& folder, const char* pattern)
{
    for (const std::filesystem::directory_entry& file : std::filesystem::directory_iterator(folder)) {
        const std::string name = file.path().filename();
        if (fnmatch(pattern, name.c_str(), 0) != 0 || isDebugBuild(name)) {
            continue;
        }
        if (!dlopen(file.path().c_str(), RTLD_NOW | RTLD_LOCAL)) {
            std::fprintf(stderr, "Image format plug-in %s cannot be loaded: %s\n", file.path().c_str(), dlerror());
        }
    }
}

} // namespace

int BasaltloadModules(const char* directory, const char* pattern)
{
    try {
        const std::filesystem::path folder = directory ? folderOf(directory) : ownFolder();
        loadPlugins(folder, pattern ? pattern : "Basalt_*.so");
    } catch (const std::filesystem::filesystem_error&) {
        return kBasalterrNoPluginDirectory;
    }
    return Basaltguard([] { return BasaltmoduleDatabase::get().initAll(); });
}
