/*
 * Tests the whole classification on drawn patients, by the function and by the network. The
 * fixture starts the library once, collects reports, and after each test demands that no module,
 * cached page or unread report is left. A test that provokes an error therefore has to take its
 * report with tookOneError. The cases cover the regions found, measured areas, noise, interrupted
 * passes, bad arguments and missing modules.
 */
#include "kxBaseOp.h"
#include "kxLists.h"
#include "kxReports.h"
#include "Phantoms.h"

#include <gtest/gtest.h>

using namespace phantom;

namespace {

class Sortvox : public testing::Test
{
protected:
    static void SetUpTestSuite() { BodyRegionClassification::initKX(); }
    // Runs after the body of the test, when its local networks are already destroyed, so what is
    // still counted here has leaked.
    void TearDown() override
    {
        EXPECT_EQ(modules().size(), 0u);
        EXPECT_EQ(KXCacheGetCurrentSizeKB(), 0);
        EXPECT_EQ(reports.texts, std::vector<std::string>());
    }

    static std::vector<kx::BaseOp*> modules()
    {
        std::vector<kx::BaseOp*> all;
        for (int slot = 0; slot < kx::BaseOp::getNumBaseOps(); ++slot) {
            // Slots can be empty, so the number of slots is not the number of modules.
            if (kx::BaseOp* module = kx::BaseOp::getBaseOp(slot)) {
                all.push_back(module);
            }
        }
        return all;
    }

    static kx::Field* fieldOfAnyModule(const std::string& name)
    {
        for (kx::BaseOp* module : modules()) {
            kx::Field* const field = module->getFieldContainer().getField(name);
            // Modules without inputs are passed over even if they have a field of this name; of
            // the others, the first slot wins.
            if (field && module->getInputNum()) {
                return field;
            }
        }
        return nullptr;
    }

    bool tookOneError(const std::string& words)
    {
        // The size is tested first, as the other two conditions read element 0.
        const bool isIt = reports.texts.size() == 1 && reports.infos[0].messageType == KX_ERROR &&
                          reports.texts[0].find(words) != std::string::npos;
        // Taken whatever the outcome, so that the next check and TearDown start without old
        // reports.
        reports.takeMessages();
        return isIt;
    }

    Reports reports;
};

const std::vector<kx::CurveData>& curvesOf(kx::Field* field)
{
    // The cast to a reference throws if the field holds another kind of object. The result refers
    // to the field's own list and is not a copy.
    return dynamic_cast<kx::CurveList&>(*static_cast<kx::BaseField*>(field)->getBaseValue()).items;
}

std::vector<short> sliceOf(kx::Field* output, int z)
{
    // Fits the default size of draw, 300 by 300; volumes drawn smaller cannot be read with this.
    std::vector<short> voxels(300 * 300);
    void* buffer = voxels.data();
    EXPECT_EQ(KXImageGetTile3D(output, &buffer, 0, 0, z, 300, 300, 1, 2), 0);
    return voxels;
}

} // namespace

TEST_F(Sortvox, phantomsShowTheirRegions)
{
    // Sections are listed from the feet upwards, but the names follow the order in
    // CTNetwork::regions. The last three rows must show nothing: a head of just 9 mm, which is 3
    // slices, an empty table, and a cylinder of water.
    const struct
    {
        std::vector<Section> sections;
        BodyRegionResult result;
        const char* regions;
    } cases[] = {
        {{head, crown}, BODY_REGION_HEAD, "headComplete head"},
        {{chest}, BODY_REGION_OTHER, "upperLung lowerLung"},
        {{chest, neck}, BODY_REGION_OTHER, "neck upperLung"},
        {{belly, chest}, BODY_REGION_OTHER, "lowerLung liver abdomen"},
        {{belly}, BODY_REGION_OTHER, "liver abdomen"},
        {{pelvis}, BODY_REGION_OTHER, "abdomen lowerBones"},
        {{thighs}, BODY_REGION_OTHER, "legs"},
        {{calves}, BODY_REGION_OTHER, "legs"},
        {{neck, head}, BODY_REGION_HEAD, "head neck"},
        {{thighs, pelvis, belly, chest, neck, head, crown},
         BODY_REGION_HEAD,
         "headComplete head neck upperLung lowerLung liver abdomen lowerBones legs"},
        {{{9, head.ellipses}}, BODY_REGION_NONE, ""},
        {{{100, {}}}, BODY_REGION_NONE, ""},
        {{{100, {{0, 0, 110, 110, water}}}}, BODY_REGION_NONE, ""}};
    CTNetwork network; // one for all, so that nothing may stay of the scan before
    for (const auto& row : cases) {
        // The distance from the first row is the row number, which a failure then prints.
        SCOPED_TRACE(&row - cases);
        CTVolume volume = draw(row.sections, 3, 200);
        EXPECT_EQ(volume.classify(), row.result);
        EXPECT_EQ(network.regionsOf(volume), row.regions);
        // The matrix is mirrored along with the slices, so the answer may not depend on their
        // order in memory.
        EXPECT_EQ(network.regionsOf(volume.reversed()), row.regions);
    }
}

