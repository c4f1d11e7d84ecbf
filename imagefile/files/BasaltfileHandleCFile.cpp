#include "BasaltfileHandleCFile.h"

#include <cerrno>

#include <sys/stat.h>
#include <unistd.h>

BasaltfileHandleCFile::BasaltfileHandleCFile(FILE* stream, int accessMode) : _isOwner(false)
{
    if (!stream || !accessMode) {
        return;
    }
    _stream = stream;
    setAccessMode(accessMode);
}

int BasaltfileHandleCFile::read(void* buffer, int count, int* done)
{
    if (done) {
        *done = 0;
    }
    if (const int error = testRead()) {
        return error;
    }
    if (!buffer || count < 0) {
        return kBasalterrInvalidParameter;
    }
    const size_t bytes = std::fread(buffer, 1, size_t(count), _stream);
    if (done) {
        *done = int(bytes);
    }
    if (bytes == size_t(count)) {
        return 0;
    }
    const bool isAtEnd = std::feof(_stream);
    setStatus(isAtEnd ? AtEnd : Failed);
    return isAtEnd ? kBasalterrEndOfFile : kBasalterrReadFailure;
}

int BasaltfileHandleCFile::write(const void* buffer, int count, int* done)
{
    if (done) {
        *done = 0;
    }
    if (const int error = testWrite()) {
        return error;
    }
    if (!buffer || count < 0) {
        return kBasalterrInvalidParameter;
    }
    const size_t bytes = std::fwrite(buffer, 1, size_t(count), _stream);
    if (done) {
        *done = int(bytes);
    }
    if (bytes == size_t(count)) {
        return 0;
    }
    setStatus(Failed);
    return kBasalterrWriteFailure;
}

int BasaltfileHandleCFile::seek(int64_t offset, int origin)
{
    static const int origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    if (const int error = testSeek()) {
        return error;
    }
    if (origin < FromStart || origin > FromEnd) {
        return kBasalterrInvalidParameter;
    }
    // Going to where the stream is would cost it its buffer. At the end it must forget that it is there.
    if (origin == FromStart && getStatus() == Good && offset >= 0 && ftello(_stream) == offset) {
        return 0;
    }
    if (fseeko(_stream, offset, origins[origin]) != 0) {
        // Moving writes out what waits in the buffer, and may be the one to meet a full disk.
        if (std::ferror(_stream)) {
            setStatus(Failed);
        }
        return kBasalterrSeekFailure;
    }
    setStatus(Good);
    return 0;
}

int BasaltfileHandleCFile::tell(int64_t* position)
{
    if (!position) {
        return kBasalterrInvalidParameter;
    }
    if (const int error = testTell()) {
        return error;
    }
    const int64_t now = ftello(_stream);
    if (now < 0) {
        return kBasalterrTellFailure;
    }
    *position = now;
    return 0;
}

/// Going to the end and back would cost the stream its buffer, which most streams can do without.
int BasaltfileHandleCFile::getSize(int64_t* size)
{
    struct stat info;
    const bool isReadFromDisk = size && getAccessMode() == kBasaltaccessRead && testTell() == 0 &&
                                fstat(fileno(_stream), &info) == 0 && S_ISREG(info.st_mode);
    if (!isReadFromDisk) {
        return BasaltfileHandleBase::getSize(size);
    }
    *size = info.st_size;
    return 0;
}

int BasaltfileHandleCFile::close()
{
    if ((getAccessMode() == 0 && getStatus() == Closed) || !_stream) {
        return kBasalterrFileNotOpen;
    }
    const bool isWriting = getAccessMode() == kBasaltaccessWrite;
    bool hasFailed = isWriting && getStatus() == Failed;
    if (_isOwner) {
        hasFailed |= std::fclose(_stream) != 0;
    } else if (isWriting) {
        hasFailed |= std::fflush(_stream) != 0;
    }
    _stream = nullptr;
    BasaltfileHandleBase::close();
    return hasFailed && isWriting ? kBasalterrWriteFailure : 0;
}

int BasaltfileHandleName::open()
{
    if (getAccessMode() == 0 || _name.empty() || (getStatus() != Closed && getStatus() != Good)) {
        return kBasalterrAccessDenied;
    }
    if (getStatus() == Good) {
        return 0;
    }
    errno = 0;
    if (getAccessMode() == kBasaltaccessRead) {
        openForReading();
    } else {
        openForWriting();
    }
    if (!_stream) {
        return errno == ENOENT ? kBasalterrFileNotFound : kBasalterrAccessDenied;
    }
    setStatus(Good);
    return 0;
}

void BasaltfileHandleName::openForReading()
{
    _stream = std::fopen(_name.c_str(), "rbe");
    struct stat info;
    if (_stream && (fstat(fileno(_stream), &info) != 0 || S_ISDIR(info.st_mode))) {
        std::fclose(_stream);
        _stream = nullptr;
        errno = EACCES;
    }
}

void BasaltfileHandleName::openForWriting()
{
    const int file = _replacement.open(_name.c_str());
    if (file >= 0) {
        _stream = fdopen(file, "wb");
    }
}

int BasaltfileHandleName::close()
{
    const int error = BasaltfileHandleCFile::close();
    if (_replacement.path().empty()) {
        return error;
    }
    if (!error && isIncomplete() && access(_name.c_str(), F_OK) == 0) {
        _replacement.discard();
        return 0;
    }
    if (error || !_replacement.commit()) {
        _replacement.discard();
        return kBasalterrWriteFailure;
    }
    return 0;
}
