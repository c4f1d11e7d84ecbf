/*
 * Runs the Brix modules as a network would and compares what comes out with what went in. Chain
 * builds a volume in memory and reads it back; FileChain sends it through a file. NoiseImage and
 * PlaceImage supply voxels that a test can compute by itself, so results are checked against
 * arrays and not against stored files. Some tests hang a sensor on a progress field to act in the
 * middle of a build or save. The fixture compares the resources in use before and after each test,
 * so a test must release what it makes.
 */
#include "BrixNetwork.h"
#include "kxApplicationProperties.h"
#include "kxBrixVolume.h"
#include "kxDicomTree.h"
#include "kxLists.h"
#include "kxUtilsAPI.h"
#include "TestFiles.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <map>
#include <numeric>
#include <set>

using kx::ImageVector;

namespace {

/// An image, built in memory and read back.
struct Chain
{
    // Only connects the modules. Nothing is built before build(), so a test can still set fields
    // of the builder or change the source.
    Chain(const ImageVector& extent, int type, int minValue, int maxValue, const char* readerType = "BrixVolumeToImage")
        : source(extent, type, minValue, maxValue), reader(readerType)
    {
        builder.connect("input0", source.output());
        // Small nodes split even an image of 40 x 30 x 20 into several.
        builder.set("nodeSize", "SIZE16");
        reader.readVolumeOf(builder);
    }

    Chain& build()
    {
        builder.touch("update");
        return *this;
    }

    // Members are destroyed from the last to the first: the reader goes before the builder, and
    // the builder before the source that it is connected to.
    NoiseImage source;
    Module builder{"BrixImageToVolume"};
    Module reader;
};

/// An image, saved, loaded and read back.
struct FileChain
{
    FileChain()
    {
        save.set("automaticFilename", "FALSE");
        save.connect("input0", source.output());
        save.set("filename", file);
        // The save is finished when touch returns, so the file can be loaded in the next line.
        save.touch("save");
        load.set("filename", file);
        reader.readVolumeOf(load);
    }

    const std::string file = scratchFile("volume.brix");
    NoiseImage source{{70, 41, 33, 1, 2, 3}, bxImage::Int16, -1024, 3071};
    Module save{"BrixVolumeSave"};
    Module load{"BrixVolumeLoad"};
    Module reader{"BrixVolumeToImage"};
};

/// Its voxels say where they lie in the world. Its axes are those of the world in any order and direction, turned by an
/// angle about a slanted line.
class PlaceImage : public kx::BaseOp
{
public:
    // The order counts permutations of the world axes, 0 to 5, and the three low bits of
    // directions turn single axes round.
    PlaceImage(int order, int directions, double angle) : BaseOp(0, 1)
    {
        size_t axes[] = {0, 1, 2};
        for (; order > 0; --order) {
            std::next_permutation(axes, axes + 3);
        }
        // The line has length 1, as the rotation formula below needs: 0.1296 + 0.2304 + 0.64 = 1.
        // With an angle of 0 the columns are exactly world axes.
        const double line[] = {0.36, 0.48, 0.8}, cosine = std::cos(angle), sine = std::sin(angle);
        for (size_t axis = 0; axis < 3; ++axis) {
            const size_t main = axes[axis], next = (main + 1) % 3, last = (main + 2) % 3;
            const int sign = directions >> axis & 1 ? -1 : 1;
            _toWorld[main][axis] = sign * (cosine + (1 - cosine) * line[main] * line[main]);
            _toWorld[next][axis] = sign * ((1 - cosine) * line[main] * line[next] + sine * line[last]);
            _toWorld[last][axis] = sign * ((1 - cosine) * line[main] * line[last] - sine * line[next]);
        }
        // Moves the middle of the image to the world's origin. Half its diagonal is about 9.6, so
        // however it is turned, its coordinates stay within the -16 to 15 that decode can give.
        const kx::Tvec3 centre = _toWorld.transformPoint({extent.x / 2.0, extent.y / 2.0, extent.z / 2.0});
        for (size_t axis = 0; axis < 3; ++axis) {
            _toWorld[axis][3] = -centre[axis];
        }
    }

    // Five bits for each coordinate, raised by 16 to be positive. The place -3, 0, 5 is stored as
    // 13 + 16 * 32 + 21 * 1024 = 22029 and comes back from that.
    static bxInt3 decode(int value) { return bxInt3(value & 31, value >> 5 & 31, value >> 10) - 16; }
    void* output() const { return getOutputField(0); }

    static inline const ImageVector extent{9, 11, 13, 1, 1, 1};

protected:
    void calcOutImageProps(int) override
    {
        kx::PagedImg& image = *getOutImg(0);
        image.setImgExt(extent);
        // One page holds the whole image, so calcOutSubImage can write the voxels in a single run.
        image.setPageExt(extent);
        image.setDataType(bxImage::UInt16);
        image.setMinVoxelValue(0);
        // The declared range covers the 15 bits of a code. The codes must come back unscaled, or
        // they would name wrong places.
        image.setMaxVoxelValue(32767);
        image.setToWorldMatrix(_toWorld);
    }

    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
    {
        uint16_t* next = static_cast<uint16_t*>(out->getData());
        forEachVoxel(bxInt3(int(extent.x), int(extent.y), int(extent.z)), [&](const bxInt3& at) {
            const kx::Tvec3 place = _toWorld.transformPoint({at.x + 0.5, at.y + 0.5, at.z + 0.5});
            const auto code = [&](size_t axis) { return (std::lround(place[axis]) + 16) << 5 * axis; };
            *next++ = uint16_t(code(0) | code(1) | code(2));
        });
    }

private:
    kx::Tmat4 _toWorld;
};

struct DicomImage : NoiseImage
{
    // One voxel is enough, as the tests with this image look only at file names.
    explicit DicomImage(const char* name) : NoiseImage(ImageVector(1), bxImage::UInt8, 0, 1), file(name) {}
    void calcOutImageProps(int output) override
    {
        NoiseImage::calcOutImageProps(output);
        getOutImg(0)->getImagePropertyExtensions().append(
            new kx::DicomTreeImagePropertyExtension(boost::make_shared<Tagwood::Tree>(), file));
    }
    std::string file;
};

/// No test leaves a volume, a brick or an open file behind.
class KXBrix : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        KXSendMessagesToCout(0);
        // Made and dropped once before the first count, so that what stays open from then on is
        // already in the starting numbers of each test.
        const Module opensWhatStaysOpen("BrixCacheManager");
    }
    void TearDown() override { EXPECT_EQ(countResources(), _resources); }

