#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

// Paths are bytes, with "/" as their only separator.

/// A regular file as it was when it was looked at. Of a link it describes the file behind it.
struct scanEntry
{
    /// When it last changed, in seconds since 1970. A copy that keeps the dates of its original is new all the same.
    int64_t time() const;
    bool isUnchanged() const;

    std::string path;
    uint64_t inode = 0;
    int64_t size = 0;
    timespec writeTime{};
    timespec changeTime{};
};

/// Nothing when the path names no regular file.
std::optional<scanEntry> fileInfo(const std::string& path);

/// Appends the files of a folder with absolute paths, in the byte order of their names. Links to folders in it are not
/// followed.
/// Returns the folders that could not be listed.
std::vector<std::string> scanInput(std::vector<scanEntry>& entries, const std::string& directory, bool recursive);

bool isDirectory(const std::string& path);
/// One level only. True also when another run has made it first.
bool makeDirectory(const std::string& path);
bool removeFile(const std::string& path);
/// Waits until a file, or the names in a folder, would survive a power failure.
bool flushToDisk(const std::string& path);
/// False when one of them cannot be read.
bool haveSameBytes(const std::string& one, const std::string& other);
