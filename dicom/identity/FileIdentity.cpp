#include "FileIdentity.h"

#include <algorithm>

#include <sys/stat.h>

namespace {

std::array<int64_t, 7> stateFrom(int result, const struct stat& info)
{
    if (result != 0 || !S_ISREG(info.st_mode)) {
        return {};
    }
    return {int64_t(info.st_dev), int64_t(info.st_ino), info.st_size,        info.st_mtim.tv_sec,
            info.st_mtim.tv_nsec, info.st_ctim.tv_sec,  info.st_ctim.tv_nsec};
}

} // namespace

FileIdentity::FileIdentity(const std::string& path)
{
    struct stat info;
    const int result = stat(path.c_str(), &info);
    _state = stateFrom(result, info);
}

FileIdentity::FileIdentity(int descriptor)
{
    struct stat info;
    const int result = fstat(descriptor, &info);
    _state = stateFrom(result, info);
}

int64_t FileIdentity::changeTime() const
{
    return std::max(_state[3], _state[5]);
}
