// Real scans, on machines that have them in ../shared/data.

#include "CTVolume.h"
#include "kxDicomTree.h"
#include "TagwoodTag.h"
#include "TagwoodTree.h"
#include "TestFolders.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

class SortvoxScans : public testing::Test
{
protected:
    void SetUp() override
    {
        for (const char* place : {"/../shared/data/", "/../../shared/data/"}) {
            if (std::filesystem::exists(sourceFolder() + std::string(place) + "body")) {
                _folder = sourceFolder() + std::string(place);
            }
        }
        if (_folder.empty()) {
            GTEST_SKIP() << "no scans here";
        }
        BodyRegionClassification::initKX();
        KXLoadLibrary("KXImageLoad");
    }

    /// The first volume of a series, rescaled.
    CTVolume load(const char* series) const
    {
        const std::unique_ptr<void, void (*)(void*)> module(KXCreateModuleFromName("ImageLoad"), KXDeleteModule);
        KXFieldSetValue(KXModuleGetField(module.get(), "filename"), (_folder + series).c_str());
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

    std::string _folder;
};

} // namespace

TEST_F(SortvoxScans, aHeadIsFoundInEitherOrderAndInItsUpperHalf)
{
    CTVolume head = load("dicom/ct-gantry-tilt");
    EXPECT_EQ(head.classify(), BODY_REGION_HEAD);
    EXPECT_EQ(head.reversed().classify(), BODY_REGION_HEAD);
    CTVolume upperHalf = head.toWorld[2][2] < 0 ? head : head.reversed();
    upperHalf.slices.resize(head.slices.size() / 2);
    EXPECT_EQ(upperHalf.classify(), BODY_REGION_HEAD);
    EXPECT_EQ(CTNetwork().regionsOf(head), "headComplete head");
}

TEST_F(SortvoxScans, trunksShowTheirRegionsAndMRShowsNone)
{
    const std::tuple<const char*, BodyRegionResult, const char*> cases[] = {
        {"body/ct-abdomen", BODY_REGION_OTHER, "liver abdomen lowerBones"},
        {"body/ct-chest-cropped", BODY_REGION_OTHER, "upperLung lowerLung"},
        {"dicom/mr-time-series", BODY_REGION_NONE, ""}};
    for (const auto& [series, result, regions] : cases) {
        CTVolume volume = load(series);
        EXPECT_EQ(volume.classify(), result) << series;
        EXPECT_EQ(CTNetwork().regionsOf(volume), regions) << series;
    }
}
