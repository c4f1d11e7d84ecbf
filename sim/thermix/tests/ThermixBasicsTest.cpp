/*
 * Checks the building blocks under the simulation: vector arithmetic and its error messages, the
 * cache that recycles vector memory, array indexing, grid traversal and number formats. Expected
 * values are small enough to work out by hand. Since some of the messages on the error stream are
 * part of the behaviour, errorOutputOf() captures them for exact comparison.
 */
#include "alg/Format.h"
#include "alg/SmallMat.h"
#include "alg/TerminalColours.h"
#include "alg/VectorBlockCache.h"
#include "grd/Array.h"
#include "grd/Grid.h"
#include "grd/LTIndexMapper.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Vector = alg::Vector<float>;
using Cache = alg::VectorBlockCache<float>;

// Is destroyed after the tests, at program exit, when its memory must still find a working cache
// to go back to.
const Vector diesAtExit(11);

// What the work throws passes through and leaves the capture running, so work that throws has to
// catch it itself.
template <class Work> std::string errorOutputOf(Work&& work)
{
    testing::internal::CaptureStderr();
    work();
    return testing::internal::GetCapturedStderr();
}

// Records the elements in the order in which a traversal hands them over.
struct Visits : grd::Callback
{
    void exec(const grd::Element& e) override { elements.push_back({e.x, e.y, e.z, e.level}); }
    std::vector<std::array<int, 4>> elements;
};
} // namespace

TEST(Vector, Arithmetic)
{
    Vector a(2);
    a[0] = 3;
    a[1] = -4;
    EXPECT_EQ((std::array{a.norm(0), a.norm(1), a.norm(2), a * a}), (std::array{2.f, 7.f, 5.f, 25.f}));
    EXPECT_FLOAT_EQ(a.norm(3), std::cbrt(91.f));
    // Starts as (3, -4). The chain below makes it (5, -2), (20, -8), (14, -14) and (7, -7); adding
    // -2 a then leaves (1, 1).
    Vector b(a);
    (((b += 2) *= 4) -= 6) /= 2;
    b.addMultiple(a, -2);
    EXPECT_TRUE(b[0] == 1 && b[1] == 1 && a != b);
    // The temporary shares the memory of a, so assigning to it writes b's values into a.
    Vector(a, alg::FlatCopy) = b;
    EXPECT_TRUE(a == b);

    Vector many(20'000'000);
    many.setAll(1);
    EXPECT_EQ(many * many, 2e7f) << "a sum in float stops at 2^24";
    alg::Vector<unsigned char> bytes(17);
    bytes += 3;
    // Bytes wrap: 3 * 87 = 261 leaves 5, and the product 17 * 25 = 425 leaves 169.
    EXPECT_EQ(int((bytes *= 87) * bytes), 17 * 5 * 5 % 256);
}

TEST(Vector, AMismatchIsWrittenOnce)
{
    Vector a(2), b(3);
    const std::string line = "dimensions don't match : alg::Vector::operator+=\n";
    EXPECT_EQ(errorOutputOf([&] { EXPECT_THROW(a += b, alg::Exception); }), line);
    const auto catchCopy = [&] {
        try {
            a += b;
        } catch (const alg::Exception& exception) {
            // Copying a caught exception must not write its line a second time.
            EXPECT_STREQ(alg::Exception(exception).kind, "error");
        }
    };
    EXPECT_EQ(errorOutputOf(catchCopy), line);
    // This mismatch is reported without a throw, unlike the others.
    EXPECT_EQ(errorOutputOf([&] { a.addMultiple(b, 1); }), "ERROR in add: incompatible vectorlengths...\n");
    EXPECT_THROW(a = b, alg::Exception);
    EXPECT_THROW(a * b, alg::Exception);
    EXPECT_THROW(a -= b, alg::Exception);
}

TEST(VectorBlockCache, RecyclesTheNewestAndKeepsItsLimits)
{
    // Empties the cache, so that the counts below don't depend on earlier tests.
    Cache::trim(0);
    float* older = Cache::acquire(5);
    // Acquired before either block is released, so the two differ.
    float* newer = Cache::acquire(5);
    Cache::release(older, 5);
    Cache::release(newer, 5);
    EXPECT_EQ(Vector(5).data(), newer);
    EXPECT_EQ(Vector(5)[0], 0);
    // 127 sizes, none equal to another, so each leaves a new block. With the two of size 5 that
    // makes 129, one over the limit of 128, and the oldest goes.
    for (int size = 10; size < 137; ++size) {
        Vector{size};
    }
    EXPECT_EQ(Cache::blockCount(), 128);
    // Still there, so the block that was dropped is the older one. This use also makes it the
    // newest again.
    EXPECT_EQ(Vector(5).data(), newer);
    Vector{0};
    Cache::trim(2);
    // The two newest blocks remain: 20 bytes for five floats, and 4 for the empty vector.
    EXPECT_EQ(Cache::byteCount(), 24u);
    // 280 MB are more than the cache keeps, and releasing them empties it altogether.
    Cache::release(Cache::acquire(70'000'000), 70'000'000);
    EXPECT_EQ(Cache::blockCount(), 0);
}

