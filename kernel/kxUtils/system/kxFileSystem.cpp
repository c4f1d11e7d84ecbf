/*
 * Opens, reads, writes, renames and examines files through POSIX and stdio calls. Opening, reading
 * and asking for a size show failure as null or -1 with the reason in errno, while
 * KXTranslateErrorCode() turns errno into the KX codes that closing, removing, renaming and
 * writing return. Reading ends in readChunk(), which hands out a block from KXAlloc(). Writing
 * goes through replaceFile() for new content, appendToFile() for a named file and writeAt() for a
 * descriptor that the caller keeps open. On all these paths errno has to survive the cleanup.
 */
#include "kxErrorOutput.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <limits>
#include <random>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// Names are UTF-8, which the system takes as they are.

namespace {

// Sets errno and yields the value, so that a failure fits into one return or conditional
// expression.
template <class Value> Value failWith(int errorNumber, Value value)
{
    errno = errorNumber;
    return value;
}

// Must follow the failed call directly, since a later library call may change errno.
int translatedError()
{
    int code = KX_OK;
    KXTranslateErrorCode(&code);
    return code;
}

/// Closes a descriptor that was opened for one call; errno keeps the reason of an earlier failure.
class OwnDescriptor
{
public:
    explicit OwnDescriptor(int descriptor) : _descriptor(descriptor) {}
    OwnDescriptor(const OwnDescriptor&) = delete;
    OwnDescriptor& operator=(const OwnDescriptor&) = delete;
    ~OwnDescriptor()
    {
        // The destructor also runs while a function returns a failure, whose errno the caller
        // still wants to read; close() must not replace it.
        const int reason = errno;
        close();
        errno = reason;
    }
    operator int() const { return _descriptor; }
    bool close()
    {
        // -1 marks it as closed, so the destructor does not close the number again, which might by
        // then belong to another file. A second call returns true.
        const int descriptor = std::exchange(_descriptor, -1);
        return descriptor < 0 || ::close(descriptor) == 0;
    }

private:
    int _descriptor;
};

// One system call moves at most 2 GB and may be interrupted.
bool readAll(int descriptor, char* target, KXuint64 count)
{
    while (count > 0) {
        const ssize_t numRead = ::read(descriptor, target, count);
        // The end came before count bytes were read, for example because the file was shortened
        // after its size was taken. read() sets no errno for this.
        if (numRead == 0) {
            return failWith(EIO, false);
        }
        if (numRead < 0 && errno != EINTR) {
            return false;
        }
        if (numRead > 0) {
            target += numRead;
            count -= KXuint64(numRead);
        }
    }
    return true;
}

bool writeAll(int descriptor, const void* data, KXuint64 count)
{
    const char* source = static_cast<const char*>(data);
    while (count > 0) {
        const ssize_t numWritten = ::write(descriptor, source, count);
        if (numWritten < 0 && errno != EINTR) {
            return false;
        }
        // A call may take just a part: of 10 bytes with 4 written, the next call gets the other 6.
        if (numWritten > 0) {
            source += numWritten;
            count -= KXuint64(numWritten);
        }
    }
    return true;
}

// The block has size bytes, yet near the end of the file fewer are filled: with a file of 100
// bytes, offset 90 and size 50, 10 are read and the other 40 are not set. The count is not
// returned. The position of the descriptor is left behind the bytes read. KXFree() releases the
// block.
void* readChunk(int descriptor, KXuint64 offset, KXuint64 size, bool terminate)
{
    const KXint64 fileSize = KXFileGetSizeFromDescriptor(descriptor);
    if (fileSize < 0) {
        return nullptr;
    }
    // An offset at the very end is allowed and reads nothing. The test also keeps the subtraction
    // below from wrapping around and the cast to KXint64 in range.
    if (offset > KXuint64(fileSize)) {
        return failWith(EINVAL, nullptr);
    }
    if (KXFileSetBytePos(descriptor, KXint64(offset)) < 0) {
        return nullptr;
    }
    char* block = static_cast<char*>(KXAlloc(size + (terminate ? 1 : 0), KX_MEMORY_RETURN_NULL));
    if (!block) {
        return failWith(ENOMEM, nullptr);
    }
    const KXuint64 count = std::min(size, KXuint64(fileSize) - offset);
    if (!readAll(descriptor, block, count)) {
        // Saved first, as freeing may change errno.
        const int reason = errno;
        KXFree(block);
        return failWith(reason, nullptr);
    }
    if (terminate) {
        // The 0 goes behind the bytes that were read, which may be fewer than size.
        block[count] = 0;
    }
    return block;
}

void* readFile(const char* name, bool terminate)
{
    const OwnDescriptor descriptor(KXopen(name, O_RDONLY | O_CLOEXEC, 0));
    // The size is asked of the open descriptor, not of the name, so it belongs to the file being
    // read even if the name passes to another file meanwhile.
    const KXint64 size = descriptor < 0 ? -1 : KXFileGetSizeFromDescriptor(descriptor);
    return size < 0 ? nullptr : readChunk(descriptor, 0, KXuint64(size), terminate);
}

int replaceFile(const char* name, const char* mode, const void* data, size_t count)
{
    FILE* stream = KXfopen(name, mode);
    if (!stream) {
        return translatedError();
    }
    // Translated before the stream is closed, which may change errno. The stream is closed either
    // way, and the first failure is the one returned.
    const int code = std::fwrite(data, 1, count, stream) == count ? KX_OK : translatedError();
    // fwrite() may leave data in the buffer, so a full disk can show up as late as here.
    const int closeCode = KXfclose(stream);
    return code == KX_OK ? closeCode : code;
}

// The position of the descriptor ends up behind the data. A failed seek, as on a pipe, gives
// KX_FILE_IO_ERROR whatever errno says.
int writeAt(int descriptor, off_t position, int whence, const void* data, unsigned count)
{
    if (descriptor < 0) {
        return KX_INVALID_FILE_DESCRIPTOR;
    }
    if (::lseek(descriptor, position, whence) < 0) {
        return KX_FILE_IO_ERROR;
    }
    return writeAll(descriptor, data, count) ? KX_OK : translatedError();
}

int appendToFile(const char* name, const void* data, size_t count)
{
    OwnDescriptor descriptor(KXopen(name, O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, S_IRUSR | S_IWUSR));
    // Closed by hand, because the destructor would drop a failure to close. translatedError() runs
    // before the destructor, while errno is still that of the failed step.
    if (descriptor < 0 || !writeAll(descriptor, data, count) || !descriptor.close()) {
        return translatedError();
    }
    return KX_OK;
}

int isAccessible(const char* name, int mode)
{
    // access() checks the real user, not the effective one, and follows links, so a link to a
    // missing file counts as not existing.
    return name ? ::access(name, mode) == 0 : failWith(EINVAL, 0);
}
} // namespace

