#include "kxBaseOp.h"
#include "kxErrorOutput.h"
#include "KXHandles.h"
#include "kxHost.h"
#include "kxSystemInfo.h"
#include "kxValueCast.h"

#include <cstring>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <limits>
#include <malloc.h>
#include <memory>
#include <mutex>
#include <numeric>
#include <random>
#include <set>
#include <stdexcept>
#include <thread>

namespace {
uint64_t freeMemory = UINT64_MAX;
} // namespace

uint64_t kx::SystemInfo::getFreeMemory()
{
    return freeMemory;
}

namespace {

using kx::ImageVector;
using kx::SubImgBox;

double formula(const ImageVector& at, double offset = 0)
{
    return double(ImageVector::dot(at, {1, 3, 7, 11, 13, 17})) + offset;
}

bool isInside(const ImageVector& at, const ImageVector& extent)
{
    return ImageVector::componentMin(at, ImageVector(0)) == ImageVector(0) &&
           ImageVector::componentMin(at, extent + -1) == at;
}

template <class T>
std::vector<T> tile(void* output, const ImageVector& start, const ImageVector& extent, int type, int expected = 0)
{
    std::vector<T> voxels(size_t(extent.componentProduct()), T(99));
    void* buffer = voxels.data();
    EXPECT_EQ(
        KXImageGetTile6D(
            output, &buffer, int(start.x), int(start.y), int(start.z), int(start.c), int(start.t), int(start.u),
            int(extent.x), int(extent.y), int(extent.z), int(extent.c), int(extent.t), int(extent.u), type),
        expected);
    return voxels;
}

/// As modules ask: voxels outside the image are 0.
std::vector<float> moduleTile(const KXModuleHandle& module, const ImageVector& start, const ImageVector& extent)
{
    std::vector<float> voxels(size_t(extent.componentProduct()), 99.f);
    void* buffer = voxels.data();
    auto* const op = static_cast<kx::BaseOp*>(static_cast<kx::Base*>(module.get()));
    EXPECT_EQ(kx::BaseOp::getTile(op, 0, {start, start + extent + -1}, 6, &buffer), 0);
    return voxels;
}

double voxel(void* output, int x = 0, int y = 0, int z = 0)
{
    return tile<double>(output, {x, y, z, 0, 0, 0}, ImageVector(1), 7)[0];
}

template <class Visit> void forEachVoxel(const ImageVector& start, const ImageVector& extent, Visit visit)
{
    ImageVector at;
    size_t index = 0;
    for (at.u = 0; at.u < extent.u; ++at.u) {
        for (at.t = 0; at.t < extent.t; ++at.t) {
            for (at.c = 0; at.c < extent.c; ++at.c) {
                for (at.z = 0; at.z < extent.z; ++at.z) {
                    for (at.y = 0; at.y < extent.y; ++at.y) {
                        for (at.x = 0; at.x < extent.x; ++at.x) {
                            visit(start + at, index++);
                        }
                    }
                }
            }
        }
    }
}

/// Restores the cache limit.
struct CacheLimit
{
    explicit CacheLimit(int kb) : former(KXCacheGetMaxSizeKB()) { KXCacheSetMaxSizeKB(kb); }
    ~CacheLimit() { KXCacheSetMaxSizeKB(former); }
    int former;
};

/// What a host does during a computation. Asked at once and often.
struct HostBreak
{
    explicit HostBreak(std::function<bool()> act) : _act(std::move(act))
    {
        KXHostSetBreakCheckCB(this, [](void* self, void**) -> int { return static_cast<HostBreak*>(self)->_act(); });
    }
    ~HostBreak() { KXHostSetBreakCheckCB(nullptr, nullptr); }
    std::function<bool()> _act;
};

/// Hands on its input, but takes its time: every page of it gives the host a chance.
class Slow : public kx::BaseOp
{
public:
    explicit Slow(int threads) : BaseOp(1, 1) { setThreadSupport(threads); }
    void calcOutSubImage(kx::SubImg* out, int output, kx::SubImg* in) override
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(wait.load()));
        ++pages;
        if (asksHost && shouldTerminate()) {
            return;
        }
        BaseOp::calcOutSubImage(out, output, in);
    }
    std::atomic<int> wait{75};
    bool asksHost = false;
    std::atomic<int> pages{0};
};

} // namespace

TEST(KXImages, anyPagingTypeAndBoxGivesTheSamePicture)
{
    const ImageVector extent(19, 11, 5, 2, 2, 2);
    const ImageVector pageExtents[] = {
        {19, 11, 5, 2, 2, 2}, {8, 8, 1, 1, 1, 1}, {7, 20, 2, 1, 2, 1}, {1, 1, 1, 1, 1, 1}, {32, 4, 3, 2, 1, 3}};
    const std::pair<ImageVector, ImageVector> boxes[] = {
        {ImageVector(0), extent},
        {{5, 3, 1, 0, 1, 0}, {9, 6, 3, 2, 1, 2}},
        {{-3, 2, -1, 0, 0, 1}, {30, 3, 4, 1, 1, 1}},
        {{18, 10, 4, 1, 1, 1}, ImageVector(1)},
        {{100, 0, 0, 0, 0, 0}, {4, 2, 1, 1, 1, 1}},
    };
    KXModuleHandle source("TestFormula"), filter("TestSmooth"), scale("TestScale");
    source.set("extent", "19 11 5 2 2 2");
    KXFieldConnectFrom(filter.field("input0"), source.field("output0"));
    KXFieldConnectFrom(scale.field("input0"), filter.field("output0"));
    for (int type : {1, 2, 4, 6, 7, 9, 13}) {
        KXSetMaxNumThreads(type % 2 ? 1 : 3);
        source.set("dataType", KXNameFromDataType(type));
        for (const ImageVector& pageExtent : pageExtents) {
            source.set("pageExtent", pageExtent.print("", " ", ""));
            for (const auto& [start, size] : boxes) {
                const std::vector<float> voxels = moduleTile(scale, start, size);
                forEachVoxel(start, size, [&](const ImageVector& at, size_t i) {
                    double expected = 0;
                    if (isInside(at, extent)) {
                        // The smoothing filter sees 0 beyond the image.
                        double sum = 0;
                        for (KXint64 x = -1; x <= 1; ++x) {
                            if (isInside(at + ImageVector(x, 0, 0, 0, 0, 0), extent)) {
                                sum += type == 1 ? std::min(formula(at) + double(x), 255.0) : formula(at) + double(x);
                            }
                        }
                        expected = KXIsFloatType(type) || type == 13 ? sum / 3 : double(KXint64(sum / 3));
                    }
                    ASSERT_FLOAT_EQ(voxels[i], float(expected))
                        << KXNameFromDataType(type) << pageExtent.print(" (", ",", ")") << at.print(" at (", ",", ")");
                });
            }
        }
    }
    KXSetMaxNumThreads(1);
}

