#include "FileIdentity.h"

#include <algorithm>

#include <sys/stat.h>

FileIdentity::FileIdentity(const std::string& path)
{
    struct stat info;
    if (stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode)) {
        _state = {info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec, info.st_ctim.tv_sec, info.st_ctim.tv_nsec};
    }
}

int64_t FileIdentity::changeTime() const
{
    return std::max(_state[1], _state[3]);
}