private:
    // Initialised when the fixture is made, ahead of the test body; TearDown runs after the body's
    // modules are gone.
    std::vector<uint64_t> _resources = countResources();
};

void expectWorldOfSource(const kx::PagedImg& image, int step)
{
    // The three axis columns grow with the step, the translation in the last column does not: at
    // step 2, 0.5 becomes 1 and -20 stays.
    for (size_t i = 0; i < 16; ++i) {
        EXPECT_NEAR(image.getToWorldMatrix()[i / 4][i % 4], NoiseImage::toWorld[i] * (i % 4 < 3 ? step : 1), 1e-4) << i;
    }
}

/// Beyond the extent its border goes on.
std::vector<int> halve(const std::vector<int>& voxels, bxInt3& size, bool byRank, int rank)
{
    std::vector<int> half;
    forEachVoxel((size + 1) / 2, [&](const bxInt3& at) {
        std::vector<int> block;
        forEachVoxel(bxInt3(2), [&](const bxInt3& corner) {
            // For a size of 107 the last block asks for x 106 and 107, and both give 106.
            const bxInt3 p = bxInt3::minimum(at * 2 + corner, size - 1);
            block.push_back(voxels[size_t(p.x + size.x * (p.y + size.y * p.z))]);
        });
        std::sort(block.begin(), block.end());
        // Rank 6 is the second largest of the eight sorted values. The average drops its fraction,
        // as the integer division does.
        half.push_back(byRank ? block[size_t(rank)] : std::accumulate(block.begin(), block.end(), 0) / 8);
    });
    // The caller's size changes too, so that the next call can halve the result.
    size = (size + 1) / 2;
    return half;
}

} // namespace

TEST_F(KXBrix, anImageComesBackWithEveryNodeAndPadSize)
{
    // With 67 voxels in x, one node of 64 cannot hold the image. The last two extents put six
    // volumes into it, which must not be mixed up.
    Chain chain({67, 35, 31, 1, 2, 3}, bxImage::Int16, -1024, 3071);
    const Module info("BrixVolumeInfo");
    info.readVolumeOf(chain.builder);
    for (const int edge : {16, 32, 64}) {
        // AUTO is expected to act as a pad of 3. A node of 16 then reports a size of 16 - 3 = 13.
        for (const auto& [name, pad] : std::map<std::string, int>{{"AUTO", 3}, {"PAD1", 1}, {"PAD3", 3}}) {
            chain.builder.set("nodeSize", "SIZE" + std::to_string(edge));
            chain.builder.set("padSize", name);
            ASSERT_EQ(chain.build().reader.voxels(), chain.source.voxels()) << edge << name;
            EXPECT_NE(info.value("info").find("Node Size          = " + std::to_string(edge - pad)), std::string::npos);
        }
    }
    EXPECT_EQ(chain.reader.image()->getImgExt(), ImageVector(67, 35, 31, 1, 2, 3));
    expectWorldOfSource(*chain.reader.image(), 1);
    // From position 0 rfind can match only at the very start; the time that follows varies.
    EXPECT_EQ(chain.builder.value("status").rfind("creation took ", 0), 0u);
    EXPECT_EQ(chain.builder.value("progress"), "1");
}

TEST_F(KXBrix, rangesOfValuesComeBackExactlyInTheSmallestType)
{
    // The source is Int32 throughout, so the type comes from the range: 255 still fits a byte, 256
    // does not, and -100 to 150 needs 16 bits because a signed byte ends at 127. A range of one
    // single value must work as well.
    const int rows[][3] = {{0, 255, bxImage::UInt8},   {0, 256, bxImage::UInt16},     {-100, 150, bxImage::Int16},
                           {-100, 100, bxImage::Int8}, {-1024, 3071, bxImage::Int16}, {0, 65535, bxImage::UInt16},
                           {-200, 50, bxImage::Int16}, {0, 0, bxImage::UInt8},        {1000, 1000, bxImage::UInt16},
                           {-7, -7, bxImage::Int8},    {0, 1, bxImage::UInt8},        {-32768, 32767, bxImage::Int16},
                           {0, 4096, bxImage::UInt16}, {200, 300, bxImage::UInt16}};
    for (const auto& [minValue, maxValue, type] : rows) {
        Chain chain({40, 30, 20, 1, 1, 1}, bxImage::Int32, minValue, maxValue);
        const std::vector<int> voxels = chain.source.voxels();
        ASSERT_EQ(chain.build().reader.voxels(), voxels) << minValue << ".." << maxValue;
        EXPECT_EQ(chain.reader.image()->getDataType(), type) << minValue << ".." << maxValue;
        EXPECT_EQ(chain.reader.image()->getMinVoxelValue(), minValue);
        EXPECT_EQ(chain.reader.image()->getMaxVoxelValue(), maxValue);

        const auto& curve = *static_cast<kx::CurveData*>(KXBaseFieldGetPtr(chain.reader.field("outHistogram")));
        // NoiseImage puts the lowest and the highest value into its first two voxels, so the curve
        // has to reach both ends. The assertion also guards the index used below.
        ASSERT_EQ(curve.getNumPoints(), maxValue - minValue + 1);
        EXPECT_EQ(curve.getX(maxValue - minValue), maxValue);
        // The count must equal that of the source, so voxels that nodes share may not be counted
        // twice.
        EXPECT_EQ(curve.getY(maxValue - minValue), std::count(voxels.begin(), voxels.end(), maxValue));
    }
}

