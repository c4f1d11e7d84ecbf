#include "gn.h"
#include "gnBBox.h"
#include "gnColor4f.h"
#include "gnLargeArray.h"
#include "gnMatrices.h"
#include "gnTriangle2d.h"

#include <gtest/gtest.h>

#include <random>
#include <sys/sysinfo.h>

namespace {

const float unitCube[8][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};

} // namespace

TEST(GlintValues, InitialisesOnce)
{
    EXPECT_EQ(gn::isInitialized(), 0);
    gn::Init();
    gn::Init();
    EXPECT_EQ(gn::isInitialized(), 1);
}

TEST(GlintValues, ColoursPackWithRedLowestAndSurviveTheWayBack)
{
    EXPECT_EQ(gnColor4f(1, 0.5f, 0, 0.25f).getPacked(), 0x3f007fffu);
    EXPECT_EQ(gnColor4f(7, -1, NAN, INFINITY).getPacked(), 0xff0000ffu);
    for (uint32_t byte = 0; byte < 256; ++byte) {
        gnColor4f color;
        color.setPacked(byte << 8 | 0xff000000);
        EXPECT_EQ(color.getPacked(), byte << 8 | 0xff000000);
        EXPECT_EQ(color.a(), 1.0f);
    }
}

TEST(GlintValues, VectorsAndTriangles)
{
    EXPECT_TRUE(gnVector3d(1, 2, 3).cross({4, 5, 6}) == gnVector3d(-3, 6, -3));
    EXPECT_FLOAT_EQ(gnVector3d(gnPoint3d(1, 1, 1), gnPoint3d(4, 1, 5)).norm().z(), 0.8f);
    EXPECT_TRUE(gnPoint2d(0, 0) == gnPoint2d(1e-15f, 0));
    EXPECT_TRUE(gnPoint2d(0, 0) != gnPoint2d(1e-15f, 0));

    const gnTriangle2d triangle({0, 0}, {2, 0}, {0, 2});
    EXPECT_FLOAT_EQ(triangle.getArea(), 2);
    EXPECT_FLOAT_EQ(triangle.getHalfCircumference(), 3.414214f);
    EXPECT_TRUE(triangle.isHitBy({0.5f, 0.5f}));
    EXPECT_TRUE(triangle.isHitBy({1, 1}));
    EXPECT_FALSE(triangle.isHitBy({1.5f, 1.5f}));
}

TEST(GlintValues, BoxesGrowAndOverlap)
{
    gnBBox box;
    box.expandBox(gnBBox(40000, 40000, 2, 5, 3, 6));
    box.expandBox(gnBBox());
    EXPECT_TRUE(box.isEqual({40000, 40000, 2, 5, 3, 6}));
    EXPECT_TRUE(box.isInvalid());
    box.expandBox(gnBBox(1, 4, 3, 9, 4, 4));
    EXPECT_TRUE(box.isEqual({1, 40000, 2, 9, 3, 6}));

    const gnBBox ten(0, 10, 0, 10, 0, 10);
    EXPECT_TRUE(ten.checkOverlap({10, 20, 0, 10, 0, 10}));
    EXPECT_TRUE(ten.checkOverlap({2, 3, 2, 3, 2, 3}));
    EXPECT_FALSE(ten.checkOverlap({0, 10, 0, 10, 11, 20}));
    EXPECT_FALSE(ten.checkOverlap(gnBBox()));
    EXPECT_FALSE(ten.isInside(5, 11, 5));
}

TEST(GlintValues, AnArrayThatOthersLeaveNoMemoryForIsRefused)
{
    struct sysinfo memory;
    ASSERT_EQ(sysinfo(&memory), 0);
    const size_t most = size_t(memory.totalram + memory.totalswap) * memory.mem_unit;
    EXPECT_THROW(gnLargeArray<char>().resize(most / 8 * 7), std::bad_alloc);
}

