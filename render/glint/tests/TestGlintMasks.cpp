#include "gnMaskUndo.h"
#include "gnMatrices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using Words = std::vector<std::uint16_t>;
constexpr int nx = 41, ny = 26, nz = 37;

Words wordsOf(const gnMask& mask)
{
    return Words(mask.getMaskData(), mask.getMaskData() + mask.getSize());
}

template <class Visit> void forEachVoxel(Visit visit)
{
    for (int i = 0; i < nx * ny * nz; ++i) {
        visit(i, i % nx, i / nx % ny, i / nx / ny);
    }
}

/// Turned, sheared and stretched; the centre may lie outside the volume. Now and then in perspective.
void placeAtRandom(gnMask& mask, std::mt19937& random)
{
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
    float toMask[4][4] = {{}, {}, {}, {between(-8, nx + 8), between(-8, ny + 8), between(-8, nz + 8), 1}};
    const float size = between(4, 40);
    for (int i = 0; i < 9; ++i) {
        toMask[i / 3][i % 3] = between(-size, size);
    }
    float toObject[4][4];
    ASSERT_TRUE(gnMatrices::invert4dMatrix(toMask, toObject));
    toObject[0][3] = random() % 8 ? 0 : 0.01f;
    toObject[3][3] = 1;
    mask.setTransform(toMask[0], toObject[0]);
}

bool isInFigure(const gnMask& mask, int figure, int voxelX, int voxelY, int voxelZ)
{
    float toMask[16];
    float m[16];
    mask.getTransform(toMask, m);
    float p[4];
    for (int i = 0; i < 4; ++i) {
        p[i] = m[i] * float(voxelX) + m[4 + i] * float(voxelY) + m[8 + i] * float(voxelZ) + m[12 + i];
    }
    const float x = p[0] / p[3], y = p[1] / p[3], z = p[2] / p[3];
    const bool ball = x * x + y * y + z * z <= 1;
    const bool slab = std::abs(y) < 1;
    const bool wedge = slab && std::abs(x) - z < 1;
    const bool cone = 2 * std::sqrt(x * x + z * z) + y < 1;
    const bool inside[] = {
        slab && std::abs(x) < 1 && std::abs(z) < 1,
        ball,
        slab && x * x + z * z < 1,
        y < 0,
        wedge && z < 1,
        wedge,
        cone && y > -1,
        cone,
        ball && y >= 0,
        ball && y >= 0 && x >= 0,
        ball && y >= 0 && x >= 0 && z >= 0};
    return inside[figure - 1];
}

bool isPainted(const gnMask& mask, int figure, int x, int y, int z)
{
    const int first[3] = {x / 3 * 3, y / 3 * 3, z / 3 * 3};
    const int count[3] = {std::min(3, nx - first[0]), std::min(3, ny - first[1]), std::min(3, nz - first[2])};
    const int cx = first[0] + count[0] / 2, cy = first[1] + count[1] / 2, cz = first[2] + count[2] / 2;
    const auto in = [&](int i, int j, int k) { return int(isInFigure(mask, figure, i, j, k)); };
    switch (mask.getPrecision()) {
    case GN_MASK_PRECISION_CENTER:
        return in(cx, cy, cz);
    case GN_MASK_PRECISION_VOTE:
        return in(cx, cy, cz) + in(first[0], cy, cz) + in(first[0] + count[0] - 1, cy, cz) + in(cx, first[1], cz) +
                   in(cx, first[1] + count[1] - 1, cz) + in(cx, cy, first[2]) + in(cx, cy, first[2] + count[2] - 1) >=
               4;
    default:
        return in(x, y, z);
    }
}

std::uint16_t combine(std::uint16_t word, std::uint16_t bits, int operation)
{
    const int results[] = {bits, word & bits, word | bits, word ^ bits};
    return std::uint16_t(results[operation - 1]);
}

Words morphed(Words words, bool dilate, std::uint16_t testBits, std::uint16_t morphBits)
{
    for (std::uint16_t& word : words) {
        word &= 0x7fff;
    }
    Words result = words;
    forEachVoxel([&](int i, int x, int y, int z) {
        const auto has = [&](int index) { return (words[index] & testBits) != 0; };
        const auto differs = [&](bool exists, int offset) { return exists && has(i + offset) != has(i); };
        const bool border = differs(x > 0, -1) || differs(x < nx - 1, 1) || differs(y > 0, -nx) ||
                            differs(y < ny - 1, nx) || differs(z > 0, -nx * ny) || differs(z < nz - 1, nx * ny);
        if (border && has(i) != dilate) {
            result[i] = (dilate ? words[i] | morphBits : words[i] & ~morphBits) & 0x7fff;
        }
    });
    return result;
}