TEST_F(KXBrix, scaledValuesComeBackNearly)
{
    // A range of 4095 squeezed into 255 steps makes each about 16.06 wide, hence the tolerance of
    // 17. The Int32 range fits 16 bits unscaled and must be exact.
    const struct
    {
        int type, minValue, maxValue;
        const char* force8Bit;
        int tolerance;
    } rows[] = {
        {bxImage::Int16, -1024, 3071, "TRUE", 17},
        {bxImage::Float, -50, 900, "FALSE", 1},
        {bxImage::Int32, -10, 32000, "FALSE", 0}};
    for (const auto& row : rows) {
        Chain chain({40, 30, 20, 1, 1, 1}, row.type, row.minValue, row.maxValue);
        chain.builder.set("force8bit", row.force8Bit);
        const std::vector<int> voxels = chain.build().reader.voxels(), source = chain.source.voxels();
        ASSERT_EQ(voxels.size(), source.size());
        for (size_t i = 0; i < voxels.size(); ++i) {
            ASSERT_NEAR(voxels[i], source[i], row.tolerance) << row.maxValue;
        }
        const auto& curve = *static_cast<kx::CurveData*>(KXBaseFieldGetPtr(chain.reader.field("outHistogram")));
        // Just the scaled volumes have an empty curve, as their bins are no source values.
        EXPECT_EQ(curve.getNumPoints() == 0, row.tolerance > 0);
    }
}

TEST_F(KXBrix, fractionsComeBackWithinTheStepsOfTheVolume)
{
    const struct
    {
        int minValue, maxValue;
        double unit;
        const char* force8Bit;
    } rows[] = {{0, 3000, 1e-6, "FALSE"}, {-20000, 20000, 0.01, "FALSE"}, {0, 100000, 1, "FALSE"},
                {-400000, 1, 1, "FALSE"}, {0, 9999, 0.05, "TRUE"},        {0, 1024, 1.0 / 1024, "TRUE"}};
    for (const auto& row : rows) {
        for (const char* readerType : {"BrixVolumeToImage", "BrixVolumeToOrthoImages"}) {
            Chain chain({13, 14, 15, 1, 1, 1}, bxImage::Float, row.minValue, row.maxValue, readerType);
            chain.source.unit = row.unit;
            // The second voxel becomes infinite, yet it must come back as the declared maximum,
            // which is what the expected array holds there.
            chain.source.excess = INFINITY;
            chain.builder.set("force8bit", row.force8Bit);
            ASSERT_TRUE(chain.build().reader.image());
            const std::vector<int> source = chain.source.voxels();
            std::vector<float> voxels(source.size());
            // Output 0 of the three views has the source's order too, since the x and y columns of
            // NoiseImage::toWorld mainly follow world axes 0 and 1 in the positive direction.
            ASSERT_TRUE(chain.reader.read(0, chain.reader.image()->getImageBox(), bxImage::Float, voxels.data()));
            // One step is the source range over 255 or 4095. For 0 to 9999 in units of 0.05 with 8
            // bits it is 499.95 / 255, about 1.96. The factor of 1.001 below leaves room for
            // rounding to float.
            const double step = (row.maxValue - row.minValue) * row.unit / (*row.force8Bit == 'T' ? 255 : 4095);
            for (size_t i = 0; i < voxels.size(); ++i) {
                ASSERT_NEAR(voxels[i], source[i] * row.unit, 1.001 * step) << i << " of " << row.maxValue;
            }
        }
    }
}

TEST_F(KXBrix, valuesThatCannotComeBackGiveNoImage)
{
    for (const auto& [minValue, maxValue] : {std::pair{100000, 100369}, {0, 200000}, {-10, 40000}}) {
        int numErrors = 0;
        // Without captures the lambda converts to a plain callback. The counter goes in as the
        // user data, and the other arguments are ignored.
        KXSetMessageCB(&numErrors, [](void* count, auto...) { ++*static_cast<int*>(count); });
        Chain chain({40, 30, 20, 1, 1, 1}, bxImage::Int32, minValue, maxValue);
        EXPECT_FALSE(chain.build().reader.image()) << maxValue;
        // Asked a second time, the reader must not report again for the same volume.
        chain.reader.image();
        KXSetMessageCB(nullptr, nullptr);
        EXPECT_EQ(numErrors, 1);
    }
}

TEST_F(KXBrix, everyHeightEqualsAPyramidOfArrays)
{
    for (const bool byRank : {false, true}) {
        bxInt3 size(107, 61, 29);
        Chain chain({size.x, size.y, size.z, 1, 1, 1}, bxImage::UInt16, 0, 4000);
        chain.builder.set("parentComputationMethod", byRank ? "RANK" : "AVERAGE");
        chain.builder.set("parentComputationRank", "6");
        // Set while there is no volume yet; the one that build() brings is 4 deep and lowers the
        // field.
        chain.reader.set("nodeHeight", "9");
        ASSERT_EQ(chain.build().reader.value("nodeHeight"), "4");
        chain.reader.set("nodeHeight", "-1");
        std::vector<int> expected = chain.source.voxels();
        EXPECT_EQ(chain.reader.voxels(), expected);
        for (int height = 1; height <= 4; ++height) {
            // Each level is made from the previous one and not from the source: the average loses
            // its fraction at each halving, so a direct way would give other values.
            expected = halve(expected, size, byRank, 6);
            chain.reader.set("nodeHeight", std::to_string(height));
            ASSERT_EQ(chain.reader.voxels(), expected) << height;
            EXPECT_EQ(chain.reader.image()->getImgExt(), ImageVector(size.x, size.y, size.z, 1, 1, 1));
            expectWorldOfSource(*chain.reader.image(), 1 << height);
        }
        chain.reader.set("nodeHeight", "40");
        EXPECT_EQ(chain.reader.voxels(), expected);
        // Only a new volume lowers the field. Here it keeps 40 while the image shows height 4.
        EXPECT_EQ(chain.reader.value("nodeHeight"), "40");
    }
}