TEST(Array, StridesAndBounds)
{
    // The stride along z is 257 * 257 = 66049, too large for the int16_t of the extents.
    grd::ScalarArray3d<unsigned char> array(257, 257, 2);
    EXPECT_EQ(array.index(256, 256, 1), array.size() - 1);
    // The array has 132098 entries, so this index is the first outside.
    EXPECT_EQ(errorOutputOf([&] { array.set(132098, 1); }), "ERROR: Array3d:set : Index = 132098 out of bounds. \n");
    EXPECT_THROW(grd::ScalarArray3d<float>(2049, 2049, 2049), alg::OutOfMemoryException);
}

TEST(Grid, TraversesItsLevels)
{
    const grd::LTIndexMapper mapper(2);
    const grd::UniformGrid grid(2, 3, mapper), flat(2, 2, mapper);
    // With 5 nodes per axis the node is 1 + 2 * 5 + 3 * 25 = 86, and its opposite corner lies 1 +
    // 5 + 25 = 31 further.
    EXPECT_EQ(mapper.localToGlobal({1, 2, 3, 2}, 7), 117);
    EXPECT_EQ(mapper.localToGlobal({0, 0, 0, 1}, 6), 60);
    EXPECT_EQ(flat.neighbourOffsets(), (std::vector{-6, -5, -4, -1, 0, 1, 4, 5, 6}));
    EXPECT_EQ(grid.volume, (std::vector{1., 1 / 8., 1 / 64.}));

    Visits down, up, none, plane;
    EXPECT_EQ(
        errorOutputOf([&] { grid.traverseFullBottomToTop(down, 1000, 0); }),
        "Traversing level 2\nTraversing level 1\nTraversing level 0\n");
    // 64 elements of level 2, 8 of level 1 and the whole grid.
    ASSERT_EQ(down.elements.size(), 73u);
    EXPECT_EQ(down.elements[6], (std::array{2, 1, 0, 2}));
    // The last element of level 1, whose coordinates go in steps of 2.
    EXPECT_EQ(down.elements[71], (std::array{2, 2, 2, 1}));
    grid.traverseFullTopToBottom(up, 1, 1000);
    ASSERT_EQ(up.elements.size(), 72u);
    EXPECT_EQ(up.elements.back(), (std::array{3, 3, 3, 2}));
    EXPECT_NE(errorOutputOf([&] { grid.traverseFullTopToBottom(none, 2, 1); }), "");
    EXPECT_TRUE(none.elements.empty());
    flat.traverse(plane);
    EXPECT_EQ(plane.elements.size(), 16u);
}

TEST(Formats, Columns)
{
    const alg::Format &compact = alg::compactMixedFormat, &wide = alg::wideMixedFormat, &sci = alg::sciColumnFormat;
    const alg::Format &fixed = alg::fixedColumnFormat, &padded = alg::zeroPaddedFormat;
    // Covers the points where the notation changes: 99.9999999 goes over to scientific since it
    // would round to 100, while 1.9999999 stays fixed. Integers and zeros print without decimals,
    // a character fills the whole column, and zero padding goes before the minus sign.
    const std::pair<std::string, const char*> cases[] = {
        {compact.format(3.14159265), "  3.141593"},
        {compact.format(-0.5f), " -0.500000"},
        {compact.format(-0.0), "  0       "},
        {compact.format(99.5L), " 99.500000"},
        {compact.format(1.9999999), "  2.000000"},
        {compact.format(99.9999999), "  1.00e+02"},
        {compact.format(0.001), "  0.001000"},
        {compact.format(0.0009), "  9.00e-04"},
        {compact.format(-0.0004), " -4.00e-04"},
        {compact.format(42), " 42       "},
        {compact.format('-'), "----------"},
        {wide.format(3.5), "       3.500000000000"},
        {wide.format(1e-9), "       1.00000000e-09"},
        {sci.format(1234.5), "+1.2345000000e+03"},
        {sci.format(7), "7                "},
        {fixed.format(3.14159), "+3.14 "},
        {fixed.format(1234.5), "+1234.50"},
        {fixed.format(0.0), "+0    "},
        {fixed.format('='), "======"},
        {padded.format(42.7), "000043"},
        {padded.format(-5), "0000-5"},
        {alg::MixedFormat(1, 2).format(1.5), " 1.5000"},
        {alg::Format().format(1 / 3.f), "0.333333"},
        {alg::ansiAlertRed, "\a\033[0;31m"}};
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(text, expected);
    }
    using Matrix = alg::SmallMat<double, 3>;
    EXPECT_EQ(
        (std::array{Matrix::identity[2][2], Matrix::identity[2][1], Matrix::zero[0][0]}), (std::array{1., 0., 0.}));
}
