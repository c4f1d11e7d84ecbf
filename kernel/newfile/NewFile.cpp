/*
 * Creates files under names that are free and returns them open, and locked where the file system
 * supports it. The lock ends with its owner, so an unlocked file under a wanted name can be a
 * leftover. create() opens exclusively and, if the name is taken, lets removeLeftover() clear it
 * and tries again; createBeside() moves on to numbered names instead of giving up. The caller owns
 * the descriptor, and closing it gives up the lock.
 */
#include "NewFile.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace NewFile {

namespace {

/// Whether it still has that name.
bool isNamed(int file, const std::string& name, struct stat& info)
{
    struct stat named;
    return fstat(file, &info) == 0 && lstat(name.c_str(), &named) == 0 && named.st_dev == info.st_dev &&
           named.st_ino == info.st_ino;
}

/// True when the name is free now.
bool removeLeftover(const std::string& name, Leftover leftover)
{
    const int file = open(name.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) {
        return errno == ENOENT;
    }
    struct stat info;
    // The name is compared after locking, since the file may have been replaced in between and
    // unlink would then hit another one.
    const bool isLeft = flock(file, LOCK_EX | LOCK_NB) == 0 && isNamed(file, name, info) && S_ISREG(info.st_mode) &&
                        (leftover == Leftover::Any || info.st_size == 0);
    // Must happen before close, which releases the lock.
    const bool isRemoved = isLeft && unlink(name.c_str()) == 0;
    close(file);
    return isRemoved;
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
        // Any error but EWOULDBLOCK means that locking does not work here, and the file is used
        // without it.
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
    // Without a slash rfind returns npos, and adding 1 wraps to 0, the start of the name.
    const size_t start = target.rfind('/') + 1;
    // File systems allow 255 bytes.
    const std::string wanted = target.substr(0, start) + before + target.substr(start, 200) + behind;
    name = wanted;
    int file = create(name, mode);
    // Only a taken name leads to the next number, starting with -2; other errors end the search.
    for (int number = 2; file < 0 && errno == EEXIST; ++number) {
        name = wanted + '-' + std::to_string(number);
        file = create(name, mode);
    }
    return file;
}
} // namespace NewFile
