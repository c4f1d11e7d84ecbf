#include "dataSetFiles.h"

#include "fileSystem.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

dataSetFiles::~dataSetFiles()
{
    if (!_baseName.empty() && !_isKept) {
        // The TIFF file is the claim, and goes last.
        removeFile(_baseName + ".dcm");
        removeFile(_baseName + ".tif");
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
    const int file = open((baseName + ".tif").c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file < 0) {
        return errno;
    }
    close(file);
    _baseName = baseName;
    return 0;
}
