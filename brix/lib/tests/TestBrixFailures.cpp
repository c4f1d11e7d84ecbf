// A build that fails gives null, leaves nothing behind, and spares the older file of its name.

#include "BrixFixtures.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>
#include <sys/syscall.h>

namespace {

/// Both count down; the call that finds 0 fails.
std::atomic<long> allocationsUntilFailure{-1};
std::atomic<long> syncsUntilFailure{-1};

bool isDue(std::atomic<long>& countdown)
{
    return countdown >= 0 && countdown-- == 0;
}

struct Failures : testing::Test
{
    Failures()
    {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        older = buildVolume(olderLoader, 4, 1, name);
        olderContent = contentOf(name);
        bxVolumeDataCacheManager::self()->clear();
        resources = countResources();
    }

    /// The error stream of a build that must fail.
    template <class Build> std::string expectFailure(Build build)
    {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(build());
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_EQ(std::count(message.begin(), message.end(), '\n'), 1) << message;
        expectNoTrace();
        return message;
    }

    void expectNoTrace()
    {
        EXPECT_EQ(countResources(), resources);
        EXPECT_TRUE(contentOf(name) == olderContent);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
    }

    const CacheLimit limit{0};
    const std::string folder = scratchFile("failures");
    const std::string name = folder + "/volume.brix";
    FormulaLoader loader{{9, 5, 14}, Voxels::RGB, 2};
    FormulaLoader olderLoader{{6, 6, 6}, Voxels::Bytes};
    bxVolumeDataPointer older;
    std::string olderContent;
    std::vector<uint64_t> resources;
};

} // namespace

// The libraries find these two before the system's.
extern "C" [[gnu::visibility("default")]] int fsync(int descriptor)
{
    return isDue(syncsUntilFailure) ? -1 : int(syscall(SYS_fsync, descriptor));
}

// Sanitizers bring a malloc of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
extern "C" void* __libc_malloc(size_t size);
extern "C" [[gnu::visibility("default")]] void* malloc(size_t size) noexcept
{
    return isDue(allocationsUntilFailure) ? nullptr : __libc_malloc(size);
}

TEST_F(Failures, AnyAllocation)
{
    loader = {{5, 3, 9}, Voxels::Bytes};
    loader.formula = [](const bxInt3& at, int, int) { return at.z < 4 ? at.x : 7; };
    for (const std::string& file : {std::string(), name}) {
        int numFailed = 0;
        for (bool hasFailedOne = true; hasFailedOne && !HasFailure(); ++numFailed) {
            testing::internal::CaptureStderr();
            allocationsUntilFailure = numFailed;
            bxVolumeDataPointer volume = buildVolume(loader, 4, 1, file);
            hasFailedOne = allocationsUntilFailure.exchange(-1) < 0;
            EXPECT_EQ(testing::internal::GetCapturedStderr().empty(), bool(volume)) << numFailed;
            // The system's own functions get over some failures.
            if (volume) {
                EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
                volume = nullptr;
                olderContent = contentOf(name);
            } else {
                EXPECT_TRUE(hasFailedOne);
            }
            expectNoTrace();
        }
        EXPECT_GT(numFailed, 50);
    }
}
#endif

TEST_F(Failures, ALoaderAtAnySlice)
{
    for (const std::string& file : {std::string(), name}) {
        for (int failing = 0; failing < 2 * 14; ++failing) {
            loader.afterSlice = [rest = failing, failing]() mutable {
                return rest-- > 0 || (failing % 2 ? throw std::runtime_error("thrown") : false);
            };
            expectFailure([&] { return buildVolume(loader, 4, 1, file); });
        }
    }
}

