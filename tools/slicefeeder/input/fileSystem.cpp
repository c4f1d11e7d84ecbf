#include "fileSystem.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <tuple>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

void scanDirectory(
    std::vector<scanEntry>& entries, const std::string& directory, bool recursive, std::vector<std::string>& unreadable)
{
    namespace fs = std::filesystem;
    std::vector<std::string> paths;
    std::error_code error;
    for (fs::directory_iterator item(directory, error), end; !error && item != end; item.increment(error)) {
        paths.push_back(item->path());
    }
    if (error) {
        unreadable.push_back(directory);
    }
    std::sort(paths.begin(), paths.end());
    for (const std::string& path : paths) {
        if (const std::optional<scanEntry> entry = fileInfo(path)) {
            entries.push_back(*entry);
        } else if (recursive && fs::is_directory(fs::symlink_status(path, error))) {
            scanDirectory(entries, path, recursive, unreadable);
        }
    }
}

} // namespace

int64_t scanEntry::time() const
{
    return std::max<int64_t>(writeTime.tv_sec, changeTime.tv_sec);
}

bool scanEntry::isUnchanged() const
{
    const auto state = [](const scanEntry& entry) {
        return std::tie(
            entry.inode, entry.size, entry.writeTime.tv_sec, entry.writeTime.tv_nsec, entry.changeTime.tv_sec,
            entry.changeTime.tv_nsec);
    };
    const std::optional<scanEntry> now = fileInfo(path);
    return now && state(*now) == state(*this);
}

std::optional<scanEntry> fileInfo(const std::string& path)
{
    struct stat info;
    if (stat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) {
        return std::nullopt;
    }
    return scanEntry{path, info.st_ino, info.st_size, info.st_mtim, info.st_ctim};
}

std::vector<std::string> scanInput(std::vector<scanEntry>& entries, const std::string& directory, bool recursive)
{
    std::vector<std::string> unreadable;
    scanDirectory(entries, std::filesystem::absolute(directory), recursive, unreadable);
    return unreadable;
}

bool isDirectory(const std::string& path)
{
    std::error_code ignored;
    return std::filesystem::is_directory(path, ignored);
}

bool makeDirectory(const std::string& path)
{
    return mkdir(path.c_str(), 0777) == 0 || isDirectory(path);
}

bool removeFile(const std::string& path)
{
    return unlink(path.c_str()) == 0;
}

bool flushToDisk(const std::string& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) {
        return false;
    }
    // Some network file systems have nothing to flush for a folder, and say so.
    const bool isFlushed = fsync(file) == 0 || (errno == EINVAL && isDirectory(path));
    close(file);
    return isFlushed;
}

bool haveSameBytes(const std::string& one, const std::string& other)
{
    const std::streamsize blockSize = 1 << 16;
    std::vector<char> block(blockSize);
    std::vector<char> otherBlock(blockSize);
    std::ifstream stream(one, std::ios::binary);
    std::ifstream otherStream(other, std::ios::binary);
    while (stream && otherStream) {
        const std::streamsize count = stream.read(block.data(), blockSize).gcount();
        if (otherStream.read(otherBlock.data(), blockSize).gcount() != count ||
            std::memcmp(block.data(), otherBlock.data(), size_t(count)) != 0) {
            return false;
        }
    }
    return stream.eof() && otherStream.eof();
}
