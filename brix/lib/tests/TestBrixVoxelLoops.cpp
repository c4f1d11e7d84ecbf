// Each loop against a naive one. The large images are shared among threads, unless the program runs with
// BRIX_SINGLE_THREADED, as it also does.

#include "BrixFixtures.h"
#include "bxAsyncJobManager.h"
#include "bxImageConversions.h"
#include "bxImageFilter.h"
#include "bxImageResizer.h"
#include "bxImageStatistics.h"
#include "bxSystemInfo.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <set>

namespace {

const Voxels allVoxels[] = {Voxels::Bytes, Voxels::Words, Voxels::RGB};

// The formula gives a voxel as one 32-bit number, with the first channel of an RGB image in its
// low byte. RGB images hold four channels of 8 bits.
template <class Formula> bxImagePointer makeImage(Voxels voxels, const bxInt3& size, Formula formula)
{
    const bool hasWords = voxels == Voxels::Words;
    const bxImagePointer image = bxImage::create(
        voxels == Voxels::RGB ? 4 : 1, hasWords ? bxImage::UInt16 : bxImage::UInt8, size, 0, hasWords ? 65535 : 255);
    forEachVoxel(size, [&](const bxInt3& at) {
        const uint32_t voxel = formula(at);
        // Copies just the low 1, 2 or 4 bytes on a little-endian machine, so a formula may return
        // more bits than the voxel holds.
        std::memcpy(image->getPixel(at.x, at.y, at.z), &voxel, image->getNumBytesPerVoxel());
    });
    return image;
}

bxImagePointer makeNoise(Voxels voxels, const bxInt3& size)
{
    return makeImage(voxels, size, [](const bxInt3& at) { return noiseAt(at.x, at.y, at.z); });
}

// The values lie along x. maxValue replaces the limit set by makeImage, so a row of words also has
// a maximum of 255 unless the test passes another.
bxImagePointer makeRow(Voxels voxels, const std::vector<uint32_t>& values, int maxValue = 255)
{
    const bxImagePointer image =
        makeImage(voxels, {int(values.size()), 1, 1}, [&](const bxInt3& at) { return values[at.x]; });
    image->setMinMaxValue(0, maxValue);
    return image;
}

std::vector<uint32_t> valuesOf(const bxImage& image)
{
    std::vector<uint32_t> values;
    forEachVoxel(image.getSize(), [&](const bxInt3& at) { values.push_back(voxelOf(image, at)); });
    return values;
}

using Values = std::vector<uint32_t>;

/// One channel of the voxels of a box, sorted.
Values channelOfBlock(const bxImage& image, const bxInt3& start, const bxInt3& extent, int channel)
{
    Values values;
    forEachVoxel(extent, [&](const bxInt3& at) {
        const uint32_t voxel = voxelOf(image, start + at);
        // The shift binds tighter than the mask: channel 2 of 0x00100201 is 0x10. Images with one
        // channel ignore the channel number and keep all their bits.
        values.push_back(image.getNumChannels() == 1 ? voxel : voxel >> 8 * channel & 0xff);
    });
    std::sort(values.begin(), values.end());
    return values;
}

// The expected voxel of the half-sized image. Method 1 picks the value with the given rank from
// the sorted block, but only for one channel; all else is averaged.
uint32_t halveNaively(const bxImage& image, const bxInt3& at, int method, int rank)
{
    const bxInt3 size = image.getSize();
    const bool isInner = (size / 2 - at).smallest() > 0;
    // Where a full block of eight does not fit, each odd axis contributes a single voxel, even if
    // that axis itself is not at its end. For size (5, 5, 4), the voxel (0, 2, 0) covers only (0,
    // 4, 0) and (0, 4, 1).
    const bxInt3 extent = isInner ? bxInt3(2) : bxInt3(2 - size.x % 2, 2 - size.y % 2, 2 - size.z % 2);
    uint32_t result = 0;
    for (int channel = 0; channel < image.getNumChannels(); ++channel) {
        const Values values = channelOfBlock(image, at * 2, extent, channel);
        const double mean = std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
        if (image.getNumChannels() == 1 && method == 1) {
            // Ranks outside the block are clamped: -1 gives the smallest value, and rank 5 in a
            // border block of four values gives the largest.
            return values[std::clamp(rank, 0, int(values.size()) - 1)];
        }
        // Full blocks of one channel are cut off, the others rounded: a sum of 15 over eight
        // voxels gives 1 in a byte image, but 2 in a channel of an RGB image.
        result |= uint32_t(isInner && image.getNumChannels() == 1 ? mean : mean + 0.5) << 8 * channel;
    }
    return result;
}

// Returns the expected bytes of a gradient voxel before rounding: the direction in the first
// three, the magnitude in the last. All 26 neighbours of the voxel must lie in the image, and the
// slope must not be zero, as it is divided by its length.
std::array<double, 4> gradientNaively(const bxImage& image, const bxInt3& at, int method, const bxFloat3& voxelSize)
{
    // The fourth channel of RGB images is ignored. Method 0 takes the mean of the other three, the
    // other methods their sum, so the magnitude reaches its upper limit sooner there.
    const auto value = [&](const bxInt3& offset) {
        const uint32_t voxel = voxelOf(image, at + offset);
        const double sum = (voxel & 0xff) + (voxel >> 8 & 0xff) + (voxel >> 16 & 0xff);
        return image.getNumChannels() == 1 ? voxel : method == 0 ? sum / 3 : sum;
    };
    double slope[3] = {};
    forEachVoxel(bxInt3(3), [&](const bxInt3& corner) {
        const bxInt3 offset = corner - 1;
        const int distance = std::abs(offset.x) + std::abs(offset.y) + std::abs(offset.z);
        for (int axis = 0; axis < 3; ++axis) {
            // One weight per method, in the order Sobel, central and forward differences, so the
            // enumerators must keep the values 0, 1 and 2. Distance tells face (1), edge (2) and
            // corner (3) neighbours apart.
            const int weights[] = {
                (distance == 1   ? 6
                 : distance == 2 ? 3
                                 : 1) *
                    offset[axis],
                distance == 1 ? offset[axis] : 0, distance == 0 ? -1 : distance == 1 && offset[axis] == 1};
            slope[axis] += weights[method] * value(offset);
        }
    });
    for (int axis = 0; axis < 3; ++axis) {
        // The axis with the smallest spacing keeps its slope and the others shrink: spacings of
        // 0.5, 1 and 3 give factors of 1, 1/2 and 1/6.
        slope[axis] *= voxelSize.smallest() / voxelSize[axis];
    }
    // The magnitude adds the absolute slopes, while the direction below uses the Euclidean length.
    // 44 is the sum of the absolute Sobel weights of one axis: 2 * (6 + 4 * 3 + 4 * 1).
    const double magnitude =
        (std::abs(slope[0]) + std::abs(slope[1]) + std::abs(slope[2])) / image.getMaxValue() / (method == 0 ? 44 : 3);
    const double length = std::hypot(slope[0], slope[1], slope[2]);
    // Directions are cut off, so the middle of their byte is half a step less.
    return {
        127 * slope[0] / length + 127.5, 127 * slope[1] / length + 127.5, 127 * slope[2] / length + 127.5,
        std::clamp(255 * magnitude, 1.0, 255.0)};
}

// Runs a function on slabs of slices through the job manager. Several threads may call the
// function at once, so it must guard whatever it shares.
struct FunctionExecutor : bxAsyncJobExecutor
{
    explicit FunctionExecutor(std::function<void(const bxIntBox&)> newWork) : work(std::move(newWork)) {}

