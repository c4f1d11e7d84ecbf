// Builds 2048 x 2048 x SLICES 16-bit voxels into a cache file with a cache of 500 MB, opens the file again and compares
// random boxes with their formula. 640 slices are 5 GiB and give a file of about 8 GB.
//
//     tools/bench BrixLargeFile [SLICES [FILE]]
//
// A file that was named is kept.

#include "BrixFixtures.h"
#include "bxTimer.h"
#include "TestFiles.h"

#include <random>
#include <sys/resource.h>

namespace {

constexpr int edge = 2048;
constexpr int nodeSize = 29;
constexpr int padSize = 3;
constexpr double megabyte = 1 << 20;

struct NoiseLoader : FormulaLoader
{
    using FormulaLoader::FormulaLoader;

    // Only z is used: each call writes one whole slice of 2048 x 2048 values, row by row, so the
    // buffer needs 8 MiB. A request for part of a slice, or for several, would not be served
    // rightly.
    bool loadBox(int, int, int z, int, int, int, int, int, void* buffer) override
    {
        uint16_t* next = static_cast<uint16_t*>(buffer);
        forEachVoxel({edge, edge, 1}, [&](const bxInt3& at) { *next++ = uint16_t(noiseAt(at.x, at.y, z)); });
        return true;
    }
};

bool compareBoxes(bxVolumeData& volume, const NoiseLoader& loader)
{
    const bxTimer timer;
    // A fixed seed gives the same boxes in each run.
    std::minstd_rand random(1);
    int numWrong = 0;
    int numFar = 0;
    for (int i = 0; i < 1000; ++i) {
        bxIntBox box;
        for (int axis = 0; axis < 3; ++axis) {
            box.min[axis] = int(random() % volume.getSize()[axis]);
            // A box is 1 to 100 voxels wide and is cut off at the volume's edge: from 2040 with 50
            // more, 2091 becomes 2048.
            box.max[axis] = std::min(box.min[axis] + 1 + int(random() % 100), volume.getSize()[axis]);
        }
        const bxImagePointer image = volume.createImage(box.getExtent());
        // A failed read or any number of differing voxels counts as one wrong box. The voxels are
        // compared only after a successful read.
        numWrong += !volume.readSubImage(volume.getMaxDepth(), box, *image) ||
                    countDifferences(*image, [&](const bxInt3& at) { return loader.getVoxel(box.min + at, 0, 0); });
        const bxRenderDataOctreeNode* const node = volume.getNodeAtLevel(volume.getMaxDepth(), box.min + 1);
        numFar += node && node->getData().getStoredImage().offset >> 32;
        // Without this, later boxes could be answered from memory instead of the file.
        bxVolumeDataCacheManager::self()->flush();
    }
    std::printf("1000 boxes in %.1f s, %d stored beyond 4 GiB: %d wrong\n", timer.getValue(), numFar, numWrong);
    return numWrong == 0;
}

} // namespace

int main(int argc, char** argv)
{
    const bxInt3 size(edge, edge, argc > 1 ? std::atoi(argv[1]) : 640);
    const std::string file = argc > 2 ? argv[2] : scratchFile("large.brix");
    const CacheLimit limit(500 << 20);
    NoiseLoader loader(size, Voxels::Words);

    bxTimer timer;
    if (!buildVolume(loader, nodeSize, padSize, file)) {
        return 1;
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // One layer of leaves: the integer division rounds up to 71 nodes along an edge, and 71 x 71 x
    // 32^3 x 2 bytes are about 315 MiB.
    const double leafRow = std::pow((edge + nodeSize - 1) / nodeSize, 2) * std::pow(nodeSize + padSize, 3) * 2;
    const double nodes = 1024.0 * double(bxVolumeData::countValidNodes(size, bxInt3(nodeSize)));
    // The mark adds up the 500 MB of cache, two layers of leaves, 1 KiB for each node and 100 MB
    // for the rest.
    std::printf(
        "built %.1f GiB into %.1f GB in %.1f s; peak memory %.0f MB (mark %.0f MB)\n",
        2.0 * edge * edge * size.z / (1 << 30), double(std::filesystem::file_size(file)) / 1e9, timer.getValue(),
        double(usage.ru_maxrss) / 1024, 500 + (2 * leafRow + nodes) / megabyte + 100);

    timer.reset();
    const bxVolumeDataPointer volume = bxLoadVolume(file);
    std::printf("opened in %.2f s\n", timer.getValue());
    return volume && compareBoxes(*volume, loader) ? 0 : 1;
}