/// Draws something at random and returns what brute force makes of it.
Words drawAtRandom(gnMask& mask, int figure, int operation, int precision, std::mt19937& random)
{
    Words expected = wordsOf(mask);
    const auto bits = std::uint16_t(random());
    const auto morphBits = std::uint16_t(random());
    placeAtRandom(mask, random);
    mask.setPrecision(GN_MASK_PRECISION(precision));
    const std::size_t count = mask.draw(GN_MASK_FIGURES(figure), bits, GN_MASK_OPS(operation), morphBits);
    if (figure >= GN_MASK_DILATE) {
        return morphed(expected, figure == GN_MASK_DILATE, bits, morphBits);
    }
    std::size_t painted = 0;
    std::size_t outsideBox = 0;
    const gnBBox box = mask.getBBox(-1);
    forEachVoxel([&](int i, int x, int y, int z) {
        if (figure == GN_MASK_VOLUME || isPainted(mask, figure, x, y, z)) {
            expected[i] = combine(expected[i], bits, operation);
            ++painted;
            outsideBox += !box.isInside(x, y, z);
        }
    });
    EXPECT_EQ(count, painted);
    EXPECT_EQ(outsideBox, 0u);
    EXPECT_EQ(bool(box.isDefault()), painted == 0);
    return expected;
}

} // namespace

TEST(GlintMasks, FiguresEqualBruteForce)
{
    std::mt19937 random(1);
    gnMask mask(nx, ny, nz);
    ASSERT_TRUE(wordsOf(mask) == Words(nx * ny * nz));
    for (int figure = GN_MASK_BOX; figure <= GN_MASK_VOLUME; ++figure) {
        for (int i = 0; i < 36; ++i) {
            const Words expected = drawAtRandom(mask, figure, 1 + i % 4, 1 + i % 3, random);
            ASSERT_TRUE(wordsOf(mask) == expected) << "figure " << figure << ", drawing " << i;
        }
    }
}

TEST(GlintMasks, ARandomHistoryEqualsAListOfCopies)
{
    for (unsigned slots : {0, 2, 5}) {
        SCOPED_TRACE(slots);
        std::mt19937 random(slots);
        Words callers(nx * ny * nz);
        std::generate(callers.begin(), callers.end(), [&] { return random() % 50 == 0; });
        gnMaskUndo mask(nx, ny, nz, slots == 2 ? nullptr : callers.data(), slots);
        std::vector<Words> states{wordsOf(mask)};
        unsigned position = 0;
        unsigned mostSnapshots = 0;
        for (int step = 0; step < 250; ++step) {
            const unsigned count = 1 + random() % (step % 20 ? 3 : 90);
            const int boxesSeen = mask.getMaskCompareCounter() + 1;
            const Words before = wordsOf(mask);
            switch (random() % 4) {
            case 0:
                mask.undo(count);
                position -= std::min(count, position);
                break;
            case 1:
                position += mask.redo(count);
                break;
            default:
                // Only some drawings count as slow.
                mask.setMaxUndoTime(random() % 2 ? 0 : 1e9);
                const int figure = random() % 3 ? 1 + random() % 12 : GN_MASK_DILATE + random() % 2;
                states.resize(++position);
                states.push_back(drawAtRandom(mask, figure, 1 + step % 4, 1 + step % 3, random));
            }
            ASSERT_TRUE(wordsOf(mask) == states.at(position)) << "step " << step;
            ASSERT_EQ(mask.getNumUndos(), position);
            ASSERT_EQ(mask.getNumRedos(), states.size() - 1 - position);
            ASSERT_TRUE(before == states[position] || !mask.getBBoxSince(boxesSeen).isDefault());
            mostSnapshots = std::max(mostSnapshots, mask.getNumUndoBufs());
        }
        EXPECT_EQ(mostSnapshots, slots ? slots - 1 : 0);
    }
}