    void execute(const bxAsyncJob& job) override
    {
        // Each participant takes slabs from the shared range until none is left, so a fast thread
        // handles more of them.
        for (bxIntBox slab; job.range->next(slab);) {
            work(slab);
        }
    }

    void run(int numSlices, int thickness)
    {
        // The range is a local variable, so this relies on the manager's run returning only when
        // no thread uses it any more.
        bxAsyncJobRange range(1, 1, numSlices, thickness);
        bxAsyncJobManager::instance()->run(*this, {bxAsyncJob::Other, &range});
    }

    std::function<void(const bxIntBox&)> work;
};

} // namespace

TEST(Pool, SharesSlabsAmongAllParticipants)
{
    // At most four participants are expected, fewer on machines with fewer processors. The five
    // slabs below suffice to give each of them one.
    const size_t expected =
        std::getenv("BRIX_SINGLE_THREADED") ? 1 : std::min(bxSystemInfo::instance().getNumPhysicalProcessors(), 4);
    std::mutex mutex;
    std::condition_variable arrived;
    std::set<std::thread::id> threads;
    std::multiset<std::pair<int, int>> slabs;
    FunctionExecutor([&](const bxIntBox& slab) {
        std::unique_lock lock(mutex);
        threads.insert(std::this_thread::get_id());
        slabs.emplace(slab.min.z, slab.max.z);
        arrived.notify_all();
        // Holds every thread on its first slab until all have arrived; otherwise a quick one could
        // take all slabs alone. Waiting releases the mutex, and afterwards the condition stays
        // true, so later slabs pass at once. Should too few threads join, the test hangs here
        // rather than fails.
        arrived.wait(lock, [&] { return threads.size() >= expected; });
    }).run(18, 4);
    EXPECT_EQ(threads.size(), expected);
    // 18 slices in slabs of 4 leave a last slab of 2. The order of the slabs is open, but a
    // multiset would still show one handed out twice.
    EXPECT_EQ(slabs, (std::multiset<std::pair<int, int>>{{0, 4}, {4, 8}, {8, 12}, {12, 16}, {16, 18}}));
}