TEST(KXImages, valuesAreMappedAndCutAlikeForAllPairsOfTypes)
{
    KXModuleHandle source("TestFormula");
    source.set("extent", "40 1 1 1 1 1");
    for (int from = 0; from < KXNumDataTypes; ++from) {
        for (const double offset : {0.0, -20.0, 100.0, 250.0, 32750.0, 65520.0, 2147483640.0, -2147483660.0}) {
            source.set("dataType", KXNameFromDataType(from));
            source.set("offset", std::to_string(offset));
            const std::vector<double> values =
                tile<double>(source.field("output0"), ImageVector(0), {40, 1, 1, 1, 1, 1}, 7);
            for (int to = 0; to < KXNumDataTypes; ++to) {
                std::vector<char> voxels(size_t(40 * KXSizeOf(to)));
                void* buffer = voxels.data();
                ASSERT_EQ(
                    KXImageGetScaledTile3D(source.field("output0"), &buffer, 0, 0, 0, 40, 1, 1, to, 0, 10, 5, -15), 0);
                for (size_t i = 0; i < 40; ++i) {
                    std::vector<char> expected(size_t(KXSizeOf(to)));
                    KXTypeInfosTable[to].fromDouble(values[i] * -2 + 5, expected.data());
                    const void* voxel = voxels.data() + i * expected.size();
                    ASSERT_EQ(KXTypeInfosTable[to].toDouble(voxel), KXTypeInfosTable[to].toDouble(expected.data()))
                        << KXNameFromDataType(from) << " to " << KXNameFromDataType(to) << ": " << values[i];
                }
            }
        }
    }
    EXPECT_EQ(kx::valueCast<unsigned char>(std::numeric_limits<double>::quiet_NaN()), 0);
    EXPECT_EQ(kx::valueCast<long long>(9.3e18), 9223372036854774784);
    EXPECT_EQ(kx::valueCast<short>(-1e300), -32768);
    EXPECT_EQ(kx::valueCast<unsigned char>(255.99), 255);
}

TEST(KXImages, aRangeWithoutWidthIsNoDivisionByZero)
{
    KXModuleHandle source("TestFormula");
    source.set("extent", "1 1 1 1 1 1");
    source.set("offset", "70");
    unsigned char value = 0;
    void* buffer = &value;
    EXPECT_EQ(KXImageGetScaledTile3D(source.field("output0"), &buffer, 0, 0, 0, 1, 1, 1, 1, 70, 70, 0, 255.99), 0);
    EXPECT_EQ(value, 0);
}

TEST(KXImages, propertiesReachTheEndOfTheChain)
{
    KXModuleHandle source("TestFormula"), filter("TestScale");
    int x = 7, y = 7, z = 7, c = 7, t = 7, u = 7, type = -1, bytes = 0;
    double maximum = 7;
    float sizes[3] = {7, 7, 7};
    const void* extension = &x;
    EXPECT_EQ(KXImageGetSize6D(filter.field("output0"), &x, &y, &z, &c, &t, &u), 3);
    EXPECT_EQ(x + y + z + c + t + u, 0);
    EXPECT_EQ(KXImageGetVoxelSize(filter.field("output0"), &sizes[0], &sizes[1], &sizes[2]), 3);
    EXPECT_EQ(sizes[0], 1);
    EXPECT_STREQ(KXGetImageStateString(filter.field("output0")), "OperatorGraphDisconnected");
    EXPECT_NE(KXImageGetType(filter.field("output0"), &type, &bytes), 0);
    EXPECT_EQ(type, -1);
    EXPECT_EQ(KXImageGetFirstImagePropertyExtensionByType(nullptr, "Anything", &extension), 0);
    EXPECT_FALSE(extension);

    KXFieldConnectFrom(filter.field("input0"), source.field("output0"));
    EXPECT_STREQ(KXGetImageStateString(filter.field("output0")), "");
    EXPECT_EQ(KXImageGetSize6D(filter.field("input0"), &x, &y, &z, &c, &t, &u), 0);
    EXPECT_EQ(x, 100);
    EXPECT_EQ(z, 10);
    EXPECT_EQ(KXImageGetType(filter.field("output0"), &type, &bytes), 0);
    EXPECT_EQ(type, 2);
    EXPECT_EQ(bytes, 2);
    EXPECT_EQ(KXImageGetMaxValue(filter.field("output0"), &maximum), 0);
    EXPECT_EQ(maximum, 99 + 3 * 79 + 7 * 9);
}

TEST(KXImages, worldAndVoxelsMapOntoEachOther)
{
    kx::MedicalImageProperties image;
    kx::Tmat4 matrix;
    const double numbers[16] = {0, -2, 0, 10, 0.5, 0, 0, 20, 0, 0, 3, 30, 0, 0, 0, 1};
    std::copy(numbers, numbers + 16, matrix.data());
    image.setToWorldMatrix(matrix);
    double x, y, z;
    image.getVoxelSize(x, y, z);
    EXPECT_EQ(x, 0.5);
    EXPECT_EQ(y, 2);
    EXPECT_EQ(z, 3);
    image.setVoxelSize(1, 4, 3);
    EXPECT_EQ(image.getToWorldMatrix()[0][1], -4);
    EXPECT_EQ(image.getToWorldMatrix()[1][3], 20);
    const kx::Tvec3 back = image.getToVoxelMatrix().transformPoint(image.getToWorldMatrix().transformPoint({3, 4, 5}));
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(back[i], double(i + 3), 1e-12);
    }
    matrix[2][2] = 0;
    image.setToWorldMatrix(matrix);
    EXPECT_FALSE(image.isToWorldMatrixValid());
}

