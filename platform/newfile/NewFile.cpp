/*
 * Creates files that are locked while they are written, and swaps a finished one for an older
 * file. The lock tells a file in use from a leftover: whoever can lock an existing file may remove
 * it and take its name. Replacement writes to such a file and renames it over the target on
 * commit, or copies the bytes into the target when its folder takes no new files. Error numbers
 * are saved around the cleaning up, so that callers see the cause.
 */
#include "NewFile.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace NewFile {

namespace {

/// Whether it still has that name.
bool isNamed(int file, const std::string& name, struct stat& info)
{
    // Device and inode tell whether the name still leads to the open file. create() also reads the
    // link count from info when the answer is no.
    struct stat named;
    return fstat(file, &info) == 0 && lstat(name.c_str(), &named) == 0 && named.st_dev == info.st_dev &&
           named.st_ino == info.st_ino;
}

/// True when the name is free now.
bool removeLeftover(const std::string& name, Leftover leftover)
{
    // A link is not followed but makes this fail, and a pipe without a partner doesn't block.
    const int file = open(name.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) {
        return errno == ENOENT;
    }
    struct stat info;
    // The name is compared only under the lock: between opening and locking, the writer may have
    // renamed the file or another program replaced it.
    const bool isLeft = flock(file, LOCK_EX | LOCK_NB) == 0 && isNamed(file, name, info) && S_ISREG(info.st_mode) &&
                        (leftover == Leftover::Any || info.st_size == 0);
    const bool isRemoved = isLeft && unlink(name.c_str()) == 0;
    close(file);
    return isRemoved;
}

bool copyBytes(int from, int to, off_t start, off_t end)
{
    std::vector<char> buffer(1 << 20);
    while (start < end) {
        const ssize_t size = pread(from, buffer.data(), size_t(std::min<off_t>(end - start, 1 << 20)), start);
        const ssize_t written = size > 0 ? pwrite(to, buffer.data(), size_t(size), start) : -1;
        if (written <= 0) {
            return false;
        }
        // After a short write the rest is read again from the new start. A source that ends early
        // counts as a failure.
        start += written;
    }
    return true;
}

bool overwrite(int from, int to)
{
    struct stat newer, older;
    if (fstat(from, &newer) != 0 || fstat(to, &older) != 0) {
        return false;
    }
    // Only what lies beyond the old end needs room, and it can be taken back.
    if (!copyBytes(from, to, older.st_size, newer.st_size) || fsync(to) != 0) {
        const int error = errno;
        [[maybe_unused]] const int ignored = ftruncate(to, older.st_size);
        errno = error;
        return false;
    }
    // The old bytes are touched only now, when the longer part is on disk. A shorter file had
    // nothing to copy above and is cut to size here.
    return copyBytes(from, to, 0, std::min(older.st_size, newer.st_size)) && ftruncate(to, newer.st_size) == 0;
}

bool overwrite(const std::string& source, const std::string& target)
{
    const int from = open(source.c_str(), O_RDONLY | O_CLOEXEC);
    const int to = open(target.c_str(), O_WRONLY | O_CLOEXEC);
    const bool isWritten = from >= 0 && to >= 0 && overwrite(from, to);
    const int error = errno;
    close(from);
    const bool isClosed = close(to) == 0;
    errno = isWritten ? errno : error;
    return isWritten && isClosed;
}

} // namespace

int create(const std::string& name, mode_t mode, Leftover leftover)
{
    do {
        const int file = open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (file < 0 && errno != EEXIST) {
            return -1;
        }
        // Before it had its lock, another program may have taken it for a leftover.
        struct stat info;
        // Only EWOULDBLOCK means that another program holds the lock; with other errors the file
        // is used without one.
        if (file >= 0 && (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) &&
            (isNamed(file, name, info) || info.st_nlink > 0)) {
            return file;
        }
        if (file >= 0) {
            close(file);
        }
    } while (removeLeftover(name, leftover));
    errno = EEXIST;
    return -1;
}

int createBeside(const std::string& target, const char* before, const char* behind, mode_t mode, std::string& name)
{
    // Without a slash, rfind() gives npos, and adding 1 makes it 0: the whole target is the file
    // name.
    const size_t start = target.rfind('/') + 1;
    // File systems allow 255 bytes.
    const std::string wanted = target.substr(0, start) + before + target.substr(start, 200) + behind;
    name = wanted;
    int file = create(name, mode);
    // With "." and ".part", a.txt is written as .a.txt.part, then as .a.txt.part-2. Errors other
    // than a taken name end the search.
    for (int number = 2; file < 0 && errno == EEXIST; ++number) {
        name = wanted + '-' + std::to_string(number);
        file = create(name, mode);
    }
    return file;
}

int Replacement::open(const std::string& target)
{
    discard();
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    // Renaming needs rights to the folder only, so a file that may not be written is caught here.
    if (exists && (!S_ISREG(old.st_mode) || access(target.c_str(), W_OK) != 0)) {
        return ::open(target.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
    }
    // Behind a link it is the file that is replaced.
    char path[PATH_MAX];
    _target = exists && realpath(target.c_str(), path) ? path : target;
    int file = createBeside(_target, ".", ".part", 0666, _path);
    _isElsewhere = file < 0 && exists;
    if (_isElsewhere) {
        std::error_code ignored;
        _path = std::filesystem::temp_directory_path(ignored) / "new-XXXXXX";
        file = mkostemp(_path.data(), O_CLOEXEC);
    } else if (exists) {
        // The renamed file brings its own mode, so it takes over that of the old one. A copy into
        // the old file needs no such step.
        fchmod(file, old.st_mode & 07777);
    }
    if (file < 0) {
        _path.clear();
        return -1;
    }
    // It stays locked until it has its name, or another program would take it for a leftover.
    _lock = fcntl(file, F_DUPFD_CLOEXEC, 0);
    return file;
}

bool Replacement::commit()
{
    const bool isDone =
        _path.empty() || (_isElsewhere ? overwrite(_path, _target) : rename(_path.c_str(), _target.c_str()) == 0);
    const int error = errno;
    // After the rename the old name may already belong to another writer, and discard() must not
    // remove it. A copied file is still there and is removed.
    if (isDone && !_isElsewhere) {
        _path.clear();
    }
    discard();
    errno = error;
    return isDone;
}

void Replacement::discard()
{
    // The name goes before the lock, so that no other program finds the file unlocked. A second
    // call does nothing.
    if (!_path.empty()) {
        unlink(_path.c_str());
        _path.clear();
    }
    if (_lock >= 0) {
        close(std::exchange(_lock, -1));
    }
}
} // namespace NewFile