TEST_F(KXBrix, theAutomaticHeightKeepsTheLimit)
{
    Chain chain({256, 256, 128, 1, 1, 1}, bxImage::UInt16, 0, 999);
    chain.reader.set("limit", "15");
    chain.reader.set("automaticNodeHeight", "TRUE");
    EXPECT_EQ(chain.build().reader.value("nodeHeight"), "1");
    // The volume has 16 MB, or 2 MB at height 1. Thus 16 leaves the width at 256, 2 halves it, 1
    // needs height 2 with a width of 64, and 0 switches the limit off.
    for (const auto& [limit, width] : {std::pair{"16", 256}, {"2", 128}, {"1", 64}, {"0", 256}}) {
        chain.reader.set("limit", limit);
        EXPECT_EQ(chain.reader.image()->getImgExt().x, width) << limit;
    }
}

TEST_F(KXBrix, theThreeViewsHoldTheSameVoxelsAtTheSamePlaces)
{
    // Three different extents let a swapped axis show up.
    Chain chain({21, 37, 45, 1, 2, 1}, bxImage::Int16, -500, 500, "BrixVolumeToOrthoImages");
    const Module plain("BrixVolumeToImage");
    plain.readVolumeOf(chain.build().builder);
    for (const char* height : {"0", "1"}) {
        plain.set("nodeHeight", height);
        chain.reader.set("nodeHeight", height);
        const std::vector<int> expected = plain.voxels();
        const ImageVector e = plain.image()->getImgExt();
        const ImageVector extents[] = {e, {e.x, e.z, e.y, 1, 2, 1}, {e.y, e.z, e.x, 1, 2, 1}};
        for (int output = 0; output < 3; ++output) {
            const ImageVector extent = chain.reader.image(output)->getImgExt();
            ASSERT_EQ(extent, extents[output]);
            // Leads from a voxel of the view through the world to one of the plain image.
            const kx::Tmat4 toPlain =
                plain.image()->getToVoxelMatrix() * chain.reader.image(output)->getToWorldMatrix();
            std::vector<int> found;
            for (int t = 0; t < 2; ++t) {
                forEachVoxel(bxInt3(int(extent.x), int(extent.y), int(extent.z)), [&](const bxInt3& at) {
                    const kx::Tvec3 p = toPlain.transformPoint({at.x + 0.5, at.y + 0.5, at.z + 0.5});
                    // The point lies near a voxel's centre, so cutting off the fraction is stable
                    // against rounding. A wrong matrix that leaves the array makes at() throw.
                    found.push_back(expected.at(size_t(int(p[0]) + e.x * (int(p[1]) + e.y * (int(p[2]) + e.z * t)))));
                });
            }
            EXPECT_EQ(chain.reader.voxels(output), found) << output;
        }
    }
    chain.reader.set("outputImageType", "GradientData");
    EXPECT_FALSE(chain.reader.image(0) || chain.reader.image(1) || chain.reader.image(2));
}

TEST_F(KXBrix, picturesAreUprightHoweverTheVolumeLies)
{
    // To the right and below, by the axes of the world: the patient's left, back and head.
    const bxInt3 frames[][2] = {{{1, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, -1}}, {{0, 1, 0}, {0, 0, -1}}};
    for (int i = 0; i < 96; ++i) {
        // Six orders, eight sets of directions and two angles make 96 cases. For i = 27 they are
        // order 1, directions 3 and angle 0.5.
        PlaceImage source(i / 16, i % 8, i % 16 / 8 * 0.5);
        const Module builder("BrixImageToVolume"), reader("BrixVolumeToOrthoImages");
        builder.connect("input0", source.output());
        builder.touch("update");
        reader.readVolumeOf(builder);
        int framesSeen = 0;
        for (int output = 0; output < 3; ++output) {
            const std::vector<int> voxels = reader.voxels(output);
            const ImageVector extent = reader.image(output)->getImgExt();
            const kx::Tmat4& toWorld = reader.image(output)->getToWorldMatrix();
            ASSERT_EQ(voxels.size(), size_t(PlaceImage::extent.componentProduct()));
            forEachVoxel(bxInt3(int(extent.x), int(extent.y), int(extent.z)), [&](const bxInt3& at) {
                const bxInt3 found = PlaceImage::decode(voxels[size_t(at.x + extent.x * (at.y + extent.y * at.z))]);
                const kx::Tvec3 place = toWorld.transformPoint({at.x + 0.5, at.y + 0.5, at.z + 0.5});
                // Rounding to whole numbers moves each coordinate by up to 0.5, which together is
                // at most 0.87.
                ASSERT_LT(kx::Tvec3(place[0] - found.x, place[1] - found.y, place[2] - found.z).length(), 0.9) << i;
            });
            const bxInt3 corner = PlaceImage::decode(voxels[0]);
            const bxInt3 right = PlaceImage::decode(voxels[size_t(extent.x - 1)]) - corner;
            const bxInt3 below = PlaceImage::decode(voxels[size_t(extent.x * (extent.y - 1))]) - corner;
            const auto follows = [](const bxInt3& way, const bxInt3& axis) {
                const int along = way.x * axis.x + way.y * axis.y + way.z * axis.z;
                // 0.7 is close to the cosine of 45 degrees, and the turn of 0.5 is about 29
                // degrees, so just the nearest world axis matches.
                return along > 0.7 * std::hypot(way.x, way.y, way.z);
            };
            for (int frame = 0; frame < 3; ++frame) {
                framesSeen |= (follows(right, frames[frame][0]) && follows(below, frames[frame][1])) << frame;
            }
        }
        // Each frame sets one bit, so 7 means that the three pictures were found, whichever output
        // has them.
        EXPECT_EQ(framesSeen, 7) << i;
    }
}

