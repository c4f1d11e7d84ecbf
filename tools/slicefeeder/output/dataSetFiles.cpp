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
    const auto stateOf = [&](const char* extension) {
        struct stat info;
        return lstat((baseName + extension).c_str(), &info) == 0 ? EEXIST : errno;
    };
    const int tagState = stateOf(".dcm");
    if (tagState != ENOENT && stateOf(".tif") != EEXIST) {
        return tagState;
    }
    _claim = NewFile::create(baseName + ".tif", 0666, NewFile::Leftover::Empty);
    if (_claim < 0) {
        return errno;
    }
    _baseName = baseName;
    removeFile(baseName + ".dcm"); // of a run that was killed before the TIFF file had its content
    return 0;
}
