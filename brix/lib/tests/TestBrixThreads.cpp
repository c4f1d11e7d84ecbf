// What scripts may do while a volume is being built. Run it in the preset tsan too.

#include "BrixFixtures.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

TEST(Threads, BuildWhileOthersReadAndClearTheCache)
{
    const auto before = countResources();
    {
        const CacheLimit limit(0);
        FormulaLoader shownLoader({30, 20, 25}, Voxels::Bytes);
        const bxVolumeDataPointer shown = buildVolume(shownLoader, 8, 1, scratchFile("shown.brix"));
        const auto readGradients = [&] {
            const bxImagePointer image = shown->createGradientImage(shown->getSize());
            EXPECT_TRUE(shown->readSubImage(shown->getMaxDepth(), shown->getValidRegion(), *image, 0, 0, true));
            return image;
        };
        const bxImagePointer expected = readGradients();

        // The loader lets no slice pass until the reader has been at work, so the two do overlap.
        std::atomic<bool> isBuilt{false};
        std::atomic<int> numReads{0};
        FormulaLoader loader({50, 40, 45}, Voxels::Words, 2);
        loader.formula = [](const bxInt3& at, int t, int) {
            return at.x < 20 ? at.y / 20 : noiseAt(at.x, at.y, at.z, t);
        };
        loader.afterSlice = [&, caller = std::this_thread::get_id(), numSlices = 0]() mutable {
            for (++numSlices; numReads < numSlices / 4;) {
                std::this_thread::yield();
            }
            return std::this_thread::get_id() == caller;
        };

        std::thread reader([&] {
            for (; !isBuilt; ++numReads) {
                EXPECT_TRUE(holdsVoxelsOf(*shown, shownLoader));
                EXPECT_EQ(
                    0u, countDifferences(*readGradients(), [&](const bxInt3& at) { return voxelOf(*expected, at); }));
                bxVolumeDataCacheManager::self()->clear();
            }
        });
        std::thread clearer([&] {
            while (!isBuilt) {
                bxVolumeDataCacheManager::self()->clear();
                std::this_thread::yield();
            }
        });
        const bxVolumeDataPointer built = buildVolume(loader, 8, 3, scratchFile("built.brix"));
        EXPECT_TRUE(built && holdsVoxelsOf(*built, loader));
        isBuilt = true;
        reader.join();
        clearer.join();
        ASSERT_TRUE(built);

        // The coarser levels were computed from nodes that kept being dropped.
        loader.afterSlice = [] { return true; };
        const bxVolumeDataPointer calm = buildVolume(loader, 8, 3);
        const bxImagePointer root = calm->getOctree(1, 0)->getRoot()->getImage();
        EXPECT_EQ(0u, countDifferences(*built->getNodeImage(built->getOctree(1, 0)->getRoot()), [&](const bxInt3& at) {
                      return voxelOf(*root, at);
                  }));
    }
    EXPECT_EQ(countResources(), before);
}