TEST_F(Sortvox, noiseShowsNothing)
{
    std::minstd_rand random;
    // Only the size, the matrix and the 20 slices are of use here; the voxels are overwritten
    // below.
    CTVolume volume = draw({{60, {}}}, 3, 200);
    for (const int highest : {300, 700, 1000, 3071}) {
        std::uniform_int_distribution<short> values(-1024, short(highest));
        for (std::vector<short>& slice : volume.slices) {
            std::generate(slice.begin(), slice.end(), [&] { return values(random); });
        }
        EXPECT_EQ(volume.classify(), BODY_REGION_NONE) << highest;
    }
    // Goes down to a single voxel. The slices keep their length, but width and height say that one
    // value counts.
    volume.width = volume.height = 1;
    volume.slices.resize(1);
    EXPECT_EQ(volume.classify(), BODY_REGION_NONE);
}

TEST_F(Sortvox, theNetworkMeasuresThePatientWithoutTheTable)
{
    CTNetwork network;
    // The network has 47 modules, and CTNetwork adds the source.
    EXPECT_EQ(modules().size(), 47u + 1);
    EXPECT_EQ(network.regionsOf(draw({belly, chest})), "lowerLung liver abdomen");
    EXPECT_EQ(KXCacheGetCurrentSizeKB(), 0) << "a pass keeps no pages";

    const auto& curves = curvesOf(network.getFieldBaseOut0());
    ASSERT_EQ(curves.size(), 12u);
    const int last = curves[0].getNumPoints() - 1;
    const auto area = [&](size_t curve) { return double(curves[curve].getY(last)); };
    // Belly and chest give 40 + 50 slices; taking 0, 2, 4 and so on ends at 88, which lies in the
    // chest, so the areas below are those of the chest.
    EXPECT_EQ(curves[0].getX(last), 88) << "every second slice of 90";
    const double lungs = 2 * leftLung.area();
    // The trunk has 614 cm² and the lungs 225, which leaves about 390; 3 percent allow for noise
    // and the voxel grid.
    EXPECT_NEAR(area(0) / (trunk.area() - lungs), 1, 0.03);
    EXPECT_NEAR(area(3) / lungs, 1, 0.03);
    EXPECT_NEAR(area(4) / (trunk.area() - muscles.area()), 1, 0.03);
    // The noise spreads muscle over values from 5 to 85, so the three curves are compared by their
    // sum.
    EXPECT_NEAR((area(5) + area(6) + area(7)) / (muscles.area() - lungs - spine.area()), 1, 0.03);
    EXPECT_NEAR(area(10) / spine.area(), 1, 0.03);
    // Nothing in the chest belongs here, and the table, about 24 cm² in a slice, may not appear
    // either.
    EXPECT_EQ(area(1) + area(2) + area(8) + area(9) + area(11), 0);

    const auto& analyzed = curvesOf(fieldOfAnyModule("inCurveList"));
    ASSERT_EQ(analyzed.size(), 24u);
    // Curve 13 is the sum of curves 5 and 6, and curve 18 the sum of their squares.
    EXPECT_NEAR(analyzed[13].getY(last), area(5) + area(6), 0.01);
    EXPECT_NEAR(analyzed[18].getY(last), area(5) * area(5) + area(6) * area(6), 1);

    const std::vector<short> patient = sliceOf(network.getFieldOutputPatientOnly(), 88);
    const std::vector<short> materials = sliceOf(network.getFieldOutputClassifiedVoxels(), 88);
    // Turns millimetres into an index. Each part is cut to a whole number before the row is
    // multiplied: (0, 133) is column 150 in row 238, so 71550.
    const auto at = [](double x, double y) { return size_t((y + 225) / 1.5) * 300 + size_t((x + 225) / 1.5); };
    // Starts in the air between the back at 115 and the table at 130, so the table has to be
    // blanked as well.
    EXPECT_TRUE(std::all_of(&patient[at(-225, 118)], &patient.back(), [](short value) { return value == -32768; }));
    EXPECT_NEAR(patient[at(leftLung.x, leftLung.y)], lung, 40);
    EXPECT_EQ(materials[at(leftLung.x, leftLung.y)], 3);
    EXPECT_EQ(materials[at(0, tableTop + 3)], 0);

    const auto& markers = dynamic_cast<kx::XMarkerList&>(*network.getFieldBaseOut1()->getBaseValue()).items;
    ASSERT_EQ(markers.size(), 3u);
    EXPECT_EQ(markers[1].name, "liver");
    // The belly is the lowest section, so its middle is at -500 + 60 = -440; 6 mm are two slices.
    EXPECT_NEAR(markers[1].position[2], -500 + belly.length / 2, 6);
    EXPECT_NEAR(
        network.getFieldWordVoxelConvertZ()->getFloatValue(), double(network.getFieldLiverMax()->getIntValue()), 0.01);
    EXPECT_EQ(network.getFieldZoom()->getIntValue(), 0);
    EXPECT_EQ(fieldOfAnyModule("lungVolume")->getStringValue(), "0");

    // This body is 600 mm wide and is cut off on both sides of the 450 mm slice. The liver of the
    // scan before must be gone, too.
    network.regionsOf(draw({{30, {{0, 0, 300, 100, muscle}}}}));
    EXPECT_EQ(network.getFieldZoom()->getIntValue(), 1);
    EXPECT_EQ(network.getFieldLiverMax()->getIntValue(), -1);
}