FILE* KXfopen(const char* name, const char* mode)
{
    KX_TRACE("KXfopen( )");
    return name ? std::fopen(name, mode) : failWith<FILE*>(EINVAL, nullptr);
}

int KXfclose(FILE* stream)
{
    KX_TRACE("KXfclose( )");
    if (!stream) {
        return KX_BAD_POINTER_OR_0;
    }
    return std::fclose(stream) == 0 ? KX_OK : translatedError();
}

int KXopen(const char* name, int flags, int permissions)
{
    KX_TRACE("KXopen( )");
    return name ? ::open(name, flags, permissions) : failWith(EINVAL, -1);
}

int KXclose(int descriptor)
{
    KX_TRACE("KXclose( )");
    return ::close(descriptor) == 0 ? KX_OK : translatedError();
}

int KXremove(const char* name)
{
    KX_TRACE("KXremove( )");
    if (!name) {
        return KX_INVALID_FILE_NAME;
    }
    // Unlike std::remove(), unlink() does not remove an empty directory; on Linux that gives
    // EISDIR and thus KX_BAD_PARAMETER.
    return ::unlink(name) == 0 ? KX_OK : translatedError();
}

int KXrename(const char* oldName, const char* newName)
{
    KX_TRACE("KXrename( )");
    if (!oldName || !newName) {
        return KX_FILE_IO_ERROR;
    }
    // A file that already has the new name is replaced.
    return std::rename(oldName, newName) == 0 ? KX_OK : translatedError();
}

int KXFileExists(const char* name)
{
    KX_TRACE("KXFileExists( )");
    return isAccessible(name, F_OK);
}

int KXFileIsReadable(const char* name)
{
    KX_TRACE("KXFileIsReadable( )");
    return isAccessible(name, R_OK);
}

int KXFileIsWritable(const char* name)
{
    KX_TRACE("KXFileIsWritable( )");
    return isAccessible(name, W_OK);
}

KXint64 KXFileGetSizeFromName(const char* name)
{
    KX_TRACE("KXFileGetSizeFromName( )");
    struct stat status;
    if (!name) {
        return failWith(EINVAL, -1);
    }
    return ::stat(name, &status) == 0 ? status.st_size : -1;
}