TEST_F(KXBrix, gradientsLieSideBySideAlsoForColours)
{
    Chain colours({21, 10, 5, 3, 1, 1}, bxImage::UInt16, 0, 1000);
    EXPECT_FALSE(colours.build().reader.image());
    colours.reader.set("outputImageType", "GradientData");
    colours.reader.set("nodeHeight", "1");
    // 21 voxels are 11 at height 1, and with four bytes each they make 44 columns.
    EXPECT_EQ(colours.reader.image()->getImgExt(), ImageVector(44, 5, 3, 1, 1, 1));
    EXPECT_EQ(colours.reader.voxels().size(), 44u * 5 * 3);

    const Module ramp("TestFormula");
    colours.builder.connect("input0", ramp.field("output0"));
    colours.reader.set("nodeHeight", "0");
    const std::vector<int> bytes = colours.build().reader.voxels();
    // The voxel at 50, 40, 5 of a volume 100 wide and 80 high, with four bytes for each.
    const int* const gradient = &bytes.at(4 * (50 + 100 * (40 + 80 * 5)));
    // The ramp rises by 1, 3 and 7 along the axes, and 1 + 9 + 49 = 59 gives the square of its
    // length. The normalised slope is coded around 128, so the bytes are near 144.5, 177.6 and
    // 243.7.
    for (const auto& [axis, slope] : {std::pair{0, 1}, {1, 3}, {2, 7}}) {
        EXPECT_NEAR(gradient[axis], 128 + 127 * slope / std::sqrt(59), 1);
    }
}

TEST_F(KXBrix, aFileHoldsTheImageAndCanBeSavedOverWhileItIsRead)
{
    const FileChain chain;
    EXPECT_EQ(chain.save.value("filenameAfterSuccessfulSave"), chain.file);
    EXPECT_EQ(chain.reader.voxels(), chain.source.voxels());
    expectWorldOfSource(*chain.reader.image(), 1);

    chain.reader.set("nodeHeight", "1");
    const std::vector<int> half = chain.reader.voxels();
    // With both caches empty, the save below must read its input from the very file whose name it
    // writes to.
    KXCacheClear();
    bxVolumeDataCacheManager::self()->clear();
    chain.save.connect("input0", chain.reader.field("output0"));
    chain.save.touch("save");
    // The loader still has the former file open, so the reader sees the old voxels until the
    // loader opens the name again.
    chain.reader.set("nodeHeight", "0");
    EXPECT_EQ(chain.reader.voxels(), chain.source.voxels());

    const auto serialNumber = [&] {
        return static_cast<kx::BrixVolume*>(KXBaseFieldGetPtr(chain.load.field("outVolume")))->getSerialNumber();
    };
    const uint32_t former = serialNumber();
    chain.load.touch("filename");
    EXPECT_EQ(serialNumber(), former + 1);
    EXPECT_EQ(chain.reader.voxels(), half);

    chain.load.touch("close");
    EXPECT_FALSE(chain.reader.image());
    EXPECT_EQ(chain.load.value("dataInfo"), "cache file closed");
    // Closing does not count as a failure: the image is gone, but isValid stays TRUE.
    EXPECT_EQ(chain.load.value("isValid"), "TRUE");
}

TEST_F(KXBrix, restoredFieldsOpenTheFile)
{
    const FileChain chain;
    const Module load("BrixVolumeLoad"), reader("BrixVolumeToImage");
    // Both modules are set up and connected between begin and end, so the volume has to arrive
    // when loading ends.
    KXBeginLoadFields(load.get());
    KXBeginLoadFields(reader.get());
    load.set("filename", chain.file);
    reader.readVolumeOf(load);
    KXEndLoadFields(load.get());
    KXEndLoadFields(reader.get());
    EXPECT_EQ(reader.voxels(), chain.source.voxels());
}

TEST_F(KXBrix, damagedFilesGiveNoImage)
{
    const FileChain chain;
    const std::string whole = contentOf(chain.file), damaged = scratchFile("damaged.brix");
    const std::string unfinished = std::string(whole).replace(2048, 8, 8, '\0');
    for (const std::string& content : {whole.substr(0, whole.size() - 1), unfinished, std::string(9000, 'x'), {}}) {
        // Opens the good file anew each time, so that a damaged one has to replace a volume that
        // was being shown.
        chain.load.set("filename", chain.file);
        ASSERT_TRUE(chain.reader.image());
        // The temporary stream closes at the end of this statement, so the content is written
        // before the file is loaded.
        std::ofstream(damaged) << content;
        chain.load.set("filename", damaged);
        EXPECT_EQ(chain.load.value("dataInfo"), "error loading cache file");
        EXPECT_EQ(chain.load.value("isValid"), "FALSE");
        EXPECT_FALSE(chain.reader.image());
        EXPECT_FALSE(KXBaseFieldGetPtr(chain.reader.field("outHistogram")));
    }
}

TEST_F(KXBrix, aFileThatIsCutWhileOpenGivesZerosAndOneError)
{
    const FileChain chain;
    // The volume stays open and keeps its properties, but its voxels can no longer be read. With a
    // page for each slice there are 33 x 2 x 3 = 198 pages, and still just one error may come.
    std::filesystem::resize_file(chain.file, 3000);
    int numErrors = 0;
    KXSetMessageCB(&numErrors, [](void* count, auto...) { ++*static_cast<int*>(count); });
    EXPECT_EQ(chain.reader.voxels(), std::vector<int>(chain.source.voxels().size()));
    KXSetMessageCB(nullptr, nullptr);
    EXPECT_EQ(numErrors, 1);
}