TEST(KXImages, aChangeReachesTheEndOfADiamondOnce)
{
    KXModuleHandle source("TestFormula"), left("TestScale"), right("TestScale"), sum("TestSum");
    KXFieldConnectFrom(left.field("input0"), source.field("output0"));
    KXFieldConnectFrom(right.field("input0"), source.field("output0"));
    KXFieldConnectFrom(sum.field("input0"), left.field("output0"));
    KXFieldConnectFrom(sum.field("input1"), right.field("output0"));
    right.set("factor", "2");
    EXPECT_EQ(voxel(sum.field("output0"), 4), 12);
    source.set("offset", "10");
    EXPECT_EQ(voxel(sum.field("output0"), 4), 42);
    left.set("summand", "1");
    EXPECT_EQ(voxel(sum.field("output0"), 4), 43);

    source.set("numPages", "0");
    voxel(sum.field("output0"), 5);
    EXPECT_EQ(source.value("numPages"), "0");

    // Without notification the next request sees the new connection all the same.
    KXModuleHandle other("TestFormula");
    other.set("offset", "1000");
    KXImageFieldConnectFromNoNotify(right.field("input0"), other.field("output0"));
    EXPECT_EQ(voxel(sum.field("output0"), 4), 15 + 2 * 1004);
    KXFieldDisconnect(sum.field("input1"));
    EXPECT_EQ(voxel(sum.field("output0"), 4), 15);
    KXFieldDisconnect(sum.field("input0"));
    EXPECT_EQ(KXGetImageState(sum.field("output0")), 3);
}

TEST(KXImages, whoeverFollowsAnImageHearsOfANewOne)
{
    KXModuleHandle source("TestFormula"), filter("TestSmooth"), last("TestScale");
    KXFieldConnectFrom(filter.field("input0"), source.field("output0"));
    KXFieldConnectFrom(last.field("input0"), filter.field("output0"));
    int heard = 0;
    double seen = 0;
    KXSensor sensor(last.field("output0"), [&](void* output) {
        ++heard;
        seen = voxel(output, 3);
    });
    source.set("offset", "5");
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(seen, 8);
    KXFieldTouch(source.field("output0"));
    EXPECT_EQ(heard, 2);
}

TEST(KXImages, faultsStayWhereTheyAreAndHeal)
{
    KXModuleHandle source("TestFormula"), faulty("TestFaulty"), last("TestScale"), sum("TestSum");
    KXFieldConnectFrom(faulty.field("input0"), source.field("output0"));
    KXFieldConnectFrom(last.field("input0"), faulty.field("output0"));
    KXFieldConnectFrom(sum.field("input0"), source.field("output0"));
    KXFieldConnectFrom(sum.field("input1"), faulty.field("output0"));
    const std::pair<const char*, int> cases[] = {{"InvalidType", 10},  {"EmptyImage", 10}, {"MinimumAboveMaximum", 10},
                                                 {"InvalidPages", 10}, {"HugePages", 10},  {"ThrowInProperties", 17}};
    for (const auto& [fault, code] : cases) {
        faulty.set("fault", fault);
        EXPECT_EQ(KXGetImageState(faulty.field("output0")), code) << fault;
        EXPECT_EQ(KXGetImageState(faulty.field("output0")), code) << fault;
        EXPECT_EQ(KXGetImageState(last.field("output0")), 25) << fault;
        EXPECT_EQ(KXGetImageState(sum.field("output0")), 0) << fault;
        EXPECT_EQ(voxel(sum.field("output0"), 3), 3) << fault;
        faulty.set("fault", "None");
        EXPECT_EQ(KXGetImageState(last.field("output0")), 0) << fault;
    }
    std::string message;
    const auto listen = [](void* text, const char*, const kx::ErrorOutputInfos& infos) {
        *static_cast<std::string*>(text) = infos.message;
    };
    kx::KXErrorOutput.addErrorOutputCB(&message, listen);
    for (const auto& [fault, reason] :
         {std::pair("ThrowInPage", "TestFaulty: This module throws in its pages."),
          std::pair("HugeInput", "TestFaulty: there is not enough memory")}) {
        faulty.set("fault", fault);
        EXPECT_EQ(KXGetImageState(last.field("output0")), 0);
        tile<short>(last.field("output0"), ImageVector(0), ImageVector(1), 2, 16);
        EXPECT_EQ(message, reason);
        faulty.set("fault", "None");
        EXPECT_EQ(voxel(last.field("output0"), 3), 0);
    }
    kx::KXErrorOutput.removeErrorOutputCB(&message, listen);

    short value = 0;
    void* buffer = &value;
    EXPECT_EQ(KXImageGetTile3D(source.field("output0"), nullptr, 0, 0, 0, 1, 1, 1, 2), 41);
    EXPECT_EQ(KXImageGetTile3D(source.field("output0"), &buffer, 0, 0, 0, 0, 1, 1, 2), 21);
    EXPECT_EQ(KXImageGetTile3D(source.field("output0"), &buffer, 100, 0, 0, 1, 1, 1, 2), 21);
    EXPECT_EQ(KXImageGetTile3D(source.field("output0"), &buffer, 0, 0, 0, 1, 1, 1, 20), 13);
    EXPECT_EQ(KXImageGetTile3D(source.field("offset"), &buffer, 0, 0, 0, 1, 1, 1, 2), 29);
}

TEST(KXImages, aFaultOnAnotherThreadReachesTheCaller)
{
    class Throwing : public kx::BaseOp
    {
    public:
        Throwing() : BaseOp(1, 1) { setThreadSupport(8); }
        void calcOutSubImage(kx::SubImg* out, int output, kx::SubImg* in, const kx::ThreadInfo& thread) override
        {
            if (isFaulty && thread.index > 0) {
                hasThrown = true;
                throw std::runtime_error("on a helper's thread");
            }
            // Else the kernel's own thread may have done all pages before a helper wakes up.
            while (isFaulty && thread.count > 1 && !hasThrown) {
                std::this_thread::yield();
            }
            BaseOp::calcOutSubImage(out, output, in);
        }
        std::atomic<bool> hasThrown{false};
        bool isFaulty = true;
    } module;
    KXSetMaxNumThreads(4);
    KXModuleHandle source("TestFormula");
    source.set("pageExtent", "100 1 1 1 1 1");
    void* const output = static_cast<kx::Field*>(module.getOutputField(0));
    KXFieldConnectFrom(static_cast<kx::Field*>(module.getInputField(0)), source.field("output0"));
    tile<short>(output, ImageVector(0), {100, 80, 10, 1, 1, 1}, 2, 16);
    module.isFaulty = false;
    tile<short>(output, ImageVector(0), {100, 80, 10, 1, 1, 1}, 2);
    KXSetMaxNumThreads(1);
}

