#pragma once

#include <array>
#include <cstdint>
#include <string>

/// What tells one state of a file from all others: its size and times. A copy may have the name, the size and the date
/// of the file that it replaces, but not the time of its last change. The number of its inode doesn't count: on FAT and
/// exFAT a file gets another one whenever the system has forgotten it for a while.
///
/// Take it before the first byte is read, and ask isAt() after the last: then all that was read came from one file.
/// Taken afterwards, it would vouch for a file that came in between.
class FileIdentity
{
public:
    /// Of no file. It is never found anywhere.
    FileIdentity() = default;
    /// Of a link it is that of the file behind it; of anything but a regular file, that of no file.
    explicit FileIdentity(const std::string& path);

    bool isFile() const { return *this != FileIdentity(); }
    /// Whether the path still leads to this file, and nobody has written to it.
    bool isAt(const std::string& path) const { return isFile() && FileIdentity(path) == *this; }

    int64_t size() const { return _state[0]; }
    /// When it got its content or its name, in seconds since 1970. A copy that keeps the dates of its original is new
    /// all the same.
    int64_t changeTime() const;

    bool operator==(const FileIdentity& other) const { return _state == other._state; }
    bool operator!=(const FileIdentity& other) const { return _state != other._state; }

private:
    /// Size, then seconds and nanoseconds of the last writing and of the last change.
    std::array<int64_t, 5> _state{};
};