TEST_F(Sortvox, anInvalidOrInterruptedScanClearsTheFlags)
{
    CTNetwork network;
    // Nothing is loaded yet, so the pass has to fail and still clear the flags.
    EXPECT_EQ(network.regions(), "") << "two flags are preset";
    EXPECT_TRUE(tookOneError("invalid"));

    EXPECT_EQ(network.regionsOf(draw({pelvis})), "abdomen lowerBones");
    bool isStopped = false;
    // The callback has to be a plain function, so the lambda captures nothing and gets isStopped
    // through the pointer. The value of the assignment, 1, asks for the stop.
    KXHostSetBreakCheckCB(&isStopped, [](void* flag, void**) { return int(*static_cast<bool*>(flag) = true); });
    std::string regions;
    while (!isStopped) { // the host is asked only now and then
        regions = network.regions();
    }
    // Removed before the next pass, which is meant to run to its end.
    KXHostSetBreakCheckCB(nullptr, nullptr);
    EXPECT_EQ(regions, "");
    EXPECT_TRUE(tookOneError("interrupted"));

    // The same input again, without another load: an interrupted pass may leave nothing behind
    // that spoils the next.
    EXPECT_EQ(network.regions(), "abdomen lowerBones");
    network.setInputToInput0(nullptr, true);
    EXPECT_EQ(network.regions(), "");
    EXPECT_TRUE(tookOneError("invalid"));
}

TEST_F(Sortvox, badArgumentsAreRefusedWithTheirReason)
{
    CTVolume volume = draw({head}, 5, 150);
    const auto isRefused = [&](short** slices, int width, const double* matrix, const char* words) {
        // Starts as a head, so that the NONE must have been written by the call.
        BodyRegionResult result = BODY_REGION_HEAD;
        BodyRegionClassification::classifyVolume(slices, width, 150, 26, matrix, result);
        return result == BODY_REGION_NONE && tookOneError(words);
    };
    short** const withGap = volume.newSliceArray();
    // The gap is in the last of the 26 slices, so a check of the first pointers alone would miss
    // it.
    withGap[25] = nullptr;
    kx::Tmat4 flat = volume.toWorld, endless = volume.toWorld;
    // A column of zeros makes the matrix singular. The NAN below sits in the translation, where
    // the scale and rotation part still looks normal.
    flat[2][2] = 0;
    endless[0][3] = NAN;
    EXPECT_TRUE(isRefused(nullptr, 150, volume.toWorld.data(), "null"));
    EXPECT_TRUE(isRefused(withGap, 150, volume.toWorld.data(), "null"));
    EXPECT_TRUE(isRefused(volume.newSliceArray(), 0, volume.toWorld.data(), "below 1"));
    for (const double* matrix : {flat.data(), endless.data(), static_cast<double*>(nullptr)}) {
        EXPECT_TRUE(isRefused(volume.newSliceArray(), 150, matrix, "inverse"));
    }
    // Good calls must work after the refused ones, and repeating them lets TearDown notice
    // anything that piles up.
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(volume.classify(), BODY_REGION_HEAD);
    }
}

TEST_F(Sortvox, aMissingModuleIsNamed)
{
    for (const char* type : {"VolSlicesToKX", "SelectCurves"}) {
        const auto isNamed = [&] {
            // Takes the type away for the whole process, which is why this runs in the child
            // process of EXPECT_EXIT; the parent keeps its types for the next case.
            kx::Runtime::destroyType(type);
            return draw({head}, 5, 150).classify() == BODY_REGION_NONE && tookOneError(type) && modules().empty();
        };
        // _exit ends the child at once, without running exit handlers or static destructors, and
        // its code carries the answer to the parent.
        EXPECT_EXIT(_exit(isNamed() ? 0 : 1), testing::ExitedWithCode(0), "") << type;
    }
}
