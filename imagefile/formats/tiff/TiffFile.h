#pragma once

#include "BasaltfileHandleBase.h"

#include <map>
#include <string>

#include <tiffio.h>

/// A TIFF file over a file handle. Its complaints go nowhere; the calls say that something failed.
class TiffFile
{
public:
    /// Modes as libtiff has them.
    TiffFile(BasaltfileHandleBase& file, const char* mode);
    TiffFile(const TiffFile&) = delete;
    TiffFile& operator=(const TiffFile&) = delete;
    ~TiffFile();

    /// Null when it is no TIFF file.
    TIFF* get() const { return _tiff; }
    BasaltfileHandleBase& handle() const { return _file; }
    /// Finishes a page that was written.
    bool writeDirectory();
    /// The code of a call that failed: that of the file, or that the format is bad.
    int error() const;

private:
    static tmsize_t readProc(thandle_t self, void* buffer, tmsize_t size);
    static tmsize_t writeProc(thandle_t self, void* buffer, tmsize_t size);
    static toff_t seekProc(thandle_t self, toff_t offset, int origin);
    static toff_t sizeProc(thandle_t self);
    static int closeProc(thandle_t) { return 0; }
    tmsize_t readWritten(void* buffer, tmsize_t size);

    BasaltfileHandleBase& _file;
    TIFF* _tiff = nullptr;
    /// What was written as directories. libtiff reads them again to chain them, which the file itself cannot do.
    std::map<int64_t, std::string> _directories;
    bool _isDirectory = true;
};
