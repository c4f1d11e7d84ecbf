/*
 * Moves blocks of bytes between memory and a file descriptor. read and write go through
 * transferAll, which repeats the system call until everything has moved or no more can, and they
 * advance the position that seek sets and tell reports.
 */
#include "bxLargeFile.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

/// The system may move fewer bytes than it was asked to, or be interrupted.
template <class Transfer> size_t transferAll(size_t length, Transfer transfer)
{
    size_t done = 0;
    while (done < length) {
        const ssize_t count = transfer(done, length - done);
        // If 6 of 10 bytes were moved, the next round asks for 4 at offset 6. A count of 0 has to
        // end the loop, as at the end of the file it would come again forever; errno has a meaning
        // only for a negative count.
        if (count > 0) {
            done += size_t(count);
        } else if (count == 0 || errno != EINTR) {
            break;
        }
    }
    return done;
}

} // namespace

bool bxLargeFile::remove(const std::string& name)
{
    return unlink(name.c_str()) == 0;
}

bool bxLargeFile::open(const std::string& name, int mode)
{
    close();
    _name = name;
    if (mode == Read || mode == Create) {
        // O_NONBLOCK means nothing to a file, and keeps a named pipe from stopping the program.
        const int access = mode == Read ? O_RDONLY : O_RDWR | O_CREAT | O_TRUNC;
        _descriptor = ::open(name.c_str(), access | O_CLOEXEC | O_NONBLOCK, S_IRUSR | S_IWUSR);
    }
    return isOpen();
}

bool bxLargeFile::close()
{
    // The descriptor is forgotten before the result is known, so a failed close is not repeated on
    // a number that may belong to another file by then.
    return !isOpen() || ::close(std::exchange(_descriptor, -1)) == 0;
}

uint64_t bxLargeFile::getSize() const
{
    struct stat status = {};
    return fstat(_descriptor, &status) == 0 ? uint64_t(status.st_size) : 0;
}

uint64_t bxLargeFile::tell() const
{
    return uint64_t(lseek(_descriptor, 0, SEEK_CUR));
}

bool bxLargeFile::seek(uint64_t offset)
{
    // An offset too large for off_t turns negative and is refused before lseek.
    return off_t(offset) >= 0 && lseek(_descriptor, off_t(offset), SEEK_SET) == off_t(offset);
}

size_t bxLargeFile::write(const void* data, size_t length)
{
    return transferAll(length, [&](size_t done, size_t rest) {
        return ::write(_descriptor, static_cast<const char*>(data) + done, rest);
    });
}

bool bxLargeFile::read(void* buffer, size_t length)
{
    return length == transferAll(length, [&](size_t done, size_t rest) {
               return ::read(_descriptor, static_cast<char*>(buffer) + done, rest);
           });
}

void bxLargeFile::startSync(uint64_t offset, uint64_t length)
{
    // Only starts the writing and doesn't wait for it; whether the data has reached the disk is
    // told by sync.
    sync_file_range(_descriptor, off_t(offset), off_t(length), SYNC_FILE_RANGE_WRITE);
}

bool bxLargeFile::sync()
{
    return fsync(_descriptor) == 0;
}
