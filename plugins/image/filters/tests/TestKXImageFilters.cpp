#include "KXHandles.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

/// A row of the image x + 3 y, 20 x 6 voxels in pages of 8 x 4, behind a filter.
struct Filtered
{
    explicit Filtered(const char* type) : source("TestFormula"), filter(type)
    {
        source.set("extent", "20 6 1 1 1 1");
        source.set("pageExtent", "8 4 1 1 1 1");
        KXFieldConnectFrom(filter.field("input0"), source.field("output0"));
    }
    std::vector<double> row(int y) const
    {
        std::vector<double> values(20);
        void* buffer = values.data();
        const int error = KXImageGetTile3D(filter.field("output0"), &buffer, 0, y, 0, 20, 1, 1, 7);
        return error ? std::vector<double>() : values;
    }

    KXModuleHandle source, filter;
};

class KXImageFilters : public testing::Test
{
protected:
    static void SetUpTestSuite() { ASSERT_EQ(KXLoadLibrary("KXImageFilters"), 0); }
};

} // namespace

TEST_F(KXImageFilters, WindowGivesShadesOfTheValuesInside)
{
    Filtered image("ImageWindow");
    image.filter.set("center", "10");
    image.filter.set("width", "10");
    const std::vector<double> row = image.row(0);
    ASSERT_EQ(row.size(), 20u);
    EXPECT_EQ(row[4], 0);
    EXPECT_EQ(row[5], 0);
    EXPECT_EQ(row[10], 128);
    EXPECT_EQ(row[15], 255);
    EXPECT_EQ(row[19], 255);
    int type = 0, bytes = 0;
    KXImageGetType(image.filter.field("output0"), &type, &bytes);
    EXPECT_EQ(type, 1);
}

TEST_F(KXImageFilters, ThresholdIncludesItsLimits)
{
    Filtered image("ImageThreshold");
    image.filter.set("lower", "7");
    image.filter.set("upper", "9");
    const std::vector<double> row = image.row(1);
    ASSERT_EQ(row.size(), 20u);
    for (int x = 0; x < 20; ++x) {
        EXPECT_EQ(row[size_t(x)], x + 3 >= 7 && x + 3 <= 9) << x;
    }

    KXBeginLoadFields(image.filter.get());
    image.filter.set("lower", "0");
    KXEndLoadFields(image.filter.get());
    EXPECT_EQ(image.row(1).at(0), 1) << "a restored value makes a new image";

    int changes = 0;
    KXSensor count(image.filter.field("output0"), [&](void*) { ++changes; });
    image.filter.set("instanceName", "Bones");
    EXPECT_EQ(changes, 0) << "another name makes none";
}

TEST_F(KXImageFilters, SmoothingKeepsSlopesAcrossPagesAndDoesNotDarkenBorders)
{
    Filtered image("ImageSmooth");
    image.filter.set("sigma", "1");
    const std::vector<double> row = image.row(2);
    ASSERT_EQ(row.size(), 20u);
    // The mean of a slope is its middle.
    for (int x = 3; x < 17; ++x) {
        EXPECT_EQ(row[size_t(x)], x + 6) << x;
    }
    // At the border it is that of the neighbours that there are.
    EXPECT_EQ(row[0], 7);
    EXPECT_GE(row[19], 24);

    image.filter.set("sigma", "0");
    EXPECT_EQ(image.row(5)[19], 34);
}