KXint64 KXFileGetSizeFromDescriptor(int descriptor)
{
    KX_TRACE("KXFileGetSizeFromDescriptor( )");
    struct stat status;
    return ::fstat(descriptor, &status) == 0 ? status.st_size : -1;
}

KXint64 KXFileGetBytePos(int descriptor)
{
    KX_TRACE("KXFileGetBytePos( )");
    return ::lseek(descriptor, 0, SEEK_CUR);
}

KXint64 KXFileSetBytePos(int descriptor, KXint64 position)
{
    KX_TRACE("KXFileSetBytePos( )");
    return ::lseek(descriptor, position, SEEK_SET);
}

void* KXFileReadAllAsBinary(const char* name)
{
    KX_TRACE("KXFileReadAllAsBinary( )");
    return readFile(name, false);
}

char* KXFileReadAllAsString(const char* name)
{
    KX_TRACE("KXFileReadAllAsString( )");
    return static_cast<char*>(readFile(name, true));
}

void* _KXFileReadFileChunkFromFileDesc(int descriptor, KXuint64 offset, KXuint64 size, int terminate)
{
    KX_TRACE("_KXFileReadFileChunkFromFileDesc( )");
    // Limits a chunk to the largest int. Functions that read a whole file go to readChunk()
    // directly and have no such limit.
    if (descriptor < 0 || size > KXuint64(std::numeric_limits<int>::max())) {
        return failWith(EINVAL, nullptr);
    }
    return readChunk(descriptor, offset, size, terminate);
}

void* _KXFileReadFileChunk(const char* name, KXuint64 offset, KXuint64 size, int terminate)
{
    KX_TRACE("_KXFileReadFileChunk( )");
    const OwnDescriptor descriptor(KXopen(name, O_RDONLY | O_CLOEXEC, 0));
    return descriptor < 0 ? nullptr : _KXFileReadFileChunkFromFileDesc(descriptor, offset, size, terminate);
}

void* KXFileReadChunkAsBinary(const char* name, KXuint64 offset, KXuint64 size)
{
    return _KXFileReadFileChunk(name, offset, size, 0);
}

char* KXFileReadChunkAsString(const char* name, KXuint64 offset, KXuint64 size)
{
    return static_cast<char*>(_KXFileReadFileChunk(name, offset, size, 1));
}

// positionChoice 0 takes offset; 1 ignores it and goes on at the current position. As reading
// moves the position, repeated calls with 1 walk through the file: 100 bytes in chunks of 40 give
// 40, 40 and 20 bytes, and after that nothing more is read.
void* KXFileReadChunkAsBinaryFromDesc(int descriptor, KXuint64 offset, KXuint64 size, int positionChoice)
{
    KX_TRACE("KXFileReadChunkAsBinaryFromDesc( )");
    if (positionChoice != 0 && positionChoice != 1) {
        return failWith(EINVAL, nullptr);
    }
    if (positionChoice == 1) {
        const KXint64 position = KXFileGetBytePos(descriptor);
        if (position < 0) {
            return nullptr;
        }
        offset = KXuint64(position);
    }
    return _KXFileReadFileChunkFromFileDesc(descriptor, offset, size, 0);
}

char* KXFileReadChunkAsStringFromDesc(int descriptor, KXuint64 offset, KXuint64 size)
{
    return static_cast<char*>(_KXFileReadFileChunkFromFileDesc(descriptor, offset, size, 1));
}

int KXFileWriteStringData(const char* name, const char* text)
{
    KX_TRACE("KXFileWriteStringData( )");
    if (!name) {
        return KX_INVALID_FILE_NAME;
    }
    // The terminating 0 is not written, so empty text leaves an empty file.
    return text ? replaceFile(name, "wt", text, std::strlen(text)) : KX_BAD_PARAMETER;
}

int KXFileWriteBinaryData(const char* name, const void* data, unsigned count)
{
    KX_TRACE("KXFileWriteBinaryData( )");
    if (!name) {
        return KX_INVALID_FILE_NAME;
    }
    return data ? replaceFile(name, "wb", data, count) : KX_BAD_PARAMETER;
}

int KXFileAppendStringData(const char* name, const char* text)
{
    KX_TRACE("KXFileAppendStringData( )");
    if (!name) {
        return KX_INVALID_FILE_NAME;
    }
    return text ? appendToFile(name, text, std::strlen(text)) : KX_BAD_PARAMETER;
}

