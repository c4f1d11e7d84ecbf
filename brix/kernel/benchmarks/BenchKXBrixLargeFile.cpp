// 2048 x 2048 x 640 16-bit voxels are saved, loaded and read back slice by slice through the modules. Then a second
// save is stopped half-way. Needs 12 GB on the disk.
//
//     tools/bench KXBrixLargeFile [FOLDER for the file]

#include "BrixNetwork.h"
#include "bxTimer.h"
#include "TestFiles.h"

#include <optional>

namespace {

// The "extent" string in main() repeats both numbers, so they have to change together.
constexpr int width = 2048;
constexpr int numSlices = 640;

/// The number after a key in one of the files that describe this process.
double readFigure(const char* file, const std::string& key)
{
    // stod() skips the blanks after the key and stops at the unit, so "VmHWM:  2048 kB" gives
    // 2048.
    const std::string text = contentOf(std::string("/proc/self/") + file);
    return std::stod(text.substr(text.find(key) + key.size()));
}

size_t countWrongVoxels(const Module& reader)
{
    std::vector<uint16_t> slice(size_t(width) * width);
    size_t count = 0;
    for (int z = 0; z < numSlices; ++z) {
        // Both corners belong to the box, hence width - 1. A failed read counts as one wrong
        // voxel, so it shows in the result whatever the buffer still holds.
        count += !reader.read(0, {{0, 0, z, 0, 0, 0}, {width - 1, width - 1, z, 0, 0, 0}}, bxImage::UInt16, &slice[0]);
        forEachVoxel({width, width, 1}, [&](const bxInt3& at) {
            // The largest value expected is 2047 + 3 * 2047 + 7 * 639 = 12661. That needs two
            // bytes, and since the smallest is 0, the loader's scaling leaves the values as they
            // are.
            count += slice[size_t(at.x + width * at.y)] != at.x + 3 * at.y + 7 * z;
        });
    }
    return count;
}

} // namespace

int main(int argc, char** argv)
{
    const std::string file = argc > 1 ? std::string(argv[1]) + "/large.brix" : scratchFile("large.brix");
    const Module source("TestFormula"), save("BrixVolumeSave"), load("BrixVolumeLoad"), reader("BrixVolumeToImage");
    source.set("extent", "2048 2048 640 1 1 1");
    save.connect("input0", source.field("output0"));
    save.set("filename", file);
    int numSteps = 0;
    // Static because the break check below is a plain function without captures. A timer that
    // exists means "stop", and its value is the time since then.
    static std::optional<bxTimer> sinceStop;
    const KXSensor progress(save.field("progress"), [&](void*) {
        // The count runs on over both saves. With about one step per slice, 960 is reached
        // half-way through the second.
        if (++numSteps == numSlices * 3 / 2) {
            sinceStop.emplace();
        }
    });
    KXHostSetBreakCheckCB(nullptr, [](void*, void**) { return int(sinceStop.has_value()); });

    save.touch("save");
    const double fileSize = double(std::filesystem::file_size(file));
    std::printf("%s s, %.2f GB, %d steps of progress\n", save.value("status").c_str(), fileSize / 1e9, numSteps);
    // It writes to the same name as the first save. The voxels compared below therefore also show
    // what a stopped save leaves there.
    save.touch("save");
    std::printf("second save: %s, %.2f s after the stop\n", save.value("status").c_str(), sinceStop->getValue());
    // Otherwise the break check would go on asking for a stop while the volume is read.
    sinceStop.reset();
    std::printf(
        "peak memory while saving %.0f MB, afterwards %.0f MB\n", readFigure("status", "VmHWM:") / 1024,
        readFigure("status", "VmRSS:") / 1024);
    // This begins a new peak.
    std::ofstream("/proc/self/clear_refs") << 5;

    load.set("filename", file);
    reader.readVolumeOf(load);
    const double readBefore = readFigure("io", "rchar:");
    const bxTimer reading;
    const size_t numWrong = countWrongVoxels(reader);
    // Rounds up to whole bricks of 29 voxels, which is the default node size of 32 less a padding
    // of 3: 2048 voxels need 71 bricks, 640 need 23. A brick with its padding has 32 * 32 * 32
    // voxels of two bytes, or 65536 bytes.
    const auto countLeaves = [](int voxels) { return (voxels + 28) / 29; };
    const double rowBytes = 65536.0 * countLeaves(width) * countLeaves(width);
    std::printf(
        "read and compared in %.1f s: %zu wrong voxels, %.3f times the bytes of the leaves\n", reading.getValue(),
        numWrong, (readFigure("io", "rchar:") - readBefore) / (rowBytes * countLeaves(numSlices)));

    const double numNodes = double(bxVolumeData::countValidNodes({width, width, numSlices}, bxInt3(29)));
    // The sum in brackets is in KB, so each node counts as one KB. The mark is only printed: wrong
    // voxels alone decide the exit code.
    std::printf(
        "peak memory while reading %.0f MB, mark %.0f MB\n", readFigure("status", "VmHWM:") / 1024,
        500 + (KXCacheGetMaxSizeKB() + rowBytes / 1024 + numNodes) / 1024 + 200);
    std::filesystem::remove(file);
    return numWrong > 0;
}