/// Random networks of modules that allow some threads, many or none, and read their inputs as they stand or with
/// neighbours.
TEST(KXImages, threadsComputeAnyNetworkAsByHand)
{
    class Mix : public kx::BaseOp
    {
    public:
        Mix(int threads, KXint64 itsReach) : BaseOp(2, 1), reach(itsReach) { setThreadSupport(threads); }
        SubImgBox calcInSubImageBox(int input, const SubImgBox& box, int) override
        {
            const ImageVector more(input * reach, input * reach, 0, 0, 0, 0);
            return {box.first - more, box.last + more};
        }
        void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
        {
            if (pagesUntilFault-- == 0) {
                throw std::runtime_error("a fault");
            }
            const auto* const first = static_cast<const unsigned*>(in[0].getData());
            const auto* const second = static_cast<const unsigned*>(in[1].getData());
            const ImageVector extent = out->getBox().getExtent();
            forEachVoxel(ImageVector(0), extent, [&](const ImageVector& at, size_t i) {
                const ImageVector from = at + out->getBox().first - in[1].getBox().first;
                const KXint64 middle = in[1].getVoxelOffset(from);
                static_cast<unsigned*>(out->getData())[i] =
                    mix(first[i], second[middle - reach], second[middle + reach * in[1].getStrides().y]);
            });
        }
        static unsigned mix(unsigned a, unsigned b, unsigned c) { return 3 * a + 5 * b + 7 * c + 1; }
        const KXint64 reach;
        std::atomic<int> pagesUntilFault{-1};
    };
    const ImageVector extent(40, 31, 3, 1, 1, 1);
    std::mt19937 random(5);
    for (int network = 0; network < 60; ++network) {
        KXSetMaxNumThreads(network % 5 ? 8 : 3);
        const CacheLimit limit(network % 3 ? 1000000 : 40);
        KXModuleHandle source("TestFormula");
        source.set("extent", "40 31 3 1 1 1");
        source.set("dataType", KXNameFromDataType(5));
        source.set("pageExtent", network % 2 ? "7 5 2 1 1 1" : "16 4 1 1 1 1");
        std::vector<std::unique_ptr<Mix>> modules;
        std::vector<std::vector<unsigned>> expected(1);
        forEachVoxel(ImageVector(0), extent, [&](const ImageVector& at, size_t) {
            expected[0].push_back(unsigned(formula(at)));
        });
        for (int i = 0; i < 10; ++i) {
            const int threads[] = {64, 64, 64, 2, 0};
            modules.push_back(std::make_unique<Mix>(threads[random() % 5], KXint64(random() % 3 / 2 * 3)));
            Mix& module = *modules.back();
            const size_t inputs[] = {size_t(i), random() % size_t(i + 1)};
            for (int input = 0; input < 2; ++input) {
                void* const output = inputs[input]
                                         ? static_cast<kx::Field*>(modules[inputs[input] - 1]->getOutputField(0))
                                         : source.field("output0");
                KXFieldConnectFrom(static_cast<kx::Field*>(module.getInputField(input)), output);
            }
            std::vector<unsigned> voxels;
            forEachVoxel(ImageVector(0), extent, [&](const ImageVector& at, size_t index) {
                const std::vector<unsigned>& second = expected[inputs[1]];
                const bool hasLeft = at.x >= module.reach, hasLower = at.y + module.reach < extent.y;
                voxels.push_back(Mix::mix(
                    expected[inputs[0]][index], hasLeft ? second[index - size_t(module.reach)] : 0,
                    hasLower ? second[index + size_t(module.reach * extent.x)] : 0));
            });
            expected.push_back(voxels);
        }
        void* const output = static_cast<kx::Field*>(modules.back()->getOutputField(0));
        if (network % 4 == 0) {
            // What was not finished then is not taken for finished later.
            modules[random() % 10]->pagesUntilFault = int(random() % 20);
            tile<unsigned>(output, ImageVector(0), extent, 5, 16);
        }
        for (const auto& module : modules) {
            module->pagesUntilFault = -1;
        }
        ASSERT_EQ(tile<unsigned>(output, ImageVector(0), extent, 5), expected.back()) << "network " << network;
        while (!modules.empty()) {
            modules.pop_back();
        }
    }
    KXSetMaxNumThreads(1);
}

TEST(KXImages, aPageThatAModuleLeftUnfinishedIsNotKept)
{
    class Long : public kx::BaseOp
    {
    public:
        Long() : BaseOp(1, 1) {}
        void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
        {
            while (isLong) {
                if (shouldTerminate()) {
                    if (throws) {
                        throw std::runtime_error("the filter was aborted");
                    }
                    return;
                }
            }
            std::memcpy(out->getData(), in->getData(), size_t(out->getNumVoxels()) * size_t(out->getVoxelByteSize()));
        }
        bool isLong = true;
        bool throws = false;
    } module;
    KXModuleHandle source("TestFormula");
    void* const output = static_cast<kx::Field*>(module.getOutputField(0));
    KXFieldConnectFrom(static_cast<kx::Field*>(module.getInputField(0)), source.field("output0"));
    {
        const HostBreak stop([] { return 1; });
        for (const bool throws : {false, true}) {
            module.throws = throws;
            tile<short>(output, ImageVector(0), ImageVector(1), 2, 59);
        }
        bool isAsked = true;
        std::thread([&] { isAsked = kx::BaseOp::shouldTerminate(); }).join();
        EXPECT_FALSE(isAsked) << "Only the kernel's own thread may ask the host.";
    }
    module.isLong = false;
    EXPECT_EQ(voxel(output, 3), 3);
}