TEST(Pool, PassesExceptionsToTheCallerAndGoesOn)
{
    const auto caller = std::this_thread::get_id();
    const bool hasWorkers =
        !std::getenv("BRIX_SINGLE_THREADED") && bxSystemInfo::instance().getNumPhysicalProcessors() > 1;
    std::atomic<bool> hasThrown{false};
    FunctionExecutor thrower([&](const bxIntBox&) {
        // The caller waits until a worker is about to throw, so the exception has to cross from
        // another thread. Without workers the caller must throw itself and may not wait.
        while (hasWorkers && std::this_thread::get_id() == caller && !hasThrown) {
            std::this_thread::yield();
        }
        // The exchange lets exactly one thread throw, even if several get here together.
        if (!hasThrown.exchange(true)) {
            throw std::length_error("");
        }
    });
    EXPECT_THROW(thrower.run(100, 1), std::length_error);

    // The manager must still work after the exception, and also when a run is started from within
    // a slab of another: 20 outer slabs with 3 inner ones each make 60.
    std::atomic<int> count{0};
    FunctionExecutor([&](const bxIntBox&) {
        FunctionExecutor([&](const bxIntBox&) { ++count; }).run(3, 1);
    }).run(20, 1);
    EXPECT_EQ(count, 60);
}

TEST(Resizer, EqualsANaiveLoop)
{
    for (const Voxels voxels : allVoxels) {
        for (const bxInt3& size : {bxInt3(1), bxInt3(5, 4, 4), bxInt3(5, 5, 4), bxInt3(4, 6, 3), bxInt3(142, 42, 70)}) {
            const bxImagePointer image = makeNoise(voxels, size);
            for (int rank = -2; rank <= 8; ++rank) {
                // Rank -2 stands for averaging with method 0. The remaining ranks use method 1 and
                // go one beyond 0 to 7 on both sides to test the clamping.
                const int method = rank != -2;
                const bxImagePointer half = bxImageResizer().resize(*image, method, rank);
                ASSERT_EQ(half->getSize(), (size + 1) / 2);
                EXPECT_EQ(
                    0u,
                    countDifferences(*half, [&](const bxInt3& at) { return halveNaively(*image, at, method, rank); }))
                    << int(voxels) << ' ' << size.x << ' ' << rank;
            }
        }
    }
}

