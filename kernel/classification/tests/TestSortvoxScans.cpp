// Real scans: the examples that come along, and others on machines that have them.

#include "CTVolume.h"
#include "kxDicomTree.h"
#include "TagwoodTag.h"
#include "TagwoodTree.h"
#include "TestFolders.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace {

class SortvoxScans : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        BodyRegionClassification::initKX();
        KXLoadLibrary("KXImageLoad");
    }

    /// The first volume of a series, rescaled.
    static CTVolume load(const std::string& series)
    {
        const std::unique_ptr<void, void (*)(void*)> module(KXCreateModuleFromName("ImageLoad"), KXDeleteModule);
        KXFieldSetValue(KXModuleGetField(module.get(), "filename"), series.c_str());
        void* const output = KXModuleGetField(module.get(), "output0");
        const void* extension = nullptr;
        KXImageGetFirstImagePropertyExtensionByType(output, "DicomTreeImagePropertyExtension", &extension);
        const auto tags =
            kx::getDicomTreeFromImagePropertyExtension(static_cast<const kx::ImagePropertyExtension*>(extension));
        const auto number = [&](const char* name, double otherwise) {
            const auto tag = tags ? tags->getTag(name, Tagwood::ALL_TAGS) : nullptr;
            return tag ? tag->toDouble(0) : otherwise;
        };
        const double slope = number("RescaleSlope", 1), intercept = number("RescaleIntercept", 0);

        CTVolume volume;
        int depth = 0, other = 0;
        EXPECT_EQ(KXImageGetSize6D(output, &volume.width, &volume.height, &depth, &other, &other, &other), 0);
        for (int z = 0; z < depth; ++z) {
            void* buffer = volume.slices.emplace_back(size_t(volume.width * volume.height)).data();
            KXImageGetScaledTile3D(
                output, &buffer, 0, 0, z, volume.width, volume.height, 1, 2, 0, 1, intercept, intercept + slope);
        }
        float matrix[16] = {};
        KXImageGetVoxelToWorldMatrix(output, matrix);
        std::copy_n(matrix, 16, volume.toWorld.data());
        return volume;
    }

    static void expectRegions(const std::string& series, BodyRegionResult result, const char* regions)
    {
        CTVolume volume = load(series);
        EXPECT_EQ(volume.classify(), result) << series;
        EXPECT_EQ(CTNetwork().regionsOf(volume), regions) << series;
    }

    const std::string _examples = sourceFolder() + std::string("/modules/std/examples/");
};

} // namespace

TEST_F(SortvoxScans, aHeadIsFoundInEitherOrderAndInItsUpperHalf)
{
    CTVolume head = load(_examples + "HeadCT");
    EXPECT_EQ(head.classify(), BODY_REGION_HEAD);
    EXPECT_EQ(head.reversed().classify(), BODY_REGION_HEAD);
    CTVolume upperHalf = head.toWorld[2][2] < 0 ? head : head.reversed();
    upperHalf.slices.resize(head.slices.size() / 2);
    EXPECT_EQ(upperHalf.classify(), BODY_REGION_HEAD);
    EXPECT_EQ(CTNetwork().regionsOf(head), "head");
}

TEST_F(SortvoxScans, anAbdomenShowsItsRegions)
{
    expectRegions(_examples + "AbdomenCT", BODY_REGION_OTHER, "liver abdomen lowerBones");
}

TEST_F(SortvoxScans, aWholeHeadAndAChestShowTheirRegionsAndMRShowsNone)
{
    const char* const more = std::getenv("ORVANE_MORE_DICOM");
    const std::string folder = more ? more : "";
    if (!std::filesystem::exists(folder + "/body/ct-chest-cropped")) {
        GTEST_SKIP() << "ORVANE_MORE_DICOM names no folder with such scans";
    }
    expectRegions(folder + "/dicom/ct-gantry-tilt", BODY_REGION_HEAD, "headComplete head");
    expectRegions(folder + "/body/ct-chest-cropped", BODY_REGION_OTHER, "upperLung lowerLung");
    expectRegions(folder + "/dicom/mr-time-series", BODY_REGION_NONE, "");
}
