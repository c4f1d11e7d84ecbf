#pragma once

#include "BrixlibExport.h"

#include <cstdint>
#include <string>

/// An unbuffered file with 64-bit positions. Failures show in the results alone.
class BRIXLIB_EXPORT bxLargeFile
{
public:
    enum Mode {
        Read = 1,
        Create = 2 ///< for reading and writing, emptied; a new file is its owner's alone
    };

    static bool remove(const std::string& name);

    bxLargeFile() = default;
    bxLargeFile(const std::string& name, int mode) { open(name, mode); }
    ~bxLargeFile() { close(); }
    bxLargeFile(const bxLargeFile&) = delete;
    bxLargeFile& operator=(const bxLargeFile&) = delete;

    bool open(const std::string& name, int mode);
    /// False when the system reports a write that failed late.
    bool close();
    bool isOpen() const { return _descriptor >= 0; }
    const std::string& getName() const { return _name; }
    uint64_t getSize() const;

    uint64_t tell() const;
    bool seek(uint64_t offset);
    /// The number of bytes written: less than length only after an error.
    size_t write(const void* data, size_t length);
    /// False unless all of the bytes were there.
    bool read(void* buffer, size_t length);
    bool readAt(uint64_t offset, void* buffer, size_t length) { return seek(offset) && read(buffer, length); }

    /// Lets the disk begin with this range, so that sync finds less to wait for.
    void startSync(uint64_t offset, uint64_t length);
    /// Waits until all that was written is on the disk.
    bool sync();

private:
    int _descriptor = -1;
    std::string _name;
};