TEST(GlintMasks, UndoKeepsWhatWasThereBeforeTheHistoryBegan)
{
    gnMaskUndo mask(4, 4, 4, nullptr, 0);
    mask.draw(GN_MASK_FILL, 1, GN_MASK_SET, 1);
    mask.clear();
    EXPECT_EQ(mask.undo(3), 3u);
    mask.draw(GN_MASK_FILL, 2, GN_MASK_OR, 1);
    mask.undo(1);
    EXPECT_EQ(wordsOf(mask), Words(64, 1));

    mask.useUndoing(0);
    mask.draw();
    EXPECT_EQ(mask.getNumUndos() + mask.getNumRedos(), 0u);
}

TEST(GlintMasks, AUsersFigureIsReplayedWithItsOwnFunction)
{
    gnMaskUndo mask(30, 1, 1, nullptr, 0);
    mask.setPrecision(GN_MASK_HIGH);
    EXPECT_EQ(mask.draw(GN_MASK_USER, 1, GN_MASK_OR, 1), 0u);
    mask.setRasterFunction([](float x, float, float, gnMask*) -> short { return x == 3 || x == 28; });
    EXPECT_EQ(mask.draw(GN_MASK_USER, 1, GN_MASK_OR, 1), 2u);
    const Words first = wordsOf(mask);
    mask.setRasterFunction([](float, float, float, gnMask*) -> short { return 1; });
    mask.draw(GN_MASK_USER, 2, GN_MASK_OR, 1);
    mask.undo(1);
    EXPECT_EQ(wordsOf(mask), first);
}

TEST(GlintMasks, BoxesTellWhatChangedSince)
{
    gnMask mask(64, 64, 64);
    EXPECT_EQ(mask.getMaskCompareCounter(), -1);
    EXPECT_EQ(mask.draw(GN_MASK_FILL, 0, GN_MASK_SET, 1), 64u * 64 * 64);
    EXPECT_EQ(mask.draw(GN_MASK_SPHERE, GN_MASK_SET, 1), 0u);
    mask.setPrecision(GN_MASK_HIGH);
    EXPECT_EQ(mask.draw(GN_MASK_SPHERE, GN_MASK_SET, 1), 4u);
    EXPECT_EQ(mask.draw(GN_MASK_FILL, GN_MASK_ANY, 1), 0u);
    mask.activateBBStack(0);
    mask.draw(GN_MASK_ERODE, GN_MASK_SET, 1);

    EXPECT_EQ(mask.getMaskCompareCounter(), 3);
    EXPECT_TRUE(mask.getBBoxSince(-1).isEqual({0, 65, 0, 65, 0, 65}));
    EXPECT_TRUE(mask.getBBoxSince(1).isEqual({0, 12, 0, 12, 0, 12}));
    EXPECT_TRUE(mask.getBBox(5).isDefault());
}

TEST(GlintMasks, ACopyOfAShiftedMaskOwnsItsWords)
{
    Words callers(2 * 2 * 3);
    gnMaskUndo mask(2, 2, 2, callers.data(), 0);
    mask.setShiftZ(1);
    mask.draw(GN_MASK_FILL, 5, GN_MASK_SET, 1);
    gnMaskUndo copy = mask;
    copy.maskXor(1, 1, 1, 1);
    EXPECT_EQ(wordsOf(copy), (Words{5, 5, 5, 5, 5, 5, 5, 4}));
    copy.undo(1);
    EXPECT_EQ(wordsOf(copy), Words(8));
    EXPECT_EQ(callers, (Words{0, 0, 0, 0, 5, 5, 5, 5, 5, 5, 5, 5}));
}

TEST(GlintMasks, EmptyMasksAndBrokenMatricesDoNoHarm)
{
    for (unsigned size : {0, 1, 13}) {
        for (float element : {0.0f, NAN, INFINITY}) {
            gnMaskUndo mask(size, 13, size, nullptr, 3);
            const std::vector<float> matrix(16, element);
            mask.setTransform(matrix.data(), matrix.data());
            for (int figure = -1; figure <= 16; ++figure) {
                const bool whole = figure >= GN_MASK_VOLUME && figure <= GN_MASK_ERODE;
                EXPECT_EQ(mask.draw(GN_MASK_FIGURES(figure), GN_MASK_XOR, 1), whole ? mask.getSize() : 0);
            }
            mask.undo(100);
            EXPECT_EQ(wordsOf(mask), Words(mask.getSize()));
        }
    }
}
