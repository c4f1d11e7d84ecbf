#include "gnLookUpArray16.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

namespace {

using Rgba = std::array<float, 4>;

Rgba floatsAt(const gnLookUpCore& table, unsigned index)
{
    Rgba rgba;
    table.getElement(index, rgba.data());
    return rgba;
}

std::string errorsOf(const std::function<void()>& action)
{
    testing::internal::CaptureStderr();
    action();
    return testing::internal::GetCapturedStderr();
}

} // namespace

TEST(GlintTables, EveryWidthStartsAsTheRamp)
{
    for (unsigned bits = 2; bits <= 17; ++bits) {
        const gnLookUpCore table(7, bits);
        ASSERT_EQ(table.getNumElems(), 1u << bits);
        EXPECT_EQ(table.getElement(0), 0u);
        EXPECT_EQ(table.getElement((1u << bits) - 1), 0xffffffffu);
    }
    const gnLookUpTable bytes;
    for (unsigned i = 0; i < 256; ++i) {
        EXPECT_EQ(bytes.getElement(i), i * 0x01010101);
    }
}

TEST(GlintTables, OnlyThePackedCopyIsClamped)
{
    gnLookUpTable table;
    table.setElement(3, 1.5f, -0.2f, 0.5f, 1);
    EXPECT_EQ(table.getElement(3), 0xff7f00ffu);
    EXPECT_EQ(floatsAt(table, 3), (Rgba{1.5f, -0.2f, 0.5f, 1}));
    table.setElement(3, 0xff000080u);
    EXPECT_EQ(floatsAt(table, 3), (Rgba{0.5f, 0, 0, 0.99609375f}));
}

TEST(GlintTables, EditsReachBothCopiesAndTakeAStamp)
{
    using Table = gnLookUpTable;
    const std::vector<float> eighths(256, 0.125f);
    const std::vector<float> ones(256, 1);
    const struct
    {
        std::function<void(Table&)> edit;
        Rgba expected;
    } cases[] = {
        {[](Table& t) { t.swapRGB(); }, {0.75f, 0.5f, 0.25f, 2}},
        {[](Table& t) { t.swapRGBA(); }, {2, 0.75f, 0.5f, 0.25f}},
        {[](Table& t) { t.multChannel(2, 1, 0, 0.25f); }, {0.5f, 0.5f, 0, 0.5f}},
        {[](Table& t) { t.invertChannel(1, 0, 0, 1); }, {0.75f, 0.5f, 0.75f, 0}},
        {[](Table& t) { t.clampLut(); }, {0.25f, 0.5f, 0.75f, 1}},
        {[](Table& t) { t.copyChannel(1, 1, 0, 0, 1); }, {0.5f, 0.5f, 0.75f, 0.5f}},
        {[](Table& t) { t.copyChannel(9, 1, 0, 0, 0); }, {2, 0.5f, 0.75f, 2}},
        {[](Table& t) { t.setChannels(0, 1, 0, 1, 0.125f); }, {0.25f, 0.125f, 0.75f, 0.125f}},
        {[&](Table& t) { t.setChannels(ones.data(), eighths.data(), ones.data(), ones.data()); }, {1, 0.125f, 1, 1}},
        {[&](Table& t) { t.setChannel(2, eighths.data()); }, {0.25f, 0.5f, 0.125f, 2}},
        {[](Table& t) { t.setColor(1, 0, 1, 1, 6); }, {1, 0, 1, 1}},
        {[](Table& t) { t.setColor(1, 0, 1, 1, 7); }, {0, 0, 0, 0}},
        {[](Table& t) { t.repeat(3); }, floatsAt(Table(), 2)},
        {[](Table& t) { t.adjustAlphas(2, 1, 1, 2, 1); }, {0.25f, 0.75f, 0.75f, 2}},
        {[](Table& t) { t.adjustAlphas(3, 1, 3, 1, 1); }, {0.25f, 0.875f, 0.75f, 2}},
        {[](Table& t) { t.adjustAlphas(6, 0.5f, 1, 1, 2); }, {0.25f, 0.5f, 0.5f, 2}},
        {[](Table& t) { t.adjustAlphas(1, 1, 1, 0.5f, 3); }, {0.25f, 0.5f, 0.75f, 1}},
        {[](Table& t) {
             t.addLut(Table(t), 1, 0, -1, 0);
             t.makeRGBACopy();
         },
         {0.5f, 0.5f, 0, 2}}};
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        Table table;
        table.setElement(6, 0.25f, 0.5f, 0.75f, 2);
        const unsigned stamp = table.getChangeID();
        row.edit(table);
        EXPECT_EQ(floatsAt(table, 6), row.expected);
        EXPECT_NE(table.getChangeID(), stamp);
        for (int channel = 0; channel < 4; ++channel) {
            EXPECT_EQ(
                table.getElement(6) >> 8 * channel & 255, unsigned(std::min(row.expected[channel], 1.f) * 255.999f));
        }
    }
}

TEST(GlintTables, Windows)
{
    const struct
    {
        float start, end, center, width;
        short invert;
        std::array<float, 3> at50And100And101;
    } cases[] = {
        {0, 255, 100, 0, 0, {0, 0, 1}},
        {0, 255, 100, 200, 0, {0.25f, 0.5f, 0.505f}},
        {510, 0, 200, 400, 0, {0.25f, 0.5f, 0.505f}},
        {0, 255, 100, -200, 0, {0.75f, 0.5f, 0.495f}},
        {0, 255, 100, -200, 1, {0.25f, 0.5f, 0.505f}},
        {0, 255, -900, 200, 0, {0.75f, 1, 1}},
        {5, 5, 4, 10, 0, {1, 1, 1}},
        {5, 5, 6, 10, 0, {0, 0, 0}}};
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        gnLookUpTable table;
        table.setRGBWindow(row.start, row.end, row.center, row.width, row.invert);
        int i = 0;
        for (unsigned index : {50, 100, 101}) {
            const Rgba rgba = floatsAt(table, index);
            EXPECT_NEAR(rgba[0], row.at50And100And101[i++], 1e-5);
            EXPECT_EQ(rgba, (Rgba{rgba[0], rgba[0], rgba[0], floatsAt(gnLookUpTable(), index)[3]}));
        }
    }
}

