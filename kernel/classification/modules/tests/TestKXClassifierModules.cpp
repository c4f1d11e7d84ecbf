/*
 * Checks the modules through the C interface, the way a host uses them: create by name, set
 * fields, connect, read results. The first test sends a tiny volume through a source and a cut,
 * the second sends a curve through a filter into a product. The last one compares field counts and
 * types with a table.
 */
#include "kxFields.h"
#include "KXHandles.h"
#include "kxLists.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

TEST(KXClassifierModules, slicesBecomeAnImageThatCanBeCut)
{
    for (const char* library :
         {"kxBoneSegHelper", "KXVenn", "KXBase", "KXBasicModules", "KXCoordUtils1", "KXCurveUtils", "KXProfileGraph"}) {
        EXPECT_EQ(KXLoadLibrary(library), 0) << library;
    }

    KXModuleHandle source("VolSlicesToKX"), part("SubImage");
    ASSERT_TRUE(source.get() && part.get());
    // Before the slice pointers are set, the image must report an error state.
    EXPECT_NE(KXGetImageState(source.field("output0")), 0);
    std::vector<short> first{1, 2, 3, 4, 5, 6}, second{7, 8, 9, 10, 11, 12};
    short* slices[] = {first.data(), second.data()};
    KXFieldSetIntValue(source.field("dimX"), 3);
    KXFieldSetIntValue(source.field("dimY"), 2);
    KXFieldSetIntValue(source.field("dimZ"), 2);
    KXPointerFieldSetPtr(source.field("volSlicesPtr"), slices);
    // Voxels of 2 by 2 by 5 with their origin at (-10, -20, -30), so a swapped axis or a lost
    // shift shows in the positions below.
    source.set("worldMatrix", "2 0 0 -10 0 2 0 -20 0 0 5 -30 0 0 0 1");
    KXFieldTouch(source.field("update"));
    KXFieldConnectFrom(part.field("input0"), source.field("output0"));

    std::vector<short> all(12);
    void* buffer = all.data();
    EXPECT_EQ(KXImageGetTile3D(part.field("input0"), &buffer, 0, 0, 0, 3, 2, 2, 2), 0);
    EXPECT_TRUE(std::is_sorted(all.begin(), all.end()) && all[11] == 12);
    float x, y, z;
    KXImageMapVoxelToWorld(source.field("output0"), 1, 1, 1, &x, &y, &z);
    // Slice 1 lies at 1 * 5 - 30 = -25.
    EXPECT_EQ(z, -25.f);

    for (const auto& [name, value] :
         {std::pair{"modifyX", "1"},
          {"x", "1"},
          {"sx", "9"},
          {"modifyZ", "1"},
          {"z", "1"},
          {"sz", "1"},
          {"apply", ""}}) {
        // "apply" comes last in the list, after the values that it passes on.
        part.set(name, value);
    }
    // Shrinking a vector does not move its data, so buffer still points to it.
    all.resize(4);
    EXPECT_EQ(KXImageGetTile3D(part.field("output0"), &buffer, 0, 0, 0, 2, 2, 1, 2), 0);
    // The second slice has the rows 7 8 9 and 10 11 12; starting at x = 1 drops 7 and 10.
    EXPECT_EQ(all, std::vector<short>({8, 9, 11, 12}));
    KXImageMapVoxelToWorld(part.field("output0"), 0, 0, 0, &x, &y, &z);
    // The first voxel left was voxel (1, 0, 1) of the source: -10 + 2, -20 and -30 + 5.
    EXPECT_EQ(std::tie(x, y, z), std::make_tuple(-8.f, -20.f, -25.f));
}

TEST(KXClassifierModules, curvesAreSmoothedAndCombinedUntilTheirSourceGoes)
{
    KXLoadLibrary("KXCurveUtils");
    const float values[] = {3, 0, 6, 0};
    // Declared before the modules, so it outlives them; filter holds only a pointer to it.
    kx::CurveList list;
    list.items.emplace_back().setX(4, values);
    list.items[0].setY(4, values);

    KXModuleHandle filter("CurveFilter"), product("CombineCurves");
    const auto result = [&] {
        const auto* curves = static_cast<kx::CurveList*>(KXBaseFieldGetPtr(product.field("outCurve")));
        std::vector<float> y;
        for (int i = 0; curves && i < curves->items.at(0).getNumPoints(); ++i) {
            y.push_back(curves->items[0].getY(i));
        }
        return y;
    };
    product.set("mode", "Muliply");
    filter.set("smoothingStrength", "1");
    KXBaseFieldSetPtr(filter.field("inCurves"), &list);
    KXFieldConnectFrom(product.field("inCurve1"), filter.field("outCurves"));
    // Each point is the mean of itself and its neighbours, with fewer at the ends: (3 + 0) / 2, (3
    // + 0 + 6) / 3, (0 + 6 + 0) / 3, (6 + 0) / 2. The product has one input so far and passes it
    // on.
    EXPECT_EQ(result(), std::vector<float>({1.5, 3, 2, 3}));
    KXFieldConnectFrom(product.field("inCurve2"), filter.field("outCurves"));
    filter.set("smoothingStrength", "0");
    // Both inputs now hold the unsmoothed curve, so the product is its square.
    EXPECT_EQ(result(), std::vector<float>({9, 0, 36, 0}));
    // release() gives up the handle's ownership first, otherwise the module would be deleted
    // twice.
    KXDeleteModule(filter.release());
    EXPECT_EQ(result(), std::vector<float>());
}

TEST(KXClassifierModules, modulesHaveTheFieldsThatNetworksSet)
{
    KXLoadLibrary("KXProfileGraph");
    struct Case
    {
        const char* module;
        int numFields;
        const char* field;
        const char* type;
    };
    // The count covers more than the constructor adds: WorldVoxelConvert adds 12 fields, and its
    // input connector and one further field make 14.
    const Case cases[] = {
        {"Bypass", 5, "noBypass", "BoolField"},
        {"CombineCurves", 8, "outCurve", "BaseField"},
        {"ConcatCurves", 4, "inCurves2", "BaseField"},
        {"CurveFilter", 16, "smoothingStrength", "FloatField"},
        {"FindContour2", 27, "upperMinDepth", "FloatField"},
        {"ProfileGraph", 151, "outputFractionCurves", "BaseField"},
        {"ProfileGraphAnalyze", 45, "axisModeFld", "EnumField"}, // the 44 that networks use, and errorCode
        {"SubImage", 29, "boxInput", "SubImgBoxField"},
        {"WorldVoxelConvert", 14, "voxelPos", "Vec3fField"},
        {"XMarkerListContainer", 29, "deleteAll", "NotifyField"},
        {"SelectCurves", 6, "selectCurvesFld", "StringField"},
        {"CurveArithmetic", 4, "operatorType", "StringField"},
    };
    for (const Case& c : cases) {
        KXModuleHandle module(c.module);
        EXPECT_EQ(KXModuleGetNumFields(module.get()), c.numFields) << c.module;
        EXPECT_STREQ(KXFieldGetType(module.field(c.field)), c.type) << c.module;
    }
}
