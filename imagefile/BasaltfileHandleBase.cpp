/*
 * Holds the state that file handles share: an access mode and a status, which the test methods
 * turn into error codes before an operation. Closing clears the access mode, and open refuses a
 * handle without one, so a closed handle can't be opened again.
 */
#include "BasaltfileHandleBase.h"

int BasaltfileHandleBase::open()
{
    if (_accessMode == 0 || (_status != Closed && _status != Good))
        return kBasalterrAccessDenied;
    _status = Good;
    return 0;
}

// Finds the size by seeking to the end and then returns to the old position. The result is written
// only if all steps succeed.
int BasaltfileHandleBase::getSize(int64_t* size)
{
    if (!size)
        return kBasalterrInvalidParameter;
    int64_t position = 0, end = 0;
    int error = tell(&position);
    if (!error)
        error = seek(0, FromEnd);
    if (!error)
        error = tell(&end);
    if (!error)
        error = seek(position, FromStart);
    if (!error)
        *size = end;
    return error;
}

int BasaltfileHandleBase::close()
{
    // A handle that was not opened yet still has its access mode and can be closed; a second close
    // gives an error.
    if (_accessMode == 0 && _status == Closed)
        return kBasalterrFileNotOpen;
    _accessMode = 0;
    _status = Closed;
    return 0;
}

int BasaltfileHandleBase::testRead() const
{
    if (_accessMode == 0 || _status == Closed)
        return kBasalterrFileNotOpen;
    if (_accessMode != kBasaltaccessRead)
        return kBasalterrNoReadAccess;
    return _status == AtEnd ? kBasalterrEndOfFile : _status == Failed ? kBasalterrReadFailure : 0;
}

int BasaltfileHandleBase::testWrite() const
{
    if (_accessMode == 0 || _status == Closed)
        return kBasalterrFileNotOpen;
    if (_accessMode != kBasaltaccessWrite)
        return kBasalterrNoWriteAccess;
    return _status == Failed ? kBasalterrWriteFailure : 0;
}

int BasaltfileHandleBase::testSeek() const
{
    if (_accessMode == 0 || _status == Closed)
        return kBasalterrFileNotOpen;
    return good() ? 0 : kBasalterrSeekFailure;
}
