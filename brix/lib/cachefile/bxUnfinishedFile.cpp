#include "bxUnfinishedFile.h"

#include "bxLargeFile.h"
#include "NewFile.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

/// The system needs seconds to free gigabytes, and does it when the file is closed. Who stops a build shall not wait.
void removeWithoutWaiting(const std::string& name, int descriptor)
{
    constexpr off_t largeSize = 256 << 20;
    struct stat status = {};
    const bool isLarge = fstat(descriptor, &status) == 0 && status.st_size >= largeSize;
    bxLargeFile::remove(name);
    if (!isLarge) {
        close(descriptor);
        return;
    }
    try {
        std::thread(close, descriptor).detach();
    } catch (const std::exception&) {
        close(descriptor);
    }
}

} // namespace

bxUnfinishedFile::~bxUnfinishedFile()
{
    if (!_name.empty()) {
        removeWithoutWaiting(_name, _lock);
    }
}

bool bxUnfinishedFile::create(const std::string& target)
{
    // Absolute, because scripts that run during a build may change the current folder.
    std::error_code error;
    std::filesystem::path path = std::filesystem::absolute(target, error);
    if (!error) {
        path = std::filesystem::weakly_canonical(path, error);
    }
    struct stat older = {};
    const bool hasOlder = stat(path.c_str(), &older) == 0;
    if (error || !path.has_filename() || (hasOlder && (!S_ISREG(older.st_mode) || access(path.c_str(), W_OK) != 0))) {
        return false;
    }
    _target = path;
    _folder = path.parent_path();

    std::string name;
    _lock = NewFile::createBeside(_target, "", ".unfinished", S_IRUSR | S_IWUSR, name);
    if (_lock < 0) {
        return false;
    }
    _name = std::move(name);
    if (hasOlder) {
        fchmod(_lock, (older.st_mode & 0777) | S_IRUSR | S_IWUSR);
    }
    return true;
}

bool bxUnfinishedFile::commit()
{
    if (rename(_name.c_str(), _target.c_str()) != 0) {
        return false;
    }
    _name.clear();
    close(_lock);
    // The new name is safe from a loss of power once the folder is on the disk. Not every file system can do that.
    if (const int folder = open(_folder.c_str(), O_RDONLY | O_CLOEXEC); folder >= 0) {
        fsync(folder);
        close(folder);
    }
    return true;
}