TEST(Statistics, TheErrorEqualsANaiveSum)
{
    const bxInt3 end(39, 70, 21);
    for (const Voxels voxels : allVoxels) {
        const bxImagePointer image = makeNoise(voxels, {42, 70, 30});
        double expected = 0;
        // Only full blocks count: with an end of (39, 70, 21), column 38 and slice 20 add nothing
        // to the sum, though they do count in the divisor.
        forEachVoxel(end / 2, [&](const bxInt3& block) {
            // Each slab of 8 slices is divided by its own number of voxels, and the results are
            // added up. Blocks 8 and 9 lie in the last slab, which starts at slice 16 and is 21 -
            // 16 = 5 deep.
            const int slabDepth = std::min(end.z - block.z / 4 * 8, 8);
            const double scale = voxels == Voxels::Bytes ? 256 : voxels == Voxels::Words ? 65536 : 6144;
            for (int channel = 0; channel < std::min(image->getNumChannels(), 3); ++channel) {
                const Values values = channelOfBlock(*image, block * 2, bxInt3(2), channel);
                // This is an integer division, so the mean is cut off before it becomes a double:
                // a sum of 15 gives 1.
                const double mean = std::accumulate(values.begin(), values.end(), 0u) / 8;
                for (const uint32_t value : values) {
                    expected += (mean - value) * (mean - value) / (scale * end.x * end.y * slabDepth);
                }
            }
        });
        // The end of 99 in y lies beyond the image and must act like its real end, 70.
        EXPECT_NEAR(bxImageStatistics().computeError(*image, {}, {end.x, 99, end.z}), expected, expected * 1e-6);

        image->fillImage(9);
        // All differences are zero here, yet the result must be a tiny positive number instead of
        // 0.
        const float flat = bxImageStatistics().computeError(*image, {}, end);
        EXPECT_TRUE(flat >= 1e-9f && flat <= 4.1e-9f) << flat;
    }
}

TEST(Statistics, GradientsEqualANaiveLoop)
{
    const bxFloat3 voxelSize(0.5f, 1, 3);
    const bxImagePointer gradients = makeNoise(Voxels::RGB, {37, 75, 19});
    for (const Voxels voxels : allVoxels) {
        // The image is one voxel larger on each side, so every gradient has all its neighbours.
        // Gradient voxel (0, 0, 0) belongs to image voxel (1, 1, 1).
        const bxImagePointer image = makeNoise(voxels, gradients->getSize() + 2);
        for (const auto method :
             {GradientMethodSobel, GradientMethodCentralDifferences, GradientMethodForwardDifferences}) {
            gradients->fillImage(1);
            // The end is inclusive here: row 73 is still computed, and only row 74 keeps the 1 it
            // was filled with. The ends of 99 are cut to the image.
            bxImageStatistics().computeGradients(*image, *gradients, {}, {99, 73, 99}, voxelSize, method);
            forEachVoxel(gradients->getSize(), [&](const bxInt3& at) {
                const auto expected =
                    at.y > 73 ? std::array{1.0, 0.0, 0.0, 0.0} : gradientNaively(*image, at + 1, method, voxelSize);
                for (int channel = 0; channel < 4; ++channel) {
                    // Half a step is the largest error of rounding or cutting off; the rest allows
                    // for float arithmetic. A failure leaves only the lambda, so the remaining
                    // voxels are still checked.
                    ASSERT_NEAR(voxelOf(*gradients, at) >> 8 * channel & 0xff, expected[channel], 0.501);
                }
            });
        }
    }
}

TEST(Statistics, GradientsPointUphillInTheWorld)
{
    // Has length 1, as 4 + 9 + 36 = 49, so it can be compared directly with the decoded direction.
    const double normal[] = {2 / 7.0, -3 / 7.0, 6 / 7.0};
    const bxFloat3 voxelSize(0.7f, 0.7f, 5);
    const bxImagePointer gradient = makeNoise(Voxels::RGB, bxInt3(1));
    for (const Voxels voxels : allVoxels) {
        // Steeper slopes lose less to rounding, but must fit the voxel: 10 + height stays between
        // 9.4 and about 19, so bytes reach at most 190.
        const double steepness = voxels == Voxels::Words ? 1000 : 10;
        const bxImagePointer slope = makeImage(voxels, bxInt3(3), [&](const bxInt3& at) {
            const double height =
                at.x * voxelSize.x * normal[0] + at.y * voxelSize.y * normal[1] + at.z * voxelSize.z * normal[2];
            // The factor repeats the grey value in the three colour channels.
            return uint32_t(std::lround(steepness * (10 + height))) * (voxels == Voxels::RGB ? 0x10101 : 1);
        });
        bxImageStatistics().computeGradients(*slope, *gradient, {}, {}, voxelSize, GradientMethodSobel);
        for (int axis = 0; axis < 3; ++axis) {
            const int component = voxelOf(*gradient, {}) >> 8 * axis & 0xff;
            EXPECT_NEAR((component - 127.5) / 127, normal[axis], 0.03) << int(voxels) << ' ' << axis;
        }
    }
}

