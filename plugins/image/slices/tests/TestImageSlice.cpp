#include "kxCAPI.h"
#include "sceneBridge.h"
#include "SoSFKXImage.h"
#include "TestFolders.h"

#include "dcmtk/config/osconfig.h"
#include "dcmtk/dcmdata/dctk.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/nodes/SoGroup.h>
#include <Inventor/nodes/SoTexture2.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/SoDB.h>

#include <filesystem>
#include <string>
#include <vector>

namespace {

int trianglesOf(SoNode* node)
{
    SoDB::getSensorManager()->processDelayQueue(true);
    SoGetPrimitiveCountAction action;
    action.apply(node);
    return action.getTriangleCount();
}

struct Texture
{
    SbVec2s size{0, 0};
    std::vector<int> bytes; ///< from the lowest row, with the channels of a pixel side by side
};

/// What a new node makes of the first image of a kernel module, which is deleted.
Texture textureOf(void* source)
{
    auto* const slice = static_cast<SoGroup*>(InvCreateNodeFromName("SoImageSlice"));
    slice->ref();
    auto* const image = static_cast<SoSFKXImage*>(slice->getField("image"));
    image->connectFromKX(KXModuleGetField(source, "output0"));
    image->touch();
    SoDB::getSensorManager()->processDelayQueue(true);
    Texture texture;
    for (int i = 0; i < slice->getNumChildren(); ++i) {
        if (slice->getChild(i)->isOfType(SoTexture2::getClassTypeId())) {
            int channels = 0;
            const unsigned char* first =
                static_cast<SoTexture2*>(slice->getChild(i))->image.getValue(texture.size, channels);
            texture.bytes.assign(first, first + texture.size[0] * texture.size[1] * channels);
        }
    }
    slice->unref();
    KXDeleteModule(source);
    return texture;
}

Texture textureOf(const char* extent, const char* type, const char* offset)
{
    void* const source = KXCreateModuleFromName("TestFormula");
    KXFieldSetValue(KXModuleGetField(source, "extent"), extent);
    KXFieldSetValue(KXModuleGetField(source, "dataType"), type);
    KXFieldSetValue(KXModuleGetField(source, "offset"), offset);
    return textureOf(source);
}

} // namespace

// A face without corners makes the OpenGL driver read from nowhere.
TEST(ImageSlice, HasAFaceOnlyWhileItHasAnImage)
{
    ASSERT_TRUE(KXInit(1, 8, 23));
    ASSERT_EQ(KXLoadLibrary("KXTestModules"), 0);
    InvInitInventor();
    InvLoadLibrary((std::string(buildFolder()) + "/lib/libSoImageSlices.so").c_str());
    auto* const slice = static_cast<SoNode*>(InvCreateNodeFromName("SoImageSlice"));
    ASSERT_TRUE(slice);
    slice->ref();
    EXPECT_EQ(trianglesOf(slice), 0);

    void* const source = KXCreateModuleFromName("TestFormula");
    auto* const image = static_cast<SoSFKXImage*>(slice->getField("image"));
    image->connectFromKX(KXModuleGetField(source, "output0"));
    image->touch();
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(trianglesOf(slice), 2);

    image->disconnectFromKX();
    image->touch();
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(trianglesOf(slice), 0);
    slice->unref();
    KXDeleteModule(source);
}

TEST(ImageSlice, ShowsColoursAsTheyAreAndLargeImagesReduced)
{
    EXPECT_EQ(textureOf("2 1 1 3 1 1", "unsigned int8", "100").bytes, (std::vector<int>{100, 111, 122, 101, 112, 123}));
    EXPECT_EQ(textureOf("1 1 1 3 1 1", "unsigned int16", "25700").bytes, (std::vector<int>{100, 100, 100}));
    EXPECT_EQ(textureOf("1 1 1 3 1 1", "unsigned int16", "1606").bytes, (std::vector<int>{100, 100, 101})) << "12 bits";

    const Texture wide = textureOf("70000 40 1 1 1 1", "float", "0");
    EXPECT_LE(wide.size[0], 4096);
    ASSERT_GT(wide.size[0], 2048);
    EXPECT_EQ(wide.size[1], 3) << "as long as it is high";
    for (int x = 0; x < wide.size[0]; ++x) {
        ASSERT_NEAR(wide.bytes[size_t(x)], 255. * x / wide.size[0], 2) << x;
    }
}

