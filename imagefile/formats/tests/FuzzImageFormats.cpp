// Feeds damaged files to the readers of all formats, and takes everything from those that they accept.
//
//     cmake --preset fuzz && ninja -C build/fuzz FuzzImageFormats
//     build/fuzz/fuzzers/FuzzImageFormats -max_total_time=600 FOLDER
//
// The folder starts with small files of one format; tests/data beside this file has them for JPEG 2000.

#include "ImageFiles.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/oflog/oflog.h"

#include <functional>
#include <numeric>

#include <sys/mman.h>
#include <unistd.h>

namespace {

void readTags(Basalthandle image, int depth)
{
    int count = 0;
    if (depth > 4 || BasaltreadImageTagDir(image, 0, &count, nullptr) != 0) {
        return;
    }
    std::vector<BasalttagDirEntry> entries(static_cast<size_t>(count));
    BasaltreadImageTagDir(image, count, nullptr, entries.data());
    for (const BasalttagDirEntry& entry : entries) {
        const char* const data = static_cast<const char*>(entry.data);
        const std::vector<char> copy(data, data + (data ? entry.count * (entry.bits / 8) : 0));
        int whole[5];
        float real[5];
        char text[21];
        BasaltgetTagDataAsInt(image, entry.tag, 5, &count, whole);
        BasaltgetTagDataAsFloat(image, entry.tag, 5, &count, real);
        BasaltgetTagDataAsString(image, entry.tag, sizeof text, &count, text);
        Basalthandle item = nullptr;
        if (entry.moduleValue > 0 && BasaltnewChildImageRead(&item, image, entry.tag, entry.moduleValue - 1) == 0) {
            readTags(item, depth + 1);
            BasaltendImageRead(item);
        }
    }
}
} // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    loadImageFormats();
    OFLog::configure(OFLogger::OFF_LOG_LEVEL);
    if (BasaltgetAllModules(0, nullptr) < 3) {
        abort();
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const int file = memfd_create("fuzz", 0);
    static const std::string name = "/proc/self/fd/" + std::to_string(file);
    if (ftruncate(file, off_t(size)) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) {
        abort();
    }

    const OpenImage image(name, kBasaltfmtFlagReadDirectory);
    if (BasaltisFailure(image.result)) {
        if (!BasaltgetErrorString(image.result)) {
            abort();
        }
        readTags(OpenImage(name, kBasaltfmtFlagNoImage).image, 0);
        return 0;
    }
    readTags(image.image, 0);
    const std::vector<int> extents = image.size();
    std::vector<unsigned char> samples;
    if (std::accumulate(extents.begin(), extents.end(), 1.0, std::multiplies<>()) < 4e6) {
        image.read(samples);
    }
    return 0;
}