TEST_F(KXBrix, aFailedSaveSaysSoAndLeavesTheOlderFile)
{
    const FileChain chain;
    const std::string older = contentOf(chain.file);
    int numErrors = 0, numSuccesses = 0;
    const KXSensor error(chain.save.field("savingError"), [&](void*) { ++numErrors; });
    const KXSensor success(chain.save.field("savingSuccessful"), [&](void*) { ++numSuccesses; });

    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit fullDisk{older.size() / 2, usual.rlim_max};
    // The signal for an exceeded file size would end the process. Ignored, it lets the write fail
    // with an error whose text reaches the status.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    chain.save.touch("save");
    // The limit holds for the whole process, so it is lifted before other files are written.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_EQ(numErrors, 1);
    EXPECT_NE(chain.save.value("status").find("File too large"), std::string::npos) << chain.save.value("status");

    // The kernel asks its host only now and then.
    KXHostSetBreakCheckCB(nullptr, [](void*, void**) { return 1; });
    {
        // Delays each progress step by 20 ms, so that the save lasts long enough for the host to
        // be asked.
        const KXSensor slow(chain.save.field("progress"), [](void*) { usleep(20000); });
        chain.save.touch("save");
    }
    KXHostSetBreakCheckCB(nullptr, nullptr);
    EXPECT_EQ(numErrors, 2);
    EXPECT_EQ(chain.save.value("status"), "error when writing volume: it was stopped");
    // Compared with == inside EXPECT_TRUE, so that a failure does not print two binary files.
    EXPECT_TRUE(contentOf(chain.file) == older);

    chain.save.set("filename", scratchFile("missing/volume.brix"));
    chain.save.touch("save");
    EXPECT_EQ(numErrors, 3);
    EXPECT_NE(chain.save.value("status").find("No such file or directory"), std::string::npos);
    EXPECT_EQ(chain.save.value("progress"), "0");
    // A failed save empties this field, though the older file is still there.
    EXPECT_EQ(chain.save.value("filenameAfterSuccessfulSave"), "");
    EXPECT_EQ(numSuccesses, 0);
    chain.save.set("filename", chain.file);
    chain.save.touch("save");
    EXPECT_EQ(numSuccesses, 1);
}

TEST_F(KXBrix, fileNamesGetTheirExtensionAndFollowTheDicomSource)
{
    const Module save("BrixVolumeSave");
    // An extension is replaced and a missing one is added, but a dot in a folder's name starts no
    // extension, and neither does the last number of a dotted chain of digits.
    const char* const rows[][2] = {
        {"volume.raw", "volume.brix"},
        {"ab", "ab.brix"},
        {"a.b.brix", "a.b.brix"},
        {"a.b/volume", "a.b/volume.brix"},
        {"a/1.2.840.7", "a/1.2.840.7.brix"}};
    for (const auto& [given, expected] : rows) {
        save.set("filename", given);
        EXPECT_EQ(save.value("filename"), expected);
    }

    // The names ending in .1 and .2 must stay apart: taking the last number for an extension would
    // send both images to the same file. An extension in capitals is still replaced.
    const char* const sources[][2] = {
        {"series/image0001.dcm", "series/image0001.brix"},
        {"a.b/IM0001", "a.b/IM0001.brix"},
        {"a/1.2.840.99.7.1", "a/1.2.840.99.7.1.brix"},
        {"a/1.2.840.99.7.2", "a/1.2.840.99.7.2.brix"},
        {"a/1.2.840.99.7.2.DCM", "a/1.2.840.99.7.2.brix"}};
    for (const auto& [source, expected] : sources) {
        DicomImage image(source);
        save.connect("input0", image.output());
        EXPECT_EQ(save.value("sourceFilename"), source);
        EXPECT_EQ(save.value("filename"), expected);
    }
    DicomImage unnamed("");
    save.connect("input0", unnamed.output());
    // A DICOM image without a file name leaves the source to the user, whose entry then gives the
    // file name.
    save.set("sourceFilename", "typed.dcm");
    EXPECT_EQ(save.value("filename"), "typed.brix");
    KXFieldDisconnect(save.field("input0"));
    save.touch("input0");
    EXPECT_EQ(save.value("filename"), "");
}

TEST_F(KXBrix, aFileNameMadeForOneImageServesNoOther)
{
    DicomImage first("first/1.dcm"), second("second/1.dcm"), unnamed("");
    NoiseImage plain({4, 4, 4, 1, 1, 1}, bxImage::UInt8, 0, 255);
    const Module save("BrixVolumeSave");
    const auto nameAfter = [&](const NoiseImage& image) {
        save.connect("input0", image.output());
        return save.value("filename");
    };
    EXPECT_EQ(nameAfter(first), "first/1.brix");
    // The plain image has no source, so the name made for the first image is withdrawn. If it
    // stayed, a save would write this image over the first one's file.
    EXPECT_EQ(nameAfter(plain), "");
    int numErrors = 0;
    const KXSensor error(save.field("savingError"), [&](void*) { ++numErrors; });
    save.touch("save");
    EXPECT_EQ(numErrors, 1);
    EXPECT_EQ(nameAfter(first), "first/1.brix");
    EXPECT_EQ(nameAfter(unnamed), "");

    save.set("filename", "typed");
    // A name that was typed stays for an image without a DICOM source, and also after the input is
    // disconnected.
    EXPECT_EQ(nameAfter(plain), "typed.brix");
    KXFieldDisconnect(save.field("input0"));
    save.touch("input0");
    EXPECT_EQ(save.value("filename"), "typed.brix");
    EXPECT_EQ(nameAfter(second), "second/1.brix");
    save.set("filename", "typed");
    // The same source again is no change, so the typed name stays; above, a new source replaced
    // it.
    EXPECT_EQ(nameAfter(second), "typed.brix");

    // Neighbours whose short names would be the same.
    std::set<std::string> names;
    // The three would share neighbour.brix if extensions were simply replaced. They lie side by
    // side on disk, and each must get a name of its own.
    for (const char* const name : {"neighbour", "neighbour.dcm", "neighbour.ima"}) {
        std::ofstream(scratchFile(name)) << "DICM";
    }
    for (const char* const name : {"neighbour", "neighbour.dcm", "neighbour.ima"}) {
        DicomImage image(scratchFile(name).c_str());
        names.insert(nameAfter(image));
        // The plain image in between withdraws the derived name, so the next one cannot inherit
        // it.
        EXPECT_EQ(nameAfter(plain), "");
    }
    EXPECT_EQ(names.size(), 3);
}

