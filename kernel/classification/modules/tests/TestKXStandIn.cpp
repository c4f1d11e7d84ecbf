/*
 * Checks that modules without a calculation can still take part in a network. A real source feeds
 * a contour module whose input must be readable while its output stays invalid, and an analysis
 * must answer that it found nothing. A table then compares the field counts and types of the
 * modules, since networks set these fields by name.
 */
#include "kxFields.h"
#include "KXHandles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

TEST(KXStandIn, slicesBecomeAnImageAndNothingIsFoundInIt)
{
    for (const char* library :
         {"kxBoneSegHelper", "KXVenn", "KXBase", "KXBasicModules", "KXCoordUtils1", "KXCurveUtils", "KXProfileGraph"}) {
        EXPECT_EQ(KXLoadLibrary(library), 0) << library;
    }

    KXModuleHandle source("VolSlicesToKX"), contour("FindContour2"), analyze("ProfileGraphAnalyze");
    ASSERT_TRUE(source.get() && contour.get() && analyze.get());
    // No slices have been given yet, so the state must differ from 0, the value for a usable
    // image.
    EXPECT_NE(KXGetImageState(source.field("output0")), 0);
    std::vector<short> first{1, 2, 3, 4, 5, 6}, second{7, 8, 9, 10, 11, 12};
    short* slices[] = {first.data(), second.data()};
    KXFieldSetIntValue(source.field("dimX"), 3);
    KXFieldSetIntValue(source.field("dimY"), 2);
    KXFieldSetIntValue(source.field("dimZ"), 2);
    KXPointerFieldSetPtr(source.field("volSlicesPtr"), slices);
    source.set("worldMatrix", "2 0 0 -10 0 2 0 -20 0 0 5 -30 0 0 0 1");
    KXFieldTouch(source.field("update"));
    KXFieldConnectFrom(contour.field("input0"), source.field("output0"));

    std::vector<short> all(12);
    void* buffer = all.data();
    // Read at the input of contour, so the voxels also have to come through the connection.
    EXPECT_EQ(KXImageGetTile3D(contour.field("input0"), &buffer, 0, 0, 0, 3, 2, 2, 2), 0);
    // A buffer that was never filled is all zeros and would count as sorted too; the last value
    // rules that out.
    EXPECT_TRUE(std::is_sorted(all.begin(), all.end()) && all[11] == 12);
    float x, y, z;
    KXImageMapVoxelToWorld(source.field("output0"), 1, 1, 1, &x, &y, &z);
    EXPECT_EQ(z, -25.f);
    // The input is valid here, so the invalid output comes from the module itself.
    EXPECT_NE(KXGetImageState(contour.field("output0")), 0);

    // Set to TRUE beforehand, so that the FALSE below can only come from the update.
    analyze.set("liverExistsFld", "TRUE");
    KXFieldTouch(analyze.field("updateFld"));
    EXPECT_EQ(analyze.value("liverExistsFld"), "FALSE");
}

TEST(KXStandIn, modulesHaveTheFieldsThatNetworksSet)
{
    KXLoadLibrary("KXProfileGraph");
    struct Case
    {
        const char* module;
        int numFields;
        const char* field;
        const char* type;
    };
    // The count notices an added or lost field, and the one named field checks that a name has the
    // right type.
    const Case cases[] = {
        {"Bypass", 5, "noBypass", "BoolField"},
        {"CombineCurves", 8, "outCurve", "BaseField"},
        {"ConcatCurves", 4, "inCurves2", "BaseField"},
        {"CurveFilter", 16, "smoothingStrength", "FloatField"},
        {"FindContour2", 27, "upperMinDepth", "FloatField"},
        {"ProfileGraph", 151, "outputFractionCurves", "BaseField"},
        {"ProfileGraphAnalyze", 44, "axisModeFld", "EnumField"},
        {"SubImage", 29, "boxInput", "SubImgBoxField"},
        {"WorldVoxelConvert", 14, "voxelPos", "Vec3fField"},
        {"XMarkerListContainer", 29, "deleteAll", "NotifyField"},
        {"SelectCurves", 6, "selectCurvesFld", "StringField"},
        {"CurveArithmetic", 4, "operatorType", "StringField"},
    };
    for (const Case& c : cases) {
        KXModuleHandle module(c.module);
        EXPECT_EQ(KXModuleGetNumFields(module.get()), c.numFields) << c.module;
        // Compares the characters; EXPECT_EQ would compare the two pointers.
        EXPECT_STREQ(KXFieldGetType(module.field(c.field)), c.type) << c.module;
    }
}
