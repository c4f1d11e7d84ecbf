#include "bxUnfinishedFile.h"

#include "bxLargeFile.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

/// The system needs seconds to free gigabytes, and does it when the file is closed. Who stops a build shall not wait.
void removeWithoutWaiting(const std::string& name)
{
    constexpr off_t largeSize = 256 << 20;
    struct stat status = {};
    const bool isLarge = stat(name.c_str(), &status) == 0 && status.st_size >= largeSize;
    const int descriptor = isLarge ? open(name.c_str(), O_RDONLY | O_CLOEXEC) : -1;
    bxLargeFile::remove(name);
    if (descriptor < 0) {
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
        removeWithoutWaiting(_name);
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

    // Shortened so that the ending fits a file system's 255 bytes.
    std::string name = _folder + '/' + path.filename().string().substr(0, 200) + ".unfinished-XXXXXX";
    const int descriptor = mkostemp(name.data(), O_CLOEXEC);
    if (descriptor < 0) {
        return false;
    }
    _name = std::move(name);
    if (hasOlder) {
        fchmod(descriptor, (older.st_mode & 0777) | S_IRUSR | S_IWUSR);
    }
    return close(descriptor) == 0;
}

bool bxUnfinishedFile::commit()
{
    if (rename(_name.c_str(), _target.c_str()) != 0) {
        return false;
    }
    _name.clear();
    // The new name is safe from a loss of power once the folder is on the disk. Not every file system can do that.
    if (const int folder = open(_folder.c_str(), O_RDONLY | O_CLOEXEC); folder >= 0) {
        fsync(folder);
        close(folder);
    }
    return true;
}
