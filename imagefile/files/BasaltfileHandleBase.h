#pragma once

#include "BasaltbaseClass.h"

/// The file that a format module reads or writes, whatever lies behind it.
class BASALT_EXPORT BasaltfileHandleBase : public BasaltbaseClass
{
public:
    enum Status { Closed = 0, Good = 1, AtEnd = 2, Failed = 3 };
    enum Origin { FromStart = 0, FromCurrent = 1, FromEnd = 2 };

    BasaltfileHandleBase() : BasaltbaseClass(FileHandle) {}
    BasaltfileHandleBase(const BasaltfileHandleBase&) = delete;
    BasaltfileHandleBase& operator=(const BasaltfileHandleBase&) = delete;

    virtual int open();
    /// `done` may be null. Less than `count` bytes are an error: 501 at the end of the file, else 502.
    virtual int read(void* buffer, int count, int* done) = 0;
    virtual int write(const void* buffer, int count, int* done) = 0;
    /// Also leaves the end of the file behind.
    virtual int seek(int64_t offset, int origin) = 0;
    virtual int tell(int64_t* position) = 0;
    /// Keeps the position.
    virtual int getSize(int64_t* size);
    /// For good.
    virtual int close();

    /// Of any length. They give how many bytes it were; the status tells why not all.
    int64_t readAll(void* buffer, int64_t count);
    int64_t writeAll(const void* buffer, int64_t count);

    bool good() const { return _accessMode && (_status == Good || _status == AtEnd); }
    bool eof() const { return _accessMode && _status == AtEnd; }
    int getStatus() const { return _status; }
    int getAccessMode() const { return _accessMode; }
    /// What was written is of no use: a named file keeps what it had before.
    void fail() { _status = Failed; }
    /// While an image lacks blocks, closing a named file does not replace one that was there before.
    void setIncomplete(bool isIncomplete) { _isIncomplete = isIncomplete; }

protected:
    bool isIncomplete() const { return _isIncomplete; }
    void setStatus(int status) { _status = status; }
    void setAccessMode(int mode) { _accessMode = mode; }
    int testRead() const;
    int testWrite() const;
    int testSeek() const;
    int testTell() const { return testSeek(); }

private:
    int _accessMode = 0;
    int _status = Closed;
    bool _isIncomplete = false;
};