TEST(GlintMatrices, InversesUndoAndSingularMatricesAreRefused)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> number(-1, 1);
    float m[4][4], inverse[4][4], product[4][4];
    for (int i = 0; i < 16; ++i) {
        m[i / 4][i % 4] = number(random) + (i % 5 ? 0 : 3);
    }
    ASSERT_TRUE(gnMatrices::invert4dMatrix(m, inverse));
    gnMatrices::matrixMult4d(m, inverse, product);
    for (int i = 0; i < 16; ++i) {
        EXPECT_NEAR(product[i / 4][i % 4], i % 5 ? 0 : 1, 1e-5);
    }
    gnMatrices::setVec4d(m[2], 0, 0, 0, 0);
    EXPECT_FALSE(gnMatrices::invert4dMatrix(m, product));
    EXPECT_NEAR(product[0][0], 1, 1e-5);
}

TEST(GlintMatrices, PointsAreRows)
{
    const float m[2][2] = {{1, 0}, {1, 1}}, b[2] = {3, 2};
    float x[2];
    ASSERT_TRUE(gnMatrices::solve2dEquationArray(m, b, x));
    EXPECT_TRUE(gnPoint2d(x) == gnPoint2d(1, 2));

    float shift[4][4], moved[4];
    gnMatrices::copy4dMatrix(gnMatrices::gnUnitMatrix, shift);
    gnMatrices::translate4dMatrix(10, 20, 30, shift, 0);
    gnMatrices::pMultMat4d(1, 2, 3, 1, shift, moved);
    EXPECT_TRUE(gnPoint4d(moved) == gnPoint4d(11, 22, 33, 1));
    gnMatrices::transpone4dMatrix(shift);
    gnMatrices::matMultP4d(shift, moved, moved);
    EXPECT_TRUE(gnPoint4d(moved) == gnPoint4d(21, 42, 63, 1));
    EXPECT_EXIT(gnMatrices::translate4dMatrix(0, 0, 0, shift, 2), testing::ExitedWithCode(1), "wrong translation mode");
}

TEST(GlintMatrices, LinesMeetTriangles)
{
    const float triangle[3][3] = {{0, 0, 0}, {2, 0, 0}, {0, 2, 0}};
    const struct
    {
        float p[3], dir[3];
        short result;
    } cases[] = {
        {{0.5f, 0.5f, 3}, {0, 0, 1}, 1}, {{3, 3, 3}, {0, 0, -1}, 2}, {{1, -1, 0}, {0, 1, 0}, 3},
        {{5, 0, 0}, {-1, 1, 0}, 4},      {{0, 0, 1}, {0, 0, 0}, 5},  {{0, 0, 1}, {1, 1, 0}, 0},
        {{0, 0, -1}, {1, 1, 0}, 0},
    };
    for (const auto& line : cases) {
        float hit[3];
        EXPECT_EQ(gnMatrices::computeTriangleIntersection(line.p, line.dir, triangle, hit), line.result);
    }

    const float onEdge[3] = {1, 0, -4};
    float dz = 0;
    EXPECT_FALSE(gnMatrices::computeZlineTriIntersection(onEdge, triangle, dz, 0));
    EXPECT_TRUE(gnMatrices::computeZlineTriIntersection(onEdge, triangle, dz, 1));
    EXPECT_EQ(dz, 4);
}

TEST(GlintMatrices, LinesPassThroughBoxes)
{
    const float below[3] = {0.25f, 0.5f, -2}, beside[3] = {-1, 0.25f, 0.5f}, alongX[3] = {2, 0, 0};
    float dz[2], out[6];
    short faces[2];
    ASSERT_TRUE(gnMatrices::computeZlineBoxIntersection(below, unitCube, dz, faces, 0));
    EXPECT_TRUE(dz[0] == 2 && dz[1] == 3 && faces[0] == 0 && faces[1] == 1);
    EXPECT_FALSE(gnMatrices::computeZlineBoxIntersection(beside, unitCube, dz, faces, 1));

    ASSERT_TRUE(gnMatrices::computeBoxIntersection(beside, alongX, unitCube, out, faces));
    EXPECT_TRUE(faces[0] == 4 && faces[1] == 5);
    EXPECT_TRUE(gnPoint3d(out) == gnPoint3d(1, 0.25f, 0.5f) && gnPoint3d(out + 3) == gnPoint3d(0, 0.25f, 0.5f));
    EXPECT_FALSE(gnMatrices::computeBoxIntersection(below, alongX, unitCube, out, faces));
}
