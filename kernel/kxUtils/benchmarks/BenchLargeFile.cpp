// Writes 3 GB in one call into the folder that is named, reads them back and compares: BenchLargeFile /tmp

#include "kxTimeCounter.h"
#include "kxUtilsAPI.h"

#include <cstdio>
#include <cstring>
#include <string>

int main(int argc, char** argv)
{
    const unsigned size = 3000000001u;
    const std::string name = std::string(argc > 1 ? argv[1] : "/tmp") + "/BenchLargeFile.data";
    auto* data = static_cast<unsigned*>(KXAlloc(size + 4, KX_MEMORY_FATAL_THROW));
    for (unsigned i = 0; i < size / 4 + 1; ++i) {
        data[i] = i * 2654435761u;
    }

    const kx::TimeCounter writing;
    const int code = KXFileWriteBinaryData(name.c_str(), data, size);
    std::printf(
        "written in %.1f s: %s, %lld bytes\n", writing.getRunningTimeInSeconds(), KXGetErrorCodeDescription(code),
        KXFileGetSizeFromName(name.c_str()));
    const kx::TimeCounter reading;
    void* back = KXFileReadAllAsBinary(name.c_str());
    const bool isSame = back && std::memcmp(back, data, size) == 0;
    std::printf("read in %.1f s: %s\n", reading.getRunningTimeInSeconds(), isSame ? "the same" : "DIFFERENT");
    KXFree(back);
    KXFree(data);
    KXremove(name.c_str());
    return code == KX_OK && isSame ? 0 : 1;
}
