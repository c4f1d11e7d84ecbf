/*
 * Holds what file handles have in common: transfers longer than an int can count, the size found
 * by seeking, and the access mode and status that decide which calls are allowed. The access mode
 * must be set before open(). close() clears it, so open() is refused until a mode is set again.
 */
#include "BasaltfileHandleBase.h"

#include <algorithm>

namespace {

/// Calls transfer(offset, count, done) with pieces that an int can count.
template <class Transfer> int64_t inPieces(int64_t count, const Transfer& transfer)
{
    int64_t all = 0;
    // Starts at 1 only to enter the loop. A short piece is followed by another try and a piece of
    // 0 ends it, so each transfer has to set `done`, even when it fails.
    for (int done = 1; all < count && done > 0; all += done) {
        transfer(all, int(std::min<int64_t>(count - all, 1 << 30)), &done);
    }
    return all;
}
} // namespace

int64_t BasaltfileHandleBase::readAll(void* buffer, int64_t count)
{
    return inPieces(count, [&](int64_t at, int size, int* done) { read(static_cast<char*>(buffer) + at, size, done); });
}

int64_t BasaltfileHandleBase::writeAll(const void* buffer, int64_t count)
{
    return inPieces(
        count, [&](int64_t at, int size, int* done) { write(static_cast<const char*>(buffer) + at, size, done); });
}

int BasaltfileHandleBase::open()
{
    // A handle that is at the end or has failed cannot be made good by opening it again.
    if (_accessMode == 0 || (_status != Closed && _status != Good)) {
        return kBasalterrAccessDenied;
    }
    _status = Good;
    return 0;
}

int BasaltfileHandleBase::getSize(int64_t* size)
{
    if (!size) {
        return kBasalterrInvalidParameter;
    }
    int64_t position = 0, end = 0;
    int error = tell(&position);
    if (!error) {
        error = seek(0, FromEnd);
    }
    if (!error) {
        error = tell(&end);
    }
    if (!error) {
        error = seek(position, FromStart);
    }
    // Set last, so an error leaves the caller's value as it was.
    if (!error) {
        *size = end;
    }
    return error;
}

int BasaltfileHandleBase::close()
{
    // A handle with an access mode can be closed even if it was never opened.
    if (_accessMode == 0 && _status == Closed) {
        return kBasalterrFileNotOpen;
    }
    _accessMode = 0;
    _status = Closed;
    return 0;
}

int BasaltfileHandleBase::testRead() const
{
    if (_accessMode == 0 || _status == Closed) {
        return kBasalterrFileNotOpen;
    }
    if (_accessMode != kBasaltaccessRead) {
        return kBasalterrNoReadAccess;
    }
    return _status == AtEnd ? kBasalterrEndOfFile : _status == Failed ? kBasalterrReadFailure : 0;
}

int BasaltfileHandleBase::testWrite() const
{
    if (_accessMode == 0 || _status == Closed) {
        return kBasalterrFileNotOpen;
    }
    if (_accessMode != kBasaltaccessWrite) {
        return kBasalterrNoWriteAccess;
    }
    // Being at the end stops a read but not a write.
    return _status == Failed ? kBasalterrWriteFailure : 0;
}

int BasaltfileHandleBase::testSeek() const
{
    if (_accessMode == 0 || _status == Closed) {
        return kBasalterrFileNotOpen;
    }
    // good() includes AtEnd, so a seek can lead away from the end.
    return good() ? 0 : kBasalterrSeekFailure;
}