TEST_F(KXBrix, aSecondSaveLetsTheFirstGoOn)
{
    const FileChain chain;
    int numSuccesses = 0, numCalls = 0;
    const KXSensor success(chain.save.field("savingSuccessful"), [&](void*) { ++numSuccesses; });
    const KXSensor impatient(chain.save.field("progress"), [&](void*) {
        // Equality makes the second request come just once, though more progress steps follow.
        if (++numCalls == 5) {
            chain.save.touch("save");
            // The request is dropped while the first save runs: the status stays as it was, and
            // there is one success in the end.
            EXPECT_EQ(chain.save.value("status"), "writing");
        }
    });
    chain.save.touch("save");
    EXPECT_EQ(numSuccesses, 1);
    EXPECT_EQ(chain.save.value("status").rfind("writing took ", 0), 0u);
}

TEST_F(KXBrix, coloursStayAsTheyAre)
{
    // Bytes stay unchanged. The 16-bit colours are multiplied by 0.255, so 1000 becomes 255 and
    // 300 becomes 76.5; the lowest value is not moved to 0.
    for (const auto& [type, minValue, maxValue, scale] :
         {std::tuple{bxImage::UInt8, 100, 200, 1.0}, {bxImage::UInt16, 300, 1000, 0.255}}) {
        const NoiseImage image({6, 5, 4, 3, 1, 1}, type, minValue, maxValue);
        const Module save("BrixVolumeSave");
        save.connect("input0", image.output());
        save.set("filename", scratchFile("colours.brix"));
        save.touch("save");
        const bxVolumeDataPointer volume = bxLoadVolume(save.value("filename"));
        ASSERT_TRUE(volume);
        const bxImagePointer colours = volume->createImage(volume->getSize());
        ASSERT_TRUE(volume->readSubImage(volume->getMaxDepth(), volume->getValidRegion(), *colours));
        const std::vector<int> source = image.voxels();
        for (size_t i = 0; i < source.size(); ++i) {
            // The source holds its three channels one after the other, 6 x 5 x 4 = 120 voxels
            // each, while the volume packs them into one number. Index 250 is channel 2 of voxel
            // 10, which lies at 4, 1, 0, and its byte starts at bit 16.
            const int voxel = int(i % 120);
            const uint32_t colour = voxelOf(*colours, {voxel % 6, voxel / 6 % 5, voxel / 30});
            ASSERT_NEAR(colour >> 8 * (i / 120) & 0xff, source[i] * scale, scale < 1) << i;
        }
    }
}

TEST_F(KXBrix, aRestingBuilderKeepsNoVolume)
{
    Chain chain({8, 8, 8, 1, 1, 1}, bxImage::UInt8, 0, 255);
    ASSERT_TRUE(chain.build().reader.image());
    KXBeginLoadFields(chain.builder.get());
    // Beginning to load fields makes the builder give up its volume, so it has to be built again
    // afterwards.
    EXPECT_EQ(bxVolumeData::getNumInstances(), 0);
    KXEndLoadFields(chain.builder.get());
    EXPECT_TRUE(chain.build().reader.image());
}

TEST_F(KXBrix, theStatusTellsOfAnotherImage)
{
    Chain chain({8, 8, 8, 1, 1, 1}, bxImage::UInt8, 0, 255);
    NoiseImage other({9, 8, 8, 1, 1, 1}, bxImage::UInt8, 0, 255);
    // Connecting another image starts no build; status and progress just tell that the volume no
    // longer belongs to the input.
    chain.build().builder.connect("input0", other.output());
    EXPECT_EQ(chain.builder.value("status"), "the volume is of another image, build it anew");
    EXPECT_EQ(chain.builder.value("progress"), "0");
    EXPECT_EQ(chain.build().builder.value("progress"), "1");
}