TEST(KXImages, aStopThatAModuleDoesNotCareForLeavesNothingWrong)
{
    /// Reads its input itself, for a description and for pages.
    class Careless : public kx::BaseOp
    {
    public:
        Careless() : BaseOp(1, 1) {}
        void calcOutImageProps(int output) override { getOutImg(output)->setMaxVoxelValue(read(1)); }
        SubImgBox calcInSubImageBox(int, const SubImgBox&, int) override { return SubImgBox(); }
        void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
        {
            *static_cast<short*>(out->getData()) = read(out->getBox().first.x);
        }
        short read(KXint64 x)
        {
            short voxels[2] = {7, 7};
            void* buffer = voxels;
            BaseOp::getTile(getInOp(0), 0, {{0, 0, 0, 0, 0, 0}, {1, 0, 0, 0, 0, 0}}, 2, &buffer);
            return voxels[x];
        }
    } careless;
    KXModuleHandle source("TestFormula");
    source.set("extent", "2 1 1 1 1 1");
    source.set("pageExtent", "1 1 1 1 1 1");
    Slow slow(0);
    slow.wait = 600;
    KXFieldConnectFrom(static_cast<kx::Field*>(slow.getInputField(0)), source.field("output0"));
    void* const output = static_cast<kx::Field*>(careless.getOutputField(0));
    KXFieldConnectFrom(
        static_cast<kx::Field*>(careless.getInputField(0)), static_cast<kx::Field*>(slow.getOutputField(0)));
    double highest = 0;
    {
        const HostBreak stop([] { return true; });
        EXPECT_EQ(KXImageGetMaxValue(output, &highest), 59);
    }
    EXPECT_EQ(KXImageGetMaxValue(output, &highest), 0);
    EXPECT_EQ(highest, 0);
    KXClearPages(static_cast<kx::Field*>(slow.getOutputField(0)));
    {
        const HostBreak stop([] { return true; });
        tile<short>(output, ImageVector(0), {2, 1, 1, 1, 1, 1}, 2, 59);
    }
    EXPECT_EQ(tile<short>(output, ImageVector(0), {2, 1, 1, 1, 1, 1}, 2), (std::vector<short>{0, 0}));
}

TEST(KXImages, pagesMayBeClearedWhileTheyAreWantedTwice)
{
    class Wide : public kx::BaseOp
    {
    public:
        Wide() : BaseOp(1, 1) { setThreadSupport(4); }
        SubImgBox calcInSubImageBox(int, const SubImgBox& box, int) override
        {
            const ImageVector half(box.first.x / 2, 0, 0, 0, 0, 0);
            return {half, half};
        }
        void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
        {
            *static_cast<short*>(out->getData()) = *static_cast<const short*>(in->getData());
        }
    } wide;
    /// Slow, one page after another.
    class Counting : public Slow
    {
    public:
        Counting() : Slow(0) {}
        void calcOutSubImage(kx::SubImg* out, int output, kx::SubImg* in) override
        {
            Slow::calcOutSubImage(out, output, in);
            *static_cast<short*>(out->getData()) = *static_cast<const short*>(in->getData());
        }
    } slow;
    KXSetMaxNumThreads(4);
    KXModuleHandle source("TestFormula");
    source.set("extent", "20 1 1 1 1 1");
    source.set("pageExtent", "1 1 1 1 1 1");
    void* const slowOutput = static_cast<kx::Field*>(slow.getOutputField(0));
    KXFieldConnectFrom(static_cast<kx::Field*>(slow.getInputField(0)), source.field("output0"));
    KXFieldConnectFrom(static_cast<kx::Field*>(wide.getInputField(0)), slowOutput);
    int cleared = 0;
    const HostBreak host([&] {
        KXClearPages(slowOutput);
        ++cleared;
        return false;
    });
    const std::vector<short> voxels =
        tile<short>(static_cast<kx::Field*>(wide.getOutputField(0)), ImageVector(0), {20, 1, 1, 1, 1, 1}, 2);
    for (size_t i = 0; i < voxels.size(); ++i) {
        EXPECT_EQ(voxels[i], short(i / 2));
    }
    EXPECT_GT(cleared, 0);
    KXSetMaxNumThreads(1);
}

/// Every page needs a column through a volume that doesn't fit into the cache.
TEST(KXImages, aVolumeWhoseAxesAreExchangedIsNotComputedForEachSlice)
{
    class Exchange : public kx::BaseOp
    {
    public:
        Exchange() : BaseOp(1, 1) {}
        void calcOutImageProps(int output) override
        {
            const ImageVector extent = getOutImg(output)->getImgExt();
            getOutImg(output)->setImgExt({extent.z, extent.y, extent.x, 1, 1, 1});
        }
        SubImgBox calcInSubImageBox(int, const SubImgBox& box, int) override
        {
            return {{box.first.z, box.first.y, box.first.x, 0, 0, 0}, {box.last.z, box.last.y, box.last.x, 0, 0, 0}};
        }
        void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
        {
            // One slice of the output has the order of its column.
            const ImageVector extent = out->getBox().getExtent();
            short* to = static_cast<short*>(out->getData());
            for (KXint64 y = 0; y < extent.y; ++y) {
                for (KXint64 x = 0; x < extent.x; ++x) {
                    *to++ = static_cast<const short*>(in->getData())[x * extent.y + y];
                }
            }
        }
    } exchange;
    const CacheLimit limit(2000);
    KXModuleHandle source("TestFormula");
    source.set("extent", "64 64 400 1 1 1");
    source.set("pageExtent", "64 64 1 1 1 1");
    KXFieldConnectFrom(static_cast<kx::Field*>(exchange.getInputField(0)), source.field("output0"));
    const ImageVector extent(400, 64, 64, 1, 1, 1);
    const std::vector<short> voxels =
        tile<short>(static_cast<kx::Field*>(exchange.getOutputField(0)), ImageVector(0), extent, 2);
    forEachVoxel(ImageVector(0), extent, [&](const ImageVector& at, size_t i) {
        ASSERT_EQ(voxels[i], formula({at.z, at.y, at.x, 0, 0, 0}));
    });
    EXPECT_LT(std::stoi(source.value("numPages")), 400 * 10);
}

/// As a rotation does, whose image fits into the cache.
TEST(KXImages, aSliceIsAllThatIsComputedWherePagesNeedTheWholeImage)
{
    class Whole : public kx::BaseOp
    {
    public:
        Whole() : BaseOp(1, 1) {}
        SubImgBox calcInSubImageBox(int, const SubImgBox&, int) override { return getInImg(0)->getImageBox(); }
        void calcOutSubImage(kx::SubImg*, int, kx::SubImg*) override { ++numPages; }
        int numPages = 0;
    } whole;
    const CacheLimit limit(2000);
    KXModuleHandle source("TestFormula");
    source.set("extent", "64 64 5 1 1 1");
    source.set("pageExtent", "16 16 1 1 1 1");
    KXFieldConnectFrom(static_cast<kx::Field*>(whole.getInputField(0)), source.field("output0"));
    tile<short>(static_cast<kx::Field*>(whole.getOutputField(0)), ImageVector(0), {64, 64, 1, 1, 1, 1}, 2);
    EXPECT_EQ(whole.numPages, 16);
}

