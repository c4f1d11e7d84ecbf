/*
 * Lets libtiff work on a file handle through callbacks that get the TiffFile as their client data.
 * When reading, they pass straight through to the handle. When writing, the handle isn't read:
 * what libtiff writes while it opens the file or finishes a directory is also kept in memory, and
 * its reads are answered from there. The handle isn't closed here and must outlive the object,
 * because TIFFClose may still write.
 */
#include "TiffFile.h"

#include <cstring>

namespace {

/// Headers may ask for anything.
const tmsize_t memoryLimit = tmsize_t(1) << 31;

int ignoreMessage(TIFF*, void*, const char*, const char*, va_list)
{
    // Nonzero tells libtiff that the message is dealt with, so its global handlers stay silent
    // too.
    return 1;
}

} // namespace

TiffFile::TiffFile(BasaltfileHandleBase& file, const char* mode) : _file(file)
{
    TIFFOpenOptions* const options = TIFFOpenOptionsAlloc();
    TIFFOpenOptionsSetErrorHandlerExtR(options, ignoreMessage, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options, ignoreMessage, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, memoryLimit);
    _tiff = TIFFClientOpenExt(
        "image", mode, this, readProc, writeProc, seekProc, closeProc, sizeProc, nullptr, nullptr, options);
    TIFFOpenOptionsFree(options);
    // It starts as true, so whatever opening writes is recorded as well; pixel data that follows
    // is not.
    _isDirectory = false;
}

TiffFile::~TiffFile()
{
    if (_tiff) {
        TIFFClose(_tiff);
    }
}

bool TiffFile::writeDirectory()
{
    _isDirectory = true;
    const bool isWritten = TIFFWriteDirectory(_tiff) == 1;
    _isDirectory = false;
    return isWritten;
}

int TiffFile::error() const
{
    // Asked before good(), so that a file that ended early isn't reported as a read failure. If
    // the handle is still good, the content must be at fault.
    if (_file.eof()) {
        return kBasalterrEndOfFile;
    }
    if (_file.good()) {
        return kBasalterrBadImageFormat;
    }
    return _file.getAccessMode() == kBasaltaccessWrite ? kBasalterrWriteFailure : kBasalterrReadFailure;
}

tmsize_t TiffFile::readProc(thandle_t self, void* buffer, tmsize_t size)
{
    TiffFile& tiff = *static_cast<TiffFile*>(self);
    const bool isWriting = tiff._file.getAccessMode() == kBasaltaccessWrite;
    return isWriting ? tiff.readWritten(buffer, size) : tiff._file.readAll(buffer, size);
}

tmsize_t TiffFile::readWritten(void* buffer, tmsize_t size)
{
    int64_t position = 0;
    if (_file.tell(&position) != 0) {
        return -1;
    }
    // Finds the last piece that starts at or before the position. With pieces at 8 and 10, a read
    // at 12 starts 2 bytes into the second. It must lie within that one piece.
    auto found = _directories.upper_bound(position);
    if (found == _directories.begin()) {
        return -1;
    }
    --found;
    const size_t offset = size_t(position - found->first);
    if (offset + size_t(size) > found->second.size()) {
        return -1;
    }
    std::memcpy(buffer, found->second.data() + offset, size_t(size));
    // Moves the handle on as a real read would, since libtiff counts on the new position.
    return _file.seek(position + size, BasaltfileHandleBase::FromStart) == 0 ? size : -1;
}

tmsize_t TiffFile::writeProc(thandle_t self, void* buffer, tmsize_t size)
{
    TiffFile& tiff = *static_cast<TiffFile*>(self);
    int64_t position = 0;
    // The position has to be taken before the write moves it. A later write at the same position
    // replaces the recorded piece.
    if (tiff._isDirectory && tiff._file.tell(&position) == 0) {
        tiff._directories[position].assign(static_cast<const char*>(buffer), size_t(size));
    }
    return tiff._file.writeAll(buffer, size);
}

toff_t TiffFile::seekProc(thandle_t self, toff_t offset, int origin)
{
    BasaltfileHandleBase& file = static_cast<TiffFile*>(self)->_file;
    int64_t position = int64_t(offset);
    // libtiff expects the absolute position back; only a seek from the start makes it known
    // without asking.
    const bool isDone = file.seek(position, origin) == 0 && (origin == SEEK_SET || file.tell(&position) == 0);
    return isDone ? toff_t(position) : toff_t(-1);
}

toff_t TiffFile::sizeProc(thandle_t self)
{
    int64_t size = 0;
    return static_cast<TiffFile*>(self)->_file.getSize(&size) == 0 ? toff_t(size) : 0;
}
