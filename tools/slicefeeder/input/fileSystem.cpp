#include "fileSystem.h"

#include "FileIdentity.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

void scanDirectory(
    std::vector<std::string>& files, const std::string& directory, bool recursive, std::vector<std::string>& unreadable)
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
        if (FileIdentity(path).isFile()) {
            files.push_back(path);
        } else if (recursive && fs::is_directory(fs::symlink_status(path, error))) {
            scanDirectory(files, path, recursive, unreadable);
        }
    }
}

} // namespace

std::vector<std::string> scanInput(std::vector<std::string>& files, const std::string& directory, bool recursive)
{
    std::vector<std::string> unreadable;
    scanDirectory(files, std::filesystem::absolute(directory), recursive, unreadable);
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