TEST(KXImages, aCycleIsAnErrorAndNothingMore)
{
    KXModuleHandle a("TestScale"), b("TestScale"), source("TestFormula");
    KXFieldConnectFrom(a.field("input0"), b.field("output0"));
    KXFieldConnectFrom(b.field("input0"), a.field("output0"));
    EXPECT_EQ(KXGetImageState(a.field("output0")), 4);
    EXPECT_EQ(KXGetImageState(b.field("output0")), 4);
    KXFieldConnectFrom(a.field("input0"), source.field("output0"));
    EXPECT_EQ(voxel(b.field("output0"), 3), 3);
}

/// Random networks, changed at random: an image is never older than what it was made from.
TEST(KXImages, noImageIsEverStale)
{
    std::mt19937 random(17);
    const auto below = [&](size_t count) { return size_t(random() % count); };
    for (int network = 0; network < 150; ++network) {
        struct Node
        {
            std::unique_ptr<KXModuleHandle> module;
            int first = -1, second = -1;
            double own = 0;
        };
        std::vector<Node> nodes(3 + below(8));
        for (size_t i = 0; i < nodes.size(); ++i) {
            nodes[i].module = std::make_unique<KXModuleHandle>(i < 2 ? "TestFormula" : "TestSum");
            nodes[i].module->set("extent", "4 1 1 1 1 1");
        }
        const std::function<double(int)> expected = [&](int i) -> double {
            const Node& node = nodes[size_t(i)];
            if (i < 2) {
                return node.own;
            }
            const double first = node.first < 0 ? NAN : expected(node.first);
            const double second = node.second < 0 ? 0 : expected(node.second);
            return first + (std::isnan(second) ? 0 : second);
        };
        for (int step = 0; step < 40; ++step) {
            const size_t i = below(nodes.size());
            Node& node = nodes[i];
            if (i < 2) {
                node.own = double(below(1000));
                node.module->set("offset", std::to_string(node.own));
            } else {
                const bool isFirst = below(2);
                int& source = isFirst ? node.first : node.second;
                void* const input = node.module->field(isFirst ? "input0" : "input1");
                source = int(below(i + 1)) - 1;
                if (source < 0) {
                    KXFieldDisconnect(input);
                } else if (below(2)) {
                    KXFieldConnectFrom(input, nodes[size_t(source)].module->field("output0"));
                } else {
                    KXImageFieldConnectFromNoNotify(input, nodes[size_t(source)].module->field("output0"));
                }
            }
            const int asked = int(below(nodes.size()));
            void* const output = nodes[size_t(asked)].module->field("output0");
            const double value = expected(asked);
            if (std::isnan(value)) {
                ASSERT_NE(KXGetImageState(output), 0);
            } else {
                ASSERT_EQ(voxel(output), value) << "network " << network << ", step " << step;
            }
        }
    }
}

TEST(KXImages, memoryStaysAtTheLimit)
{
    CacheLimit limit(2000);
    KXModuleHandle source("TestFormula"), a("TestScale"), b("TestSmooth"), c("TestScale");
    source.set("extent", "512 512 40 1 1 1");
    KXFieldConnectFrom(a.field("input0"), source.field("output0"));
    KXFieldConnectFrom(b.field("input0"), a.field("output0"));
    KXFieldConnectFrom(c.field("input0"), b.field("output0"));
    const auto heapKB = [] { return (mallinfo2().uordblks + mallinfo2().hblkhd) / 1024; };
    const size_t heapBefore = heapKB();
    const size_t sliceKB = 512, bookkeepingKB = 100;
    for (int z = 0; z < 40; ++z) {
        const std::vector<short> slice = tile<short>(c.field("output0"), {0, 0, z, 0, 0, 0}, {512, 512, 1, 1, 1, 1}, 2);
        ASSERT_EQ(slice[512 * 100 + 100], formula({100, 100, z, 0, 0, 0}));
        ASSERT_LE(KXCacheGetCurrentSizeKB(), 2000);
        ASSERT_LE(heapKB(), heapBefore + 2000 + sliceKB + bookkeepingKB);
    }
    EXPECT_GT(KXGetPageMemorySize(c.field("output0")), 0);
    EXPECT_EQ(KXImageIsTileCached(c.field("output0"), 0, 0, 39, 0, 0, 0, 512, 512, 1, 1, 1, 1), 1);
    EXPECT_EQ(KXImageIsTileCached(c.field("output0"), 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1), 0);
    KXClearPages(c.field("output0"));
    EXPECT_EQ(KXGetPageMemorySize(c.field("output0")), 0);
    KXCacheClear();
    EXPECT_EQ(KXCacheGetCurrentSizeKB(), 0);
    EXPECT_LE(heapKB(), heapBefore + bookkeepingKB);
    // Pages larger than the limit are computed all the same.
    KXCacheSetMaxSizeKB(1);
    EXPECT_EQ(voxel(c.field("output0"), 5, 5, 5), formula({5, 5, 5, 0, 0, 0}));
}

TEST(KXImages, theCacheLeavesMemoryToOthers)
{
    CacheLimit limit(1000000);
    KXCacheClear();
    KXModuleHandle source("TestFormula");
    source.set("extent", "1024 1024 100 1 1 1");
    freeMemory = 100 << 20;
    for (int z = 0; z < 100; ++z) {
        tile<short>(source.field("output0"), {0, 0, z, 0, 0, 0}, {1024, 1024, 1, 1, 1, 1}, 2);
    }
    EXPECT_LE(KXCacheGetCurrentSizeKB(), 64 << 10);
    freeMemory = UINT64_MAX;
}