TEST_F(Failures, AFullDisk)
{
    const std::string other = scratchFile("complete.brix");
    ASSERT_TRUE(buildVolume(loader, 4, 1, other));
    const rlim_t size = std::filesystem::file_size(other);
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    for (rlim_t room = size - 1; room > 500; room -= std::min<rlim_t>(room / 2, 1700)) {
        const rlimit small{room, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        expectFailure([&] { return buildVolume(loader, 4, 1, name); });
        setrlimit(RLIMIT_FSIZE, &usual);
    }
}

TEST_F(Failures, ACrashBefore)
{
    std::ofstream(name + ".unfinished") << "half a volume";
    EXPECT_TRUE(buildVolume(loader, 4, 1, name));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

TEST_F(Failures, ADiskThatCannotSync)
{
    for (const int failing : {0, 1}) {
        syncsUntilFailure = failing;
        expectFailure([&] { return buildVolume(loader, 4, 1, name); });
    }
}

// By its name it runs first, when the process has no threads yet that the fork would lose.
TEST(FailuresDeathTest, AKillWhileWriting)
{
    const std::string name = scratchFile("killed.brix");
    FormulaLoader older({6, 6, 6}, Voxels::Bytes);
    FormulaLoader newer({9, 5, 30}, Voxels::Words);
    newer.afterSlice = [rest = 20]() mutable { return --rest > 0 || std::raise(SIGKILL); };
    EXPECT_EXIT(buildVolume(older, 4, 1, name) && buildVolume(newer, 4, 1, name), testing::KilledBySignal(SIGKILL), "");
    EXPECT_TRUE(holdsVoxelsOf(*bxLoadVolume(name), older));
    int numRefused = 0;
    for (const auto& entry : std::filesystem::directory_iterator(scratchFile(""))) {
        numRefused += entry.path().string().rfind(name, 0) == 0 && !bxLoadVolume(entry.path());
    }
    EXPECT_EQ(numRefused, 1);
}

TEST_F(Failures, SettingsAndSourcesThatCannotBeBuilt)
{
    const bxOctreeCreationSettings settings[] = {{bxInt3(4), 0}, {bxInt3(5), 3},         {bxInt3(254), 3},
                                                 {bxInt3(0), 1}, {bxInt3(INT32_MAX), 1}, {{4, 4, 6}, 1}};
    for (const bxOctreeCreationSettings& each : settings) {
        expectFailure([&] { return bxVolumeDataFactory().createVolume(loader, each, name); });
    }
    const std::pair<int, int> sizes[] = {{0, 2048}, {1, 0}, {3, 0}, {3, 5}, {4, 0}, {5, -1}};
    for (const auto& [axis, size] : sizes) {
        FormulaLoader changed = loader;
        changed.attributes.size[axis] = size;
        expectFailure([&] { return buildVolume(changed, 4, 1, name); });
    }
    for (const std::string& place : {folder, folder + "/no/such.brix", std::string("/dev/null")}) {
        expectFailure([&] { return buildVolume(loader, 4, 1, place); });
    }
    loader.attributes.numBytesPerChannel = 2;
    expectFailure([&] { return buildVolume(loader, 4, 1); });
    loader.attributes.dataType = bxImage::UInt16;
    expectFailure([&] { return buildVolume(loader, 4, 1); });
    loader.attributes.size[3] = 2;
    EXPECT_EQ(
        expectFailure([&] { return buildVolume(loader, 4, 1); }),
        "BRIX does not support datasets of c==2 color dimension\n");
}

/// Its bricks are as deep as they are wide, and a row of them is complete only after its last slice.
TEST_F(Failures, APictureWhoseBricksNoMemoryCanHold)
{
    struct Picture : FormulaLoader
    {
        Picture() : FormulaLoader({100000, 100000, 1}, Voxels::Bytes) {}
        bool loadBox(int, int, int, int, int, int, int, int, void*) override { return false; }
    } picture;
    for (const std::string& file : {std::string(), name}) {
        const std::string message = expectFailure([&] { return buildVolume(picture, 250, 5, file); });
        EXPECT_NE(message.find("of memory"), std::string::npos) << message;
    }
}

TEST_F(Failures, SlicesThatAreFedOutOfOrderOrNotAll)
{
    loader = {{9, 5, 14}, Voxels::Words, 2, 3};
    // Feeds slabs of up to three slices with t first, but for the slab with this number.
    const auto feed = [&](int skipped) -> bxVolumeDataPointer {
        bxVolumeDataFactory factory;
        bxVolumeDataPointer volume;
        EXPECT_TRUE(factory.setup(loader.attributes, bxInt3(2), 1, 1, 4, name));
        for (int number = 0; number < 6 * 5; ++number) {
            const int z = number % 5 * 3;
            const int t = number / 5 % 2;
            const int u = number / 10;
            if (z == 0) {
                factory.setTimePoint(t, u);
            }
            const bxImagePointer slab = factory.createSlabImage(std::min(3, 14 - z));
            loader.loadBox(0, 0, z, 9, 5, slab->getDepth(), t, u, slab->getDataPtr());
            if (number != skipped) {
                factory.queueSlab({0, 0, z, slab});
            }
            volume = z == 12 ? factory.finish() : volume;
        }
        return factory.closeCacheWriter() ? volume : nullptr;
    };
    for (const int skipped : {0, 7, 29}) {
        expectFailure([&] { return feed(skipped); });
    }
    const bxVolumeDataPointer volume = feed(-1);
    ASSERT_TRUE(volume);
    EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
}

TEST_F(Failures, ASuccessSparesVolumesThatReadTheOlderFile)
{
    const std::string link = scratchFile("link.brix");
    std::filesystem::create_symlink(name, link);
    std::filesystem::permissions(name, std::filesystem::perms(0640));
    ASSERT_TRUE(buildVolume(loader, 4, 1, link));
    EXPECT_TRUE(holdsVoxelsOf(*older, olderLoader));
    EXPECT_TRUE(holdsVoxelsOf(*bxLoadVolume(name), loader));
    EXPECT_EQ(std::filesystem::status(name).permissions(), std::filesystem::perms(0640));
}