TEST(Statistics, GradientsOfAStep)
{
    const bxImagePointer step =
        makeImage(Voxels::Bytes, {5, 3, 3}, [](const bxInt3& at) { return at.x > 2 ? 255 : 0; });
    const bxImagePointer gradients = makeNoise(Voxels::RGB, {3, 1, 1});
    const auto compute = [&](const bxImage& source, const bxFloat3& voxelSize) {
        gradients->fillImage(0);
        bxImageStatistics().computeGradients(
            source, *gradients, {}, bxInt3(9), voxelSize, GradientMethodCentralDifferences);
        return valuesOf(*gradients);
    };
    // The row is 0, 0, 0, 255, 255, and the gradients belong to x = 1 to 3. The first sees no
    // difference and gets a magnitude of 0. The others see 255, a third of which is 85, or 0x55.
    EXPECT_EQ(compute(*step, bxFloat3(1)), (Values{0x00808080, 0x558080ff, 0x558080ff}));
    // A voxel size of zero must act like one of equal spacings.
    EXPECT_EQ(compute(*step, bxFloat3(0)), compute(*step, bxFloat3(1)));
    // An image only one voxel high has no inner voxels, so the gradients keep the zeros they were
    // filled with.
    EXPECT_EQ(compute(*makeNoise(Voxels::Words, {3, 1, 1}), bxFloat3(1)), Values(3));
    // With a maximum of zero the magnitude must saturate at 0xff.
    step->setMinMaxValue(0, 0);
    EXPECT_EQ(compute(*step, bxFloat3(1))[1], 0xff8080ffu);
}

TEST(Statistics, ValuesFallIntoTheirBins)
{
    // Bytes are their own bins, whatever the maximum. Words are scaled down only if the maximum
    // exceeds 8 bits: for 4095 they are divided by 16, so 31 falls into bin 1 and 32 into bin 2,
    // while 4096 is held at 255. RGB voxels count by their highest byte.
    const struct
    {
        Voxels voxels;
        int maxValue;
        Values values;
        std::set<int> bins;
    } cases[] = {
        {Voxels::Bytes, 0, {1, 0, 255}, {0, 1, 255}},
        {Voxels::Words, 4095, {4095, 31, 32}, {1, 2, 255}},
        {Voxels::Words, 4095, {4096, 16}, {1, 255}},
        {Voxels::Words, 200, {200, 7, 9}, {7, 9, 200}},
        {Voxels::Words, 0, {1, 1}, {1}},
        {Voxels::RGB, 255, {0x05ffffff, 0x09000000}, {5, 9}}};
    for (const auto& each : cases) {
        bxValueSet set;
        bxComputeValueSet(*makeRow(each.voxels, each.values, each.maxValue), {}, bxInt3(9), set);
        for (int bin = 0; bin < 256; ++bin) {
            EXPECT_EQ(set.contains(bin), each.bins.count(bin)) << bin << " of " << each.values[0];
        }
    }

    // The last bin to be found lies in the last slice, and larger values lie outside the box.
    const bxImagePointer image = makeImage(Voxels::Bytes, bxInt3(6), [](const bxInt3& at) {
        return at.x == 0 || at.y == 5 ? 99 : at == bxInt3(5, 4, 5) ? 4 : 3 + at.x % 2 * 2;
    });
    bxValueSet set;
    uint16_t extremes[2];
    // Unlike for the gradients, the end is exclusive: row 5 with its 99s stays out, as does column
    // 0. Bin 4 comes from a single voxel, the last of the box.
    bxComputeValueSet(*image, {1, 0, 0}, {9, 5, 9}, set, &extremes[0], &extremes[1]);
    EXPECT_EQ(set.words, (std::array<uint32_t, 8>{0b111000}));
    EXPECT_TRUE(extremes[0] == 3 && extremes[1] == 5);
}