TEST(KXImages, threadsDoNotMultiplyLargeInputsBeyondTheLimit)
{
    /// Needs the whole input for each page.
    class Greedy : public kx::BaseOp
    {
    public:
        Greedy() : BaseOp(1, 1) { setThreadSupport(8); }
        kx::SubImgBox calcInSubImageBox(int, const kx::SubImgBox&, int) override { return getInImg(0)->getImageBox(); }
        void calcOutSubImage(kx::SubImg*, int, kx::SubImg*) override
        {
            const std::lock_guard lock(mutex);
            peakKB = std::max(peakKB, kx::Host::getDefaultHost().getCache().getCurrentCacheSizeKB());
        }
        std::mutex mutex;
        KXint64 peakKB = 0;
    } greedy;
    KXModuleHandle source("TestFormula");
    source.set("extent", "128 128 32 1 1 1");
    source.set("pageExtent", "128 128 1 1 1 1");
    KXFieldConnectFrom(static_cast<kx::Field*>(greedy.getInputField(0)), source.field("output0"));
    KXSetMaxNumThreads(4);
    KXCacheSetMaxSizeKB(8000);
    tile<short>(static_cast<kx::Field*>(greedy.getOutputField(0)), ImageVector(0), {128, 128, 32, 1, 1, 1}, 2);
    EXPECT_LE(greedy.peakKB, 8000);
    KXCacheSetMaxSizeKB(1000000);
    KXSetMaxNumThreads(1);
}

TEST(KXImages, whatLeadsToTheShownSliceStaysInAFullCache)
{
    CacheLimit limit(2000);
    KXModuleHandle source("TestFormula"), filter("TestScale"), other("TestFormula");
    source.set("extent", "256 256 100 1 1 1");
    other.set("extent", "256 256 100 1 1 1");
    KXFieldConnectFrom(filter.field("input0"), source.field("output0"));
    const std::vector<short> volume = tile<short>(filter.field("output0"), ImageVector(0), {256, 256, 100, 1, 1, 1}, 2);
    EXPECT_EQ(volume.back(), formula({255, 255, 99, 0, 0, 0}));
    EXPECT_LE(KXGetPageMemorySize(source.field("output0")), 500 * 1024);

    for (const char* factor : {"2", "3"}) {
        filter.set("factor", factor);
        tile<short>(other.field("output0"), ImageVector(0), {256, 256, *factor == '2' ? 100 : 1, 1, 1, 1}, 2);
        source.set("numPages", "0");
        tile<short>(filter.field("output0"), {0, 0, 50, 0, 0, 0}, {256, 256, 1, 1, 1, 1}, 2);
    }
    EXPECT_EQ(source.value("numPages"), "0");
}

TEST(KXImages, allThreadsHelpWithOnePageThatNeedsAVolume)
{
    class Noting : public Slow
    {
    public:
        Noting() : Slow(4) { wait = 5; }
        void calcOutSubImage(kx::SubImg* out, int output, kx::SubImg* in) override
        {
            {
                const std::lock_guard<std::mutex> lock(_mutex);
                threads.insert(std::this_thread::get_id());
            }
            Slow::calcOutSubImage(out, output, in);
        }
        std::set<std::thread::id> threads;

    private:
        std::mutex _mutex;
    } noting;
    class Whole : public kx::BaseOp
    {
    public:
        Whole() : BaseOp(1, 1) { setThreadSupport(4); }
        SubImgBox calcInSubImageBox(int, const SubImgBox&, int) override { return getInImg(0)->getImageBox(); }
    } whole;
    KXSetMaxNumThreads(4);
    KXModuleHandle source("TestFormula");
    source.set("extent", "40 1 1 1 1 1");
    source.set("pageExtent", "1 1 1 1 1 1");
    KXFieldConnectFrom(static_cast<kx::Field*>(noting.getInputField(0)), source.field("output0"));
    KXFieldConnectFrom(
        static_cast<kx::Field*>(whole.getInputField(0)), static_cast<kx::Field*>(noting.getOutputField(0)));
    voxel(static_cast<kx::Field*>(whole.getOutputField(0)));
    EXPECT_EQ(noting.pages, 40);
    EXPECT_GT(noting.threads.size(), 1u);
    KXSetMaxNumThreads(1);
}

TEST(KXImages, theHostMayDoAnythingDuringAComputation)
{
    struct Case
    {
        const char* name;
        std::function<bool(KXModuleHandle&, Slow&, KXModuleHandle&)> act;
        int expected;
    };
    const Case cases[] = {
        {"stop", [](KXModuleHandle&, Slow&, KXModuleHandle&) { return true; }, 59},
        {"nothing", [](KXModuleHandle&, Slow&, KXModuleHandle&) { return false; }, 0},
        {"change the source",
         [](KXModuleHandle& source, Slow&, KXModuleHandle&) {
             source.set("offset", "3");
             return false;
         },
         59},
        {"delete the source",
         [](KXModuleHandle& source, Slow&, KXModuleHandle&) {
             KXDeleteModule(source.release());
             return false;
         },
         59},
        {"delete the module that is asked",
         [](KXModuleHandle&, Slow&, KXModuleHandle& last) {
             KXDeleteModule(last.release());
             return false;
         },
         59},
        {"disconnect",
         [](KXModuleHandle&, Slow&, KXModuleHandle& last) {
             KXFieldDisconnect(last.field("input0"));
             return false;
         },
         59},
        {"ask for another image",
         [](KXModuleHandle& source, Slow&, KXModuleHandle&) { return voxel(source.field("output0"), 1) < 0; }, 0},
        {"ask for the same image",
         [](KXModuleHandle&, Slow&, KXModuleHandle& last) {
             return tile<short>(last.field("output0"), ImageVector(0), {8, 8, 1, 1, 1, 1}, 2).empty();
         },
         0},
        {"empty the cache",
         [](KXModuleHandle&, Slow&, KXModuleHandle&) {
             KXCacheClear();
             return false;
         },
         0},
    };
    for (const auto& [threads, doesModuleAsk] :
         {std::pair(1, false), std::pair(4, false), std::pair(1, true), std::pair(4, true)}) {
        KXSetMaxNumThreads(threads);
        const int width = 8 * threads; // and as many pages
        for (const Case& c : cases) {
            SCOPED_TRACE(c.name + std::string(doesModuleAsk ? ", asked by the module" : ""));
            KXModuleHandle source("TestFormula"), last("TestScale");
            source.set("extent", std::to_string(width) + " 8 1 1 1 1");
            source.set("pageExtent", "1 8 1 1 1 1");
            Slow slow(threads);
            slow.asksHost = doesModuleAsk;
            slow.wait = doesModuleAsk ? 20 : 75;
            KXFieldConnectFrom(static_cast<kx::Field*>(slow.getInputField(0)), source.field("output0"));
            KXFieldConnectFrom(last.field("input0"), static_cast<kx::Field*>(slow.getOutputField(0)));
            int pagesBefore = -1;
            HostBreak host([&] {
                if (pagesBefore >= 0) {
                    return false;
                }
                pagesBefore = slow.pages;
                slow.wait = 0;
                return c.act(source, slow, last);
            });
            std::vector<short> voxels(size_t(width) * 8);
            void* buffer = voxels.data();
            EXPECT_EQ(KXImageGetTile3D(last.field("output0"), &buffer, 0, 0, 0, width, 8, 1, 2), c.expected) << c.name;
            EXPECT_GT(pagesBefore, 0) << c.name;
            EXPECT_LT(pagesBefore, width) << c.name;
            EXPECT_LE(KXGetPageMemorySize(last.field("output0")), width * 8 * 2) << c.name;
            // The next request does not suffer from it, and finished pages are still there.
            if (std::string(c.name) == "stop") {
                EXPECT_EQ(KXImageGetTile3D(last.field("output0"), &buffer, 0, 0, 0, width, 8, 1, 2), 0);
                // A module that was told to stop has left pages unfinished.
                EXPECT_TRUE(doesModuleAsk ? slow.pages > width : slow.pages == width) << slow.pages;
            }
        }
    }
    KXSetMaxNumThreads(1);
}