TEST_F(KXBrix, aListenerMayDoAnythingInMidBuild)
{
    struct Network
    {
        Module source{"TestFormula"}, builder{"BrixImageToVolume"}, reader{"BrixVolumeToOrthoImages"};
    };
    // The last member tells whether the build survives the action. Another request, a read or the
    // loss of the reader does not disturb it; a change or loss of the source or the builder ends
    // it.
    const struct
    {
        const char* name;
        void (*act)(Network&);
        bool isBuilt;
    } rows[] = {
        {"rebuild", [](Network& n) { n.builder.touch("update"); }, true},
        {"read", [](Network& n) { EXPECT_TRUE(n.reader.voxels(2).empty()); }, true},
        {"remove the reader", [](Network& n) { KXDeleteModule(n.reader.release()); }, true},
        {"more channels", [](Network& n) { n.source.set("extent", "100 80 10 4 1 1"); }, false},
        {"disconnect", [](Network& n) { KXFieldDisconnect(n.builder.field("input0")); }, false},
        {"remove the source", [](Network& n) { KXDeleteModule(n.source.release()); }, false},
        {"remove the builder", [](Network& n) { KXDeleteModule(n.builder.release()); }, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        Network network;
        network.builder.connect("input0", network.source.field("output0"));
        network.reader.readVolumeOf(network.builder);
        // A finished volume is there before the second build, so the test also shows what becomes
        // of it when that one fails.
        network.builder.touch("update");
        ASSERT_FALSE(network.reader.voxels(2).empty());

        int numCalls = 0;
        const KXSensor listener(network.builder.field("progress"), [&](void*) {
            if (++numCalls == 5) {
                row.act(network);
            }
        });
        network.builder.touch("update");
        // One volume after a success and none otherwise: the former one may not stay in either
        // case.
        EXPECT_EQ(bxVolumeData::getNumInstances(), int(row.isBuilt));
        // The action may have deleted the module through release(), which leaves its handle empty.
        if (network.reader.get()) {
            EXPECT_EQ(network.reader.voxels(2).empty(), !row.isBuilt);
        }
        if (network.builder.get() && !row.isBuilt) {
            EXPECT_EQ(network.builder.value("status").rfind("error when creating volume: ", 0), 0u);
            EXPECT_EQ(network.builder.value("progress"), "0");
        }
    }
}

TEST_F(KXBrix, aSaveFailsWhenTheVolumeThatItReadsGoes)
{
    // The save reads half the resolution of the very file it would replace, through loader and
    // reader. Reopening the same name ends it as well, since that puts a new volume in place of
    // the one being read.
    void (*const acts[])(FileChain&) = {
        [](FileChain& c) { c.load.touch("close"); }, [](FileChain& c) { c.load.touch("filename"); },
        [](FileChain& c) { KXDeleteModule(c.load.release()); },
        [](FileChain& c) { KXDeleteModule(c.reader.release()); },
        [](FileChain& c) { KXDeleteModule(c.save.release()); }};
    for (const auto& act : acts) {
        SCOPED_TRACE(&act - acts);
        FileChain chain;
        const std::string older = contentOf(chain.file);
        chain.reader.set("nodeHeight", "1");
        chain.save.connect("input0", chain.reader.field("output0"));
        int numCalls = 0;
        const KXSensor listener(chain.save.field("progress"), [&](void*) {
            if (++numCalls == 40) {
                act(chain);
            }
        });
        chain.save.touch("save");
        // In the last case the save module itself is gone and has no status to ask for.
        EXPECT_TRUE(!chain.save.get() || chain.save.value("status").rfind("error when writing volume: ", 0) == 0);
        EXPECT_TRUE(contentOf(chain.file) == older);
    }
}

TEST_F(KXBrix, readersLoseTheVolumeWithItsProducerOrTheConnection)
{
    // The four ways: the producer is deleted; the connection is cut and the pointer emptied; the
    // field gets an object that is no volume; a listener closes the loader while the reader is
    // still taking the new volume.
    for (const int way : {0, 1, 2, 3}) {
        SCOPED_TRACE(way);
        FileChain chain;
        const Module info("BrixVolumeInfo");
        // Connected to the reader's field and not to the loader, so the loss must pass on along
        // the chain.
        info.connect("inVolume", chain.reader.field("inVolume"));
        ASSERT_FALSE(chain.reader.voxels().empty());
        kx::CurveData otherObject;
        if (way == 0) {
            KXDeleteModule(chain.load.release());
        } else if (way == 1) {
            KXFieldDisconnect(chain.reader.field("inVolume"));
            KXBaseFieldSetPtr(chain.reader.field("inVolume"), nullptr);
            chain.load.touch("close");
        } else if (way == 2) {
            KXBaseFieldSetPtr(chain.reader.field("inVolume"), &otherObject);
            chain.load.touch("close");
        } else {
            const KXSensor closer(chain.reader.field("isValid"), [&](void*) { chain.load.touch("close"); });
            chain.load.touch("filename");
        }
        EXPECT_FALSE(chain.reader.image());
        EXPECT_EQ(chain.reader.value("isValid"), "FALSE");
        // Checks both in one: FALSE, followed by an empty text.
        EXPECT_EQ(info.value("isValid") + info.value("info"), "FALSE");
        EXPECT_EQ(bxVolumeData::getNumInstances(), 0);
    }
}

TEST_F(KXBrix, aListenerOfOneOutputFindsTheOthersNew)
{
    Chain chain({40, 30, 20, 1, 1, 1}, bxImage::UInt16, 0, 999, "BrixVolumeToOrthoImages");
    ASSERT_EQ(chain.build().reader.voxels(2).size(), 24000u);
    size_t numVoxels = 0;
    const KXSensor listener(chain.reader.field("output0"), [&](void*) { numVoxels = chain.reader.voxels(2).size(); });
    chain.reader.set("nodeHeight", "1");
    // 40 x 30 x 20 voxels become 20 x 15 x 10 = 3000 at height 1. With 24000, output 2 would still
    // have been the former image when output 0 told its listener.
    EXPECT_EQ(numVoxels, 3000u);
}

TEST_F(KXBrix, theCacheManagerShowsThePropertiesAndClears)
{
    const FileChain chain;
    const Module manager("BrixCacheManager");
    const auto limits = [&] { return manager.value("cacheSize") + ' ' + manager.value("textureCacheSize"); };
    // The field only displays: the 7 does not stay, and the limit in force is shown again.
    manager.set("cacheSize", "7");
    EXPECT_EQ(limits(), "500 116");
    chain.reader.voxels();
    manager.touch("updateInfo");
    EXPECT_EQ(manager.value("info").rfind("Image cache: 4/500 MB", 0), 0u) << manager.value("info");
    manager.touch("clearCache");
    EXPECT_EQ(manager.value("info").rfind("Image cache: 0/500 MB", 0), 0u);

    using Properties = std::map<std::string, int>;
    Properties properties;
    KXApplicationPropertiesHook hook;
    hook.userData = &properties;
    // The map comes in as the hook's user data. A property that is not in it reads as 0 and still
    // counts as found.
    hook.getInt = [](void* all, const char* name, short* found) {
        *found = 1;
        return (*static_cast<Properties*>(all))[name];
    };
    KXSetApplicationPropertiesHook(&hook);
    // 75 percent of 10 MB are 7.5 and give 8. Negative settings count as 0 before they are
    // multiplied, or -10 and -10 percent would give 1.
    for (const auto& [data, memory, percentage, expected] :
         {std::tuple{9000, 10, 75, "9000 8"}, {-1, 16000, 50, "0 8000"}, {1, -10, -10, "1 0"}}) {
        properties = {
            {"BrixVolumeDataCacheInMB", data},
            {"TextureMemoryInMB", memory},
            {"BrixTextureCachePercentage", percentage}};
        manager.touch("updateInfo");
        EXPECT_EQ(limits(), expected);
    }
    // The hook holds the address of the local map, so it is taken off before the map goes.
    KXSetApplicationPropertiesHook(nullptr);
}
