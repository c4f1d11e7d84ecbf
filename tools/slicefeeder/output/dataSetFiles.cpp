#include "dataSetFiles.h"

#include "fileSystem.h"
#include "NewFile.h"

#include <cerrno>

#include <sys/stat.h>
#include <unistd.h>

dataSetFiles::~dataSetFiles()
{
    if (!_baseName.empty() && !_isKept) {
        // The TIFF file is the claim, and goes last.
        removeFile(_baseName + ".dcm");
        removeFile(_baseName + ".tif");
    }
    if (_claim >= 0) {
        close(_claim);
    }
}

int dataSetFiles::claim(const std::string& baseName)
{
    struct stat info;
    if (lstat((baseName + ".dcm").c_str(), &info) == 0) {
        return EEXIST;
    }
    if (errno != ENOENT) {
        return errno;
    }
    _claim = NewFile::create(baseName + ".tif", 0666, NewFile::Leftover::Empty);
    if (_claim < 0) {
        return errno;
    }
    _baseName = baseName;
    return 0;
}