int KXFileAppendBinaryData(const char* name, const void* data, unsigned count)
{
    KX_TRACE("KXFileAppendBinaryData( )");
    return name ? appendToFile(name, data, count) : KX_INVALID_FILE_NAME;
}

int KXFileAppendBinaryDataWithDescriptor(int descriptor, const void* data, unsigned count)
{
    KX_TRACE("KXFileAppendBinaryDataWithDescriptor( )");
    // Goes to the end explicitly, as the descriptor need not have been opened with O_APPEND.
    return writeAt(descriptor, 0, SEEK_END, data, count);
}

int KXFileWriteBinaryDataAt(int descriptor, KXint64 position, const void* data, unsigned count)
{
    KX_TRACE("KXFileWriteBinaryDataAt( )");
    return writeAt(descriptor, position, SEEK_SET, data, count);
}

// Draws numbers from 0 to the largest int until prefix and number name nothing that exists. Just
// the name is made, not the file, and it is returned as a copy from KXStrDup().
char* KXGetNonExistingRandomFileName(const char* prefix)
{
    KX_TRACE("KXGetNonExistingRandomFileName( )");
    // random_device and std::string can throw; that ends in a report and null.
    try {
        std::random_device random;
        std::uniform_int_distribution<int> numbers(0);
        std::string name;
        do {
            name = (prefix ? prefix : "") + std::to_string(numbers(random));
        } while (KXFileExists(name.c_str()));
        char* copy = KXStrDup(name.c_str(), KX_MEMORY_RETURN_NULL);
        return copy ? copy : failWith<char*>(ENOMEM, nullptr);
    } catch (...) {
        kx::KXErrorOutput.printAndNotify(
            KX_FATAL, "KX", "Function=", "KXGetNonExistingRandomFileName()", KX_UNKNOWN_EXCEPTION,
            "Continuing with return value NULL.", __FILE__, __LINE__);
        return nullptr;
    }
}

// The pointer is for output only: the code comes from errno, not from the value passed in. ENOENT
// gives KX_OBJECT_OR_FILE_DOES_NOT_EXIST, and what the table lacks, 0 included, gives
// KX_FILE_IO_ERROR, so a call makes sense only after a failure.
void KXTranslateErrorCode(int* errorCode)
{
    KX_TRACE("KXTranslateErrorCode( )");
    if (!errorCode) {
        return;
    }
    static const std::pair<int, int> translations[] = {
        {EPERM, KX_NO_OR_INVALID_PERMISSIONS},
        {EACCES, KX_NO_OR_INVALID_PERMISSIONS},
        {EROFS, KX_NO_OR_INVALID_PERMISSIONS},
        {ENOENT, KX_OBJECT_OR_FILE_DOES_NOT_EXIST},
        {ESRCH, KX_OBJECT_OR_FILE_DOES_NOT_EXIST},
        {ENXIO, KX_OBJECT_OR_FILE_DOES_NOT_EXIST},
        {ENODEV, KX_OBJECT_OR_FILE_DOES_NOT_EXIST},
        {ENOLCK, KX_OBJECT_OR_FILE_DOES_NOT_EXIST},
        {EINTR, KX_OPERATION_INTERRUPTED},
        {E2BIG, KX_BAD_PARAMETER},
        {ECHILD, KX_BAD_PARAMETER},
        {EFAULT, KX_BAD_PARAMETER},
        {EISDIR, KX_BAD_PARAMETER},
        {EINVAL, KX_BAD_PARAMETER},
        {EDOM, KX_BAD_PARAMETER},
        {ENOEXEC, KX_UNKNOWN_EXCEPTION},
        {EBADF, KX_INVALID_FILE_DESCRIPTOR},
        {EAGAIN, KX_OUT_OF_RESOURCES},
        {ENFILE, KX_OUT_OF_RESOURCES},
        {EMFILE, KX_OUT_OF_RESOURCES},
        {EFBIG, KX_OUT_OF_RESOURCES},
        {EMLINK, KX_OUT_OF_RESOURCES},
        {ERANGE, KX_OUT_OF_RESOURCES},
        {ENOMEM, KX_NO_MEMORY},
        {EEXIST, KX_OBJECT_OR_FILE_EXISTS},
        {ENOSPC, KX_DISK_OR_RESOURCE_FULL},
        {EDEADLK, KX_DEADLOCK_WOULD_OCCUR},
        {ENAMETOOLONG, KX_INVALID_FILE_NAME},
    };
    *errorCode = KX_FILE_IO_ERROR;
    for (const auto& [errorNumber, code] : translations) {
        if (errorNumber == errno) {
            *errorCode = code;
        }
    }
}
