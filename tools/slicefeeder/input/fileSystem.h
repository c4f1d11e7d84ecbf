#pragma once

#include <string>
#include <vector>

// Paths are bytes, with "/" as their only separator.

/// Appends the files of a folder with absolute paths, in the byte order of their names. Links to folders in it are not
/// followed.
/// Returns the folders that could not be listed.
std::vector<std::string> scanInput(std::vector<std::string>& files, const std::string& directory, bool recursive);

bool isDirectory(const std::string& path);
/// One level only. True also when another run has made it first.
bool makeDirectory(const std::string& path);
bool removeFile(const std::string& path);
/// Waits until a file, or the names in a folder, would survive a power failure.
bool flushToDisk(const std::string& path);
/// False when one of them cannot be read.
bool haveSameBytes(const std::string& one, const std::string& other);
