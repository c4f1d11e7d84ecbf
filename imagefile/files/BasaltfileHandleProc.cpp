#include "BasaltfileHandleProc.h"

#include <algorithm>

BasaltfileHandleProc::BasaltfileHandleProc(const Functions& functions, int accessMode) : _functions(functions)
{
    if ((accessMode == kBasaltaccessRead && functions.read) || (accessMode == kBasaltaccessWrite && functions.write)) {
        setAccessMode(accessMode);
    }
}

int BasaltfileHandleProc::open()
{
    if (getAccessMode() == 0 || (getStatus() != Closed && getStatus() != Good)) {
        return kBasalterrAccessDenied;
    }
    if (getStatus() == Good) {
        return 0;
    }
    const int error = _functions.open ? _functions.open(_functions.user) : 0;
    if (!error) {
        setStatus(Good);
    }
    return error;
}

int BasaltfileHandleProc::read(void* buffer, int count, int* done)
{
    int bytes = 0;
    int error = testRead();
    if (!error && (!buffer || count < 0)) {
        error = kBasalterrInvalidParameter;
    } else if (!error && (error = _functions.read(buffer, count, &bytes, _functions.user))) {
        setStatus(error == kBasalterrEndOfFile ? AtEnd : Failed);
    }
    if (done) {
        *done = std::max(0, std::min(bytes, count));
    }
    return error;
}

int BasaltfileHandleProc::write(const void* buffer, int count, int* done)
{
    int bytes = 0;
    int error = testWrite();
    if (!error && (!buffer || count < 0)) {
        error = kBasalterrInvalidParameter;
    } else if (!error && (error = _functions.write(buffer, count, &bytes, _functions.user))) {
        setStatus(Failed);
    }
    if (done) {
        *done = bytes;
    }
    return error;
}

int BasaltfileHandleProc::seek(int64_t offset, int origin)
{
    if (const int error = testSeek()) {
        return error;
    }
    if (origin < FromStart || origin > FromEnd) {
        return kBasalterrInvalidParameter;
    }
    const bool fits =
        origin == FromStart ? offset >= 0 && offset <= UINT32_MAX : offset >= INT32_MIN && offset <= INT32_MAX;
    if (!_functions.seek || !fits) {
        return kBasalterrSeekFailure;
    }
    const int error = _functions.seek(int(uint32_t(offset)), origin, _functions.user);
    if (!error) {
        setStatus(Good);
    }
    return error;
}

int BasaltfileHandleProc::tell(int64_t* position)
{
    if (!position) {
        return kBasalterrInvalidParameter;
    }
    if (const int error = testTell()) {
        return error;
    }
    if (!_functions.tell) {
        return kBasalterrTellFailure;
    }
    uint32_t now = 0;
    const int error = _functions.tell(&now, _functions.user);
    if (!error) {
        *position = now;
    }
    return error;
}

int BasaltfileHandleProc::close()
{
    if (const int error = BasaltfileHandleBase::close()) {
        return error;
    }
    return _functions.close ? _functions.close(_functions.user) : 0;
}