TEST(Statistics, HistogramsNeitherWrapNorOverrun)
{
    bxHistogram histogram(2);
    // One below the limit, so the three ones added next would wrap the counter.
    histogram.getBins()[1] = UINT32_MAX - 1;
    histogram.addImage(*makeRow(Voxels::Bytes, {0, 1, 1, 1, 3, 200}));
    histogram.addImage(*makeRow(Voxels::Words, {63, 128, 191, 256}));
    // Bytes are bin numbers here, with 3 and 200 both in the last bin. Words are scaled by their
    // maximum of 255, 64 values to a bin: 63 falls into bin 0, 128 and 191 into bin 2, and 256 is
    // held in bin 3.
    EXPECT_EQ(Values(histogram.getBins(), histogram.getBins() + 4), (Values{2, UINT32_MAX, 2, 3}));
}

TEST(Images, AreChargedToTheCacheUnlessBorrowed)
{
    const auto before = countResources();
    const auto used = [] { return bxVolumeDataCacheManager::self()->getUsedBytes(); };
    const uint64_t usedBefore = used();
    {
        const bxImagePointer image = makeNoise(Voxels::Words, bxInt3(4));
        // 64 voxels of 2 bytes each.
        EXPECT_EQ(used(), usedBefore + 128);
        const bxImagePointer copy = bxImage::alloc();
        ASSERT_TRUE(copy->cloneFromImage(*image->clone()));
        EXPECT_TRUE(copy->hasSameFormat(*image));
        EXPECT_EQ(valuesOf(*copy), valuesOf(*image));
        // The copy now borrows the pixels of the image and gives up its own, so just the 128 bytes
        // of the image remain charged. It is declared after the image and hence released before
        // it.
        ASSERT_TRUE(copy->setup(image->getDataPtr(), 1, bxImage::UInt16, 4, 4, 4));
        EXPECT_EQ(used(), usedBefore + 128);

        testing::internal::CaptureStderr();
        EXPECT_FALSE(copy->setup(1, 9, 4, 4, 4));
        EXPECT_FALSE(copy->setup(1, 1, 0, 4, 4));
        // Two negative sides give a positive product, so checking the product alone would not do.
        // The next size, 2^92 bytes, overflows 64 bits. Only the unknown datatype prints a
        // message.
        EXPECT_FALSE(copy->setup(1, 1, -4, -4, 4));
        EXPECT_FALSE(copy->setup(4, 1, 1 << 30, 1 << 30, 1 << 30));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "BRIX unsupported datatype: 9\n");
    }
    EXPECT_EQ(countResources(), before);
}

TEST(Images, ResultsThatDoNotFitSaturate)
{
    const bxImagePointer words = makeRow(Voxels::Words, {0, 1, 0x0fff, 0x1000}, 0x0fff);
    // 0x1000 would become 0x10000 and stops at 0xfff0, the largest 16-bit value whose low four
    // bits are clear. A shift by 16 leaves no such value but 0, so anything else becomes 0xffff.
    EXPECT_EQ(valuesOf(*words->cloneAndShiftImageLeft(4)), (Values{0, 0x10, 0xfff0, 0xfff0}));
    EXPECT_EQ(valuesOf(*words->cloneAndShiftImageLeft(16)), (Values{0, 0xffff, 0xffff, 0xffff}));

    const bxImagePointer bytes = bxImage::alloc();
    bxConvertTo8Bit(*bytes, *makeRow(Voxels::Words, {0, 1, 2, 3}, 3));
    // The factor is 128, so 2 would give 256 and is held at 255.
    EXPECT_EQ(valuesOf(*bytes), (Values{0, 128, 255, 255}));

    bxScaleFilter scale;
    scale.setScale(16.5f);
    scale.apply(*words);
    EXPECT_EQ(valuesOf(*words), (Values{0, 17, 65535, 65535}));
    EXPECT_FALSE(scale.apply(*words, *bytes));
    const bxImagePointer color = makeRow(Voxels::RGB, {0x00100201});
    scale.apply(*color);
    // Each channel is scaled and held by itself: 1 gives 16.5, rounded to 0x11, 2 gives 33, and 16
    // would give 264.
    EXPECT_EQ(voxelOf(*color, {}), 0x00ff2111u);

    bxClampFilter clamp(-1, -1);
    bytes->setMinMaxValue(10, 200);
    // With limits of -1 the filter takes them from the first image it is applied to and keeps
    // them: the words are then cut to 10 and 200 too, although their own maximum is 0x0fff. The
    // order of the two calls matters.
    clamp.apply(*bytes);
    clamp.apply(*words);
    EXPECT_EQ(valuesOf(*bytes), (Values{10, 128, 200, 200}));
    EXPECT_EQ(valuesOf(*words), (Values{10, 17, 200, 200}));
}