TEST(GlintTables, ACurveRunsThroughItsPointsAndSparesTheTraceColours)
{
    gnLookUpTable table;
    table.setTraceColors();
    float points[] = {0.5f, 0.25f, 0.25f, 7};
    const std::string errors = errorsOf([&] { table.setPiecewiseLinear(1, 2, points, 1); });
    EXPECT_NE(errors.find("Lut sample (0.250000,7.000000) out of range."), std::string::npos);
    EXPECT_EQ(points[1], 1);
    for (const auto& [index, green] : {std::pair{0, 0.0}, {32, 0.5}, {64, 1.0}, {96, 0.625}, {192, 0.625}}) {
        EXPECT_NEAR(floatsAt(table, index)[1], green, 1e-4) << index;
    }
    EXPECT_EQ(table.getElement(242), trace_rgba_index_table[2]);

    float step[] = {0.499f, 0.5f, 0.501f, 1};
    errorsOf([&] { table.setPiecewiseLinear(1, 2, step, 0); });
    EXPECT_NEAR(floatsAt(table, 127)[1], 127 / 255.488, 1e-4);
}

TEST(GlintTables, TraceColoursTakeTheTopSixteenth)
{
    gnLookUpTable12 table;
    table.setTraceColor(3, 0, 0, 0, 0);
    table.setTraceColors();
    EXPECT_EQ(table.getElement(3887), 0xff2c00dcu);
    EXPECT_EQ(table.getElement(3888), 0xff7d76ffu);
    EXPECT_EQ(table.getElement(3903), 0xff7d76ffu);
    EXPECT_EQ(table.getElement(3839), gnLookUpTable12().getElement(3839));

    float red = 0;
    table.getTraceColor(2, &red, nullptr, nullptr, nullptr);
    EXPECT_EQ(red, 220 / 255.0f);

    gnLookUpCore narrow(0, 7);
    const unsigned stamps[] = {narrow.getChangeID(), table.getChangeID()};
    narrow.setTraceColorRange(3, 1, 1, 1, 1);
    table.setTraceColorRange(16, 1, 1, 1, 1);
    EXPECT_EQ(narrow.getChangeID(), stamps[0]);
    EXPECT_EQ(table.getChangeID(), stamps[1]);
}

TEST(GlintTables, ThreeTablesCanBeSavedAndComeAlongInACopy)
{
    gnLookUpTable table;
    for (float red : {0.25f, 0.5f, 0.75f}) {
        table.setChannel(0, red);
        table.push();
    }
    table.setChannel(0, 1);
    EXPECT_EQ(errorsOf([&] { table.push(); }), "Error in gnLookUpBase::push(): Too many lut pushs\n");
    gnLookUpTable copy = table;
    EXPECT_NE(copy.getChangeID(), table.getChangeID());
    for (unsigned red : {191, 127, 63}) {
        copy.pop();
        EXPECT_EQ(copy.getElement(0), red);
    }
    EXPECT_EQ(errorsOf([&] { copy.pop(); }), "Error in gnLookUpBase::pop(): Too many lut pops.\n");
    EXPECT_EQ(table.getElement(0), 255u);
}

TEST(GlintTables, RowsAreSharedOrOwnedAndACopyOutlivesItsSource)
{
    gnLookUpTable16 table;
    table.setColor(0x11223344u, 0);
    auto array = std::make_unique<gnLookUpArray16>();
    array->setLut(5, &table, 0);
    array->setLut(6, &table, 1);
    array->createEntry(0, 1);
    array->createEntry(7, 1);
    gnLookUpArray16 copy = *array;
    array.reset();
    table.setElement(9, 1u);

    EXPECT_EQ(copy.getColor(5, 9), 1u);
    EXPECT_EQ(copy.getColor(6, 9), 0x11223344u);
    EXPECT_EQ(copy.getColor(7, 65535), 0u);
    EXPECT_EQ(copy.getLutPtr(0), copy.getDefaultLutPtr());
    EXPECT_EQ(copy.getColor(65535, 65535), 0xffffffffu);
    copy.resetEntry(5);
    EXPECT_EQ(copy.getColor(5, 32768), 0x7f7f7f7fu);

    const gnLookUpTable9 nine;
    EXPECT_EQ(gnLookUpArray16(&nine).getColor(3, 512 + 511), 0xffffffffu);
}

TEST(GlintTables, RowsMix)
{
    gnLookUpTable16 red;
    gnLookUpTable16 blue;
    red.setColor(1, 0, 0, 1, 0);
    blue.setColor(0, 0, 1, 0, 0);
    gnLookUpArray16 array;
    array.createLutMix(1, &red, &blue, 0.75f, 0.5f, 1);
    EXPECT_EQ(array.getColor(1, 4), 0x7f3f00bfu);
    // Row 2 is still the default ramp when it is read.
    array.createLutMix(2, 2, 1, 0.5f, 1, 1);
    EXPECT_EQ(array.getColor(2, 65535), 0xff9f7fdfu);
}
