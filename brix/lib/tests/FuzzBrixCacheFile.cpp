// Opens damaged cache files and reads all their nodes.
//
//     cmake --preset fuzz && ninja -C build/fuzz FuzzBrixCacheFile
//     build/fuzz/fuzzers/FuzzBrixCacheFile -make-seeds=FOLDER
//     build/fuzz/fuzzers/FuzzBrixCacheFile -max_total_time=600 -close_fd_mask=2 FOLDER

#include "BrixFixtures.h"
#include "bxNodeVisitors.h"
#include "TestFiles.h"

#include <sys/mman.h>

namespace {

// The text header is never read. So the fuzzer's data begin behind it, and none of its changes is wasted.
constexpr int textSize = bxCacheFileHeader::fileOffset;

// Writes six small valid files. Odd numbers have two time points, and number % 3 / 2 is 1 for the
// numbers 2 and 5, so only these have two u points.
void makeSeeds(const std::string& folder)
{
    std::filesystem::create_directories(folder);
    int number = 0;
    for (const Voxels voxels : {Voxels::Bytes, Voxels::Words, Voxels::RGB}) {
        for (const bxInt3& size : {bxInt3(1), bxInt3(5, 2, 3)}) {
            FormulaLoader loader(size, voxels, 1 + number % 2, 1 + number % 3 / 2);
            loader.attributes.maxValue = 15;
            // From x = 2 on all voxels are 3, which gives the wider volume uniform nodes beside
            // noisy ones.
            loader.formula = [](const bxInt3& at, int t, int) { return at.x > 1 ? 3 : noiseAt(at.x, at.y, at.z, t); };
            buildVolume(loader, 2, 1, scratchFile("seed"));
            std::ofstream(folder + "/seed" + std::to_string(number++))
                << contentOf(scratchFile("seed")).substr(textSize);
        }
    }
}

void readTree(bxVolumeData& volume, int t, int u)
{
    for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(volume.getOctree(t, u)->getRoot()).nodes) {
        volume.getLoader()->loadNodeData(node, true, true);
        bxVolumeDataCacheManager::self()->clear();
    }
    // A fixed small image bounds its memory, however large an extent the header claims.
    const bxImagePointer voxels = volume.createImage(5);
    for (int depth = 0; depth <= volume.getMaxDepth(); ++depth) {
        volume.readSubImage(depth, volume.getValidRegion(), *voxels, t, u);
    }
    if (volume.getNodeSize().x < 16) {
        volume.readSubImage(0, volume.getValidRegion(), *volume.createGradientImage(bxInt3(5)), t, u, true);
    }
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    const std::string option = "-make-seeds=";
    // Making seeds ends the process before any fuzzing starts; other command lines pass through
    // untouched.
    if (*argc == 2 && std::string((*argv)[1]).rfind(option, 0) == 0) {
        makeSeeds((*argv)[1] + option.size());
        std::exit(0);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // One file in memory serves all runs: it is created once, and its path under /proc opens it
    // again without touching a disk.
    static const std::string name = "/proc/self/fd/" + std::to_string(memfd_create("fuzz", 0));
    bxLargeFile file(name, bxLargeFile::Create);
    file.seek(textSize);
    file.write(data, size);

    if (const bxVolumeDataPointer volume = bxLoadVolume(name)) {
        // Only a loop over the time points: x stands for t and y for u.
        forEachVoxel({volume->getSize().t, volume->getSize().u, 1}, [&](const bxInt3& point) {
            readTree(*volume, point.x, point.y);
        });
    }
    // The volume is gone by now, so bytes still counted in the cache are a leak. The abort makes
    // the fuzzer report the input.
    if (bxVolumeDataCacheManager::self()->getUsedBytes() != 0) {
        std::abort();
    }
    return 0;
}