TEST(Conversions, CopyClearAndPermute)
{
    for (const Voxels voxels : allVoxels) {
        const bxImagePointer source = makeNoise(voxels, {70, 7, 6});
        const bxImagePointer target = source->cloneAttributes();
        for (int width = 1; width < 35; ++width) {
            // A step of 0 repeats the same source voxel along that axis, and 2 skips every other
            // one. The farthest column read is 1 + 33 * 2 = 67, still inside the 70.
            for (const bxInt3& step : {bxInt3(1), bxInt3(0, 1, 1), bxInt3(1, 0, 2), bxInt3(2, 2, 0)}) {
                const bxIntBox box(3, 2, 1, 3 + width, 5, 3);
                target->fillImage(7);
                bxCopySubImage(*target, *source, {1, 1, 2}, step, box.min, box.max);
                bxClearSubImage(*target, {60, 6, 5}, {61, 7, 6});
                ASSERT_EQ(0u, countDifferences(*target, [&](const bxInt3& at) {
                              const bool isInside = !box.intersection({at, at + 1}).isEmpty();
                              // Outside the box the fill value 7 must survive, except in the one
                              // voxel cleared above, where the comparison makes it 0.
                              return isInside ? voxelOf(*source, bxInt3(1, 1, 2) + (at - box.min) * step)
                                              : 7 * (at != bxInt3(60, 6, 5));
                          }));
            }
        }
        // Axis 1 turns y into the slice axis, axis 2 does so with x. Any voxel must be found again
        // under its permuted position, and an unknown axis gives a null pointer.
        const bxImagePointer alongY = bxPermuteImageAxes(*source, 1);
        const bxImagePointer alongX = bxPermuteImageAxes(*source, 2);
        EXPECT_EQ(
            0u, countDifferences(*source, [&](const bxInt3& at) { return voxelOf(*alongY, {at.x, at.z, at.y}); }));
        EXPECT_EQ(
            0u, countDifferences(*source, [&](const bxInt3& at) { return voxelOf(*alongX, {at.y, at.z, at.x}); }));
        EXPECT_FALSE(bxPermuteImageAxes(*source, 3));
    }
}

TEST(Conversions, JoinChannels)
{
    // The high hex digit tells the plane and the low one the column, so the results show where
    // each byte came from.
    const bxImagePointer planes =
        makeImage(Voxels::Bytes, {2, 1, 4}, [](const bxInt3& at) { return 16 * at.z + at.x; });
    const bxImagePointer color = makeRow(Voxels::RGB, {0, 0});
    const bxImagePointer words = makeRow(Voxels::Words, {0, 0});
    bxInterleaveLuminanceAlphaPlanes(*color, *planes);
    // Plane 0 is repeated in the three colours and plane 1 becomes the highest byte.
    EXPECT_EQ(valuesOf(*color), (Values{0x10000000, 0x11010101}));
    bxInterleaveRGBAPlanes(*color, *planes);
    EXPECT_EQ(valuesOf(*color), (Values{0x30201000, 0x31211101}));
    bxInterleaveBytePlanesTo16Bit(*words, *planes);
    EXPECT_EQ(valuesOf(*words), (Values{0x1000, 0x1101}));
    bxCombineChannels(*words, *makeRow(Voxels::Bytes, {5, 6}), *color);
    // The high byte comes from the row of bytes, the low one from the highest byte of the colour
    // voxel: 5 and 0x30 give 0x0530.
    EXPECT_EQ(valuesOf(*words), (Values{0x0530, 0x0631}));
    // Source and target are the same image. Voxel 1 receives the three colours of voxel 0, while
    // its highest byte becomes 0 instead of being copied or kept.
    bxCopySubImageRGB(*color, *color, {}, bxInt3(1), {1, 0, 0}, {2, 1, 1});
    EXPECT_EQ(valuesOf(*color), (Values{0x30201000, 0x00201000}));
}
