#include "SMLBoxBound.h"
#include "SMLMatrix4f.h"
#include "SMLPlane.h"

#include <gtest/gtest.h>

TEST(SML, MatricesAreRowByRowAndTheSecondFactorActsFirst)
{
    const float shift[16] = {1, 0, 0, 10, 0, 1, 0, 20, 0, 0, 1, 30, 0, 0, 0, 1};
    SMLMatrix4f matrix;
    matrix.ScaleMatrix({2, 3, 4});
    matrix.Multiply(SMLMatrix4f(shift), matrix);
    SMLVec3f point(1, 1, 1);
    matrix.TransformPoint(point, point);
    EXPECT_EQ(point, SMLVec3f(12, 23, 34));
    matrix.Transpose();
    EXPECT_EQ(SMLVec3f(matrix.m + 12), SMLVec3f(10, 20, 30));
}

TEST(SML, InvertsInPlaceAndGivesTheIdentityForSingularMatrices)
{
    const float values[16] = {0, 2, 1, 5, -3, 0, 0.5f, 7, 1, 1, 4, -2, 0.1f, 0, 0.2f, 1};
    SMLMatrix4f matrix(values);
    ASSERT_TRUE(matrix.Invert(matrix));
    matrix.Multiply(matrix, SMLMatrix4f(values));
    for (int i = 0; i < 16; ++i) {
        EXPECT_NEAR(matrix.m[i], SMLMatrix4f::IDENTITY.m[i], 1e-5);
    }
    for (const float scale : {0.0f, NAN}) {
        matrix.ScaleMatrix({1, scale, 2});
        EXPECT_FALSE(matrix.Invert(matrix));
        EXPECT_EQ(matrix, SMLMatrix4f::IDENTITY);
    }
}

TEST(SML, PlanesHaveUnitNormalsByTheRightHand)
{
    const SMLPlane plane({0, 0, 2}, {5, 0, 2}, {0, 3, 2});
    EXPECT_EQ(plane.normal, SMLVec3f(0, 0, 1));
    EXPECT_EQ(plane.d, 2);
    EXPECT_EQ(plane.Distance({7, 7, -1}), -3);
}

TEST(SML, RaysEnterBoxes)
{
    const SMLBoxBound box({5, 5, 5}, {1, 2, 3});
    const struct
    {
        SMLRay ray;
        float entry; ///< -1 for a miss
        float exit;
    } cases[] = {{{{0, 5, 5}, {2, 0, 0}, 100}, 4, 6},   {{{5, 5, 5}, {0, 0, -1}, 100}, 0, 3},
                 {{{5, 9, 5}, {5, 0, 5}}, 2, 6},        {{{0, 5, 5}, {-1, 0, 0}, 100}, -1, -1},
                 {{{0, 8, 5}, {1, 0, 0}, 100}, -1, -1}, {{{0, 5, 5}, {3, 5, 5}}, -1, -1},
                 {{{0, 5, 5}, {1, 1, 0}, 100}, -1, -1}};
    for (const auto& each : cases) {
        float entry = -1;
        float exit = -1;
        EXPECT_EQ(box.probe(each.ray, entry, exit), each.entry >= 0);
        EXPECT_EQ(entry, each.entry);
        EXPECT_EQ(exit, each.exit);
    }
}