TEST(KXImages, aChangeWhileAnImageIsDescribedIsNotLost)
{
    /// Its range is the first voxel of its input. The host comes in after it has looked.
    class Looking : public kx::BaseOp
    {
    public:
        Looking() : BaseOp(1, 1) {}
        void calcOutImageProps(int output) override
        {
            getOutImg(output)->setMinVoxelValue(voxel(static_cast<kx::Field*>(getInputField(0))));
            std::exchange(host, [] {})();
        }
        std::function<void()> host;
    } looking;
    KXModuleHandle source("TestFormula"), last("TestScale");
    KXFieldConnectFrom(static_cast<kx::Field*>(looking.getInputField(0)), source.field("output0"));
    KXFieldConnectFrom(last.field("input0"), static_cast<kx::Field*>(looking.getOutputField(0)));
    double lowest = 0;
    looking.host = [&] { source.set("offset", "5"); };
    EXPECT_EQ(KXImageGetMinValue(last.field("output0"), &lowest), 59);
    EXPECT_EQ(KXImageGetMinValue(last.field("output0"), &lowest), 0);
    EXPECT_EQ(lowest, 5);

    source.set("offset", "6");
    void* const output = last.field("output0");
    looking.host = [&] { KXDeleteModule(last.release()); };
    EXPECT_EQ(KXImageGetMinValue(output, &lowest), 59);
}

TEST(KXImages, aPageOfAnImageThatChangedMeanwhileIsNotKept)
{
    /// The host comes in while a page is computed.
    class Interrupted : public kx::BaseOp
    {
    public:
        Interrupted() : BaseOp(1, 1) {}
        void calcOutSubImage(kx::SubImg* out, int /*output*/, kx::SubImg* in) override
        {
            std::memcpy(out->getData(), in->getData(), size_t(out->getVoxelByteSize()));
            std::exchange(host, [] {})();
        }
        std::function<void()> host;
    } interrupted;
    KXModuleHandle source("TestFormula");
    KXFieldConnectFrom(static_cast<kx::Field*>(interrupted.getInputField(0)), source.field("output0"));
    void* const output = static_cast<kx::Field*>(interrupted.getOutputField(0));
    interrupted.host = [&] { source.set("offset", "5"); };
    short first = 0;
    void* buffer = &first;
    EXPECT_EQ(KXImageGetTile3D(output, &buffer, 0, 0, 0, 1, 1, 1, 2), 59);
    EXPECT_EQ(voxel(output), 5);
}

TEST(KXImages, aModuleWithoutOutputSeesEveryPageOfItsInput)
{
    class Adding : public kx::BaseOp
    {
    public:
        Adding() : BaseOp(1, 0) {}
        void calcOutSubImage(kx::SubImg* out, int output, kx::SubImg* in) override
        {
            EXPECT_TRUE(output == -1 && !out->getData() && out->getBox() == in->getBox());
            const short* const voxels = static_cast<const short*>(in->getData());
            sum = std::accumulate(voxels, voxels + in->getNumVoxels(), sum);
            starts.push_back(in->getBox().first.x);
        }
        int sum = 0;
        std::vector<KXint64> starts;
    } adding;
    EXPECT_EQ(adding.processAllPages(), 3);
    KXModuleHandle source("TestFormula");
    source.set("extent", "5 2 1 1 1 1");
    source.set("pageExtent", "2 1 1 1 1 1");
    KXFieldConnectFrom(static_cast<kx::Field*>(adding.getInputField(0)), source.field("output0"));
    EXPECT_EQ(adding.processAllPages(), 0);
    EXPECT_EQ(adding.starts, (std::vector<KXint64>{0, 2, 4, 0, 2, 4}));
    EXPECT_EQ(adding.sum, 2 * (1 + 2 + 3 + 4) + 5 * 3);
    adding.starts.clear();
    EXPECT_EQ(adding.processAllPages(-1, 0, {{3, 1, 0, 0, 0, 0}, {9, 1, 0, 0, 0, 0}}), 0);
    EXPECT_EQ(adding.starts, (std::vector<KXint64>{2, 4}));
}

TEST(KXImages, longWorkCanBeStoppedAndSkipped)
{
    KXModuleHandle module("TestSlow");
    module.set("seconds", "20");
    {
        HostBreak host([] { return true; });
        KXFieldTouch(module.field("start"));
        EXPECT_EQ(module.value("status"), "stopped");
    }
    void* const skip = module.field("skip");
    KXHostSetBreakCheckCB(skip, [](void* field, void** pressed) {
        *pressed = field;
        return 0;
    });
    KXFieldTouch(module.field("start"));
    KXHostSetBreakCheckCB(nullptr, nullptr);
    EXPECT_EQ(module.value("status"), "skipped");
}

TEST(KXImages, otherThreadsAreRefused)
{
    KXModuleHandle source("TestFormula");
    EXPECT_EQ(KXGetImageState(source.field("output0")), 0);
    int code = 0;
    KXModuleHandle fresh("TestFormula");
    std::thread([&] { code = KXGetImageState(fresh.field("output0")); }).join();
    EXPECT_EQ(code, 42);
}
