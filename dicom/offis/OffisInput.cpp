/*
 * Opens a regular file and serves ranges of its bytes by position. The constructor either leaves
 * an open descriptor with the size from fstat() or throws; readFile() uses that descriptor until
 * the destructor closes it.
 */
#include "OffisInput.h"

#include "TagwoodException.h"

#include <cerrno>
#include <cstring>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Tagwood_OFFIS {

// Without O_NONBLOCK a named pipe among the files of a folder would keep the reader waiting.
OffisInput::OffisInput(const std::string& fileName) : _file(open(fileName.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK))
{
    if (_file < 0) {
        throw Tagwood::Exception("OffisReader::readMessage", "cannot read " + fileName + ": " + strerror(errno));
    }
    struct stat info;
    if (fstat(_file, &info) != 0 || !S_ISREG(info.st_mode)) {
        // No destructor runs for an object whose constructor throws, so the descriptor has to be
        // closed here.
        close(_file);
        throw Tagwood::Exception("OffisReader::readMessage", "cannot read " + fileName + ": it is no regular file");
    }
    _size = info.st_size;
}

OffisInput::~OffisInput()
{
    close(_file);
}

int64_t OffisInput::readFile(char* buffer, int64_t length, int64_t position)
{
    int64_t done = 0;
    while (done < length) {
        // One call may deliver less than asked for, so the loop continues behind what it has got.
        const ssize_t count = pread(_file, buffer + done, size_t(length - done), position + done);
        if (count < 0 && errno == EINTR) {
            continue;
        }
        if (count <= 0) {
            break;
        }
        done += count;
    }
    return done;
}
} // namespace Tagwood_OFFIS