/// The texture of a DICOM file of 16 bits that has one row.
std::vector<int> bytesOf(const char* colours, const char* slope, int bitsStored, const std::vector<Uint16>& pixels)
{
    const std::string name = testing::TempDir() + "xray.dcm";
    const bool isRGB = std::string(colours) == "RGB";
    DcmFileFormat file;
    DcmDataset& data = *file.getDataset();
    data.putAndInsertString(DCM_SOPClassUID, UID_DigitalXRayImageStorageForPresentation);
    data.putAndInsertString(DCM_SOPInstanceUID, "1.2");
    data.putAndInsertString(DCM_PhotometricInterpretation, colours);
    data.putAndInsertString(DCM_RescaleSlope, slope);
    data.putAndInsertString(DCM_RescaleIntercept, "0");
    data.putAndInsertUint16(DCM_SamplesPerPixel, isRGB ? 3 : 1);
    data.putAndInsertUint16(DCM_PlanarConfiguration, 0);
    data.putAndInsertUint16(DCM_Rows, 1);
    data.putAndInsertUint16(DCM_Columns, Uint16(pixels.size() / (isRGB ? 3 : 1)));
    data.putAndInsertUint16(DCM_BitsAllocated, 16);
    data.putAndInsertUint16(DCM_BitsStored, Uint16(bitsStored));
    data.putAndInsertUint16(DCM_HighBit, Uint16(bitsStored - 1));
    data.putAndInsertUint16(DCM_PixelRepresentation, 0);
    const Uint16 table[] = {2, 0, 16}, shades[] = {0, 12850};
    for (Uint16 color = 0; color < 3; ++color) {
        data.putAndInsertUint16Array(DcmTag(0x28, 0x1101 + color, EVR_US), table, 3);
        data.putAndInsertUint16Array(DcmTag(0x28, 0x1201 + color, EVR_OW), shades, 2);
    }
    data.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
    EXPECT_TRUE(file.saveFile(name.c_str(), EXS_LittleEndianExplicit).good());
    void* const load = KXCreateModuleFromName("ImageLoad");
    KXFieldSetValue(KXModuleGetField(load, "filename"), name.c_str());
    const Texture texture = textureOf(load);
    std::filesystem::remove(name);
    return texture.bytes;
}

TEST(ImageSlice, ShowsDicomPixelsAsTheirTagsSay)
{
    ASSERT_EQ(KXLoadLibrary("KXImageLoad"), 0);
    EXPECT_EQ(bytesOf("MONOCHROME2", "1", 16, {10, 50}), (std::vector<int>{0, 255}));
    EXPECT_EQ(bytesOf("MONOCHROME1", "1", 16, {10, 50}), (std::vector<int>{255, 0}));
    EXPECT_EQ(bytesOf("MONOCHROME2", "-1", 16, {10, 50}), (std::vector<int>{255, 0}));
    EXPECT_EQ(bytesOf("MONOCHROME1", "-1", 16, {10, 50}), (std::vector<int>{0, 255}));
    EXPECT_EQ(bytesOf("RGB", "1", 12, {4095, 0, 1606}), (std::vector<int>{255, 0, 100}));
    EXPECT_EQ(bytesOf("RGB", "1", 16, {65535, 0, 25700}), (std::vector<int>{255, 0, 100}));
    EXPECT_EQ(bytesOf("PALETTE COLOR", "1", 8, {0, 1}), (std::vector<int>{0, 0, 0, 50, 50, 50}));
}
