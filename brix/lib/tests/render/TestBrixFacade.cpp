// Handles, tables and texts: what needs no picture.

#include "BrixFixtures.h"
#include "bxApplyColorTable.h"
#include "bxLog.h"
#include "bxRenderStatistics.h"
#include "bxVolumeDataCreatorInterface.h"
#include "bxVolumeRenderer.h"
#include "TestFiles.h"

#include <clocale>
#include <gtest/gtest.h>

namespace {

// The raw pointer from createVolumeFromLoader passes to the unique_ptr at once, so a test that
// ends early through an ASSERT still frees the handle.
std::unique_ptr<bxVolumeDataInterface> buildHandle(bxImageLoader& loader)
{
    return std::unique_ptr<bxVolumeDataInterface>(bxVolumeRenderer::createVolumeFromLoader(loader, {bxInt3(7)}));
}

// Red carries the index of an entry, so a test can tell from a colour which entry was read. The
// added half makes truncation to a byte exact: entry 1 has 1.5 / 255, which becomes 1 again.
// Beyond entry 254 red exceeds 1.
std::vector<float> rampEntries(int count, float alpha)
{
    std::vector<float> entries;
    for (int i = 0; i < count; ++i) {
        entries.insert(entries.end(), {(i + 0.5f) / 255, 0, 1, alpha});
    }
    return entries;
}

} // namespace

// Stored values run from 0 to storedMax, while a handle gives them back in the original range.
// With equal spans that is a mere shift, which wraps in the unsigned type: 0 with an original
// minimum of -1024 reads as 64512, and with -128 in bytes as 128. With 255 steps for a span of
// 1019 the values are multiplied, 255 giving 1019, and need a second byte.
TEST(BrixFacade, aHandleGivesVoxelsBackInTheRangeOfTheirSource)
{
    const struct
    {
        Voxels voxels;
        int storedMax;
        double originalMin, originalMax;
        int numBytes;
        std::function<int(int)> expected;
    } cases[] = {
        {Voxels::Words, 4095, 0, 4095, 2, [](int v) { return v; }},
        {Voxels::Words, 4095, -1024, 3071, 2, [](int v) { return uint16_t(v - 1024); }},
        {Voxels::Bytes, 255, -128, 127, 1, [](int v) { return uint8_t(v - 128); }},
        {Voxels::Bytes, 255, 0, 1019, 2, [](int v) { return int(v * (1019.99f / 255)); }}};
    for (const auto& row : cases) {
        FormulaLoader loader({20, 17, 9}, row.voxels, 2);
        // Masking with storedMax works because 4095 and 255 have all their low bits set; another
        // maximum would need a modulo.
        loader.formula = [&](const bxInt3& at, int t, int) { return noiseAt(at.x, at.y, at.z, t) & row.storedMax; };
        loader.attributes.maxValue = row.storedMax;
        loader.attributes.originalMinValue = row.originalMin;
        loader.attributes.originalMaxValue = row.originalMax;
        const auto handle = buildHandle(loader);
        // Asserted, not expected, because the image below is sized by it and getSubImage writes
        // into that buffer.
        ASSERT_EQ(handle->getNumBytesPerSubImageChannel(), row.numBytes);

        const bxImagePointer image =
            bxImage::create(1, row.numBytes == 1 ? bxImage::UInt8 : bxImage::UInt16, {11, 9, 5}, 0, 0);
        // The box starts at 3, 6, 4 and ends with the last slice, 4 + 5 = 9. Time point 1 is read,
        // so mixing up the two time points would show in the noise.
        ASSERT_TRUE(handle->getSubImage(image->getDataPtr(), handle->getMaxDepth(), 3, 6, 4, 11, 9, 5, 1, 0));
        EXPECT_EQ(
            countDifferences(
                *image, [&](const bxInt3& at) { return row.expected(loader.formula(at + bxInt3(3, 6, 4), 1, 0)); }),
            0u)
            << row.originalMax;
        // A level below the leaves is refused, and so is time point 2, as the loader has just 0
        // and 1.
        EXPECT_FALSE(handle->getSubImage(image->getDataPtr(), handle->getMaxDepth() + 1, 0, 0, 0, 1, 1, 1, 0, 0));
        EXPECT_FALSE(handle->getSubImage(image->getDataPtr(), 0, 0, 0, 0, 8, 8, 8, 2, 0));
    }

    // Only fractions are ever stretched.
    FormulaLoader stretched({2, 1, 1}, Voxels::Bytes);
    // The two voxels hold 0 and 51. An original span of 50 is narrower than the 255 stored steps,
    // so whole numbers would merge neighbours and the handle answers in floats: 10 + 51 / 255 * 50
    // = 20.
    stretched.formula = [](const bxInt3& at, int, int) { return at.x * 51; };
    stretched.attributes.maxValue = 255;
    stretched.attributes.originalMinValue = 10;
    stretched.attributes.originalMaxValue = 60;
    const auto handle = buildHandle(stretched);
    ASSERT_EQ(handle->getSubImageDataType(), bxImage::Float);
    std::vector<float> values(2);
    ASSERT_TRUE(handle->getSubImage(values.data(), handle->getMaxDepth(), 0, 0, 0, 2, 1, 1, 0, 0));
    EXPECT_EQ(values, (std::vector<float>{10, 20}));
}

TEST(BrixFacade, aCoarserLevelWritesNoMoreThanItsShare)
{
    FormulaLoader loader({20, 17, 9}, Voxels::Bytes);
    // Neighbours in x share a value in pairs, so halving the resolution keeps the values exact:
    // coarse voxel 2 covers x = 4 and 5 and holds 40.
    loader.formula = [](const bxInt3& at, int, int) { return at.x / 2 * 20; };
    const auto handle = buildHandle(loader);
    // Each buffer is one byte longer than what should be written, and the 99 at its end must
    // survive.
    std::vector<uint8_t> voxels(4, 99), gradients(5, 99);
    // The box is given in voxels of the finest level. One level up, 7 x 3 x 2 shrinks to 3 x 1 x
    // 1, rounded down, which makes three bytes.
    ASSERT_TRUE(handle->getSubImage(voxels.data(), handle->getMaxDepth() - 1, 4, 2, 2, 7, 3, 2, 0, 0));
    EXPECT_EQ(voxels, (std::vector<uint8_t>{40, 60, 80, 99}));
    // One coarse voxel gives four bytes. The direction points along x, with 128 for a component of
    // zero. The coarse neighbours hold 20 and 60, and half their difference is the last byte, 20.
    ASSERT_TRUE(handle->getSubGradientImage(gradients.data(), handle->getMaxDepth() - 1, 4, 4, 4, 2, 2, 2, 0, 0));
    EXPECT_EQ(gradients, (std::vector<uint8_t>{255, 128, 128, 20, 99}));
}

TEST(BrixFacade, slicesThatAreHandedInBecomeACacheFile)
{
    FormulaLoader loader({19, 12, 9}, Voxels::RGB, 2, 3);
    const std::string file = scratchFile("pushed.brix");
    std::vector<char> slice(19 * 12 * 3);
    bxVolumeDataCreatorInterface creator;
    // Before setup there is nothing to add to, so the slice is refused.
    EXPECT_FALSE(creator.addSlice(slice.data()));
    // The loader has 9 slices, 2 time points and 3 u points, 54 slices in all. The short run comes
    // first, so that the file it must not leave behind cannot stem from the complete one; the
    // second run also shows that the creator can be set up again after a failure.
    for (const int numSlices : {53, 54}) {
        ASSERT_TRUE(creator.setup(loader.attributes, {bxInt3(7)}, file));
        for (int i = 0; i < numSlices; ++i) {
            // Slices are expected with z running fastest, then time, then u. Slice 53 is z = 8, t
            // = 1, u = 2.
            loader.loadBox(0, 0, i % 9, 19, 12, 1, i / 9 % 2, i / 18, slice.data());
            ASSERT_TRUE(creator.addSlice(slice.data()));
        }
        // The short circuit matters: in the run of 53 another slice would be accepted and complete
        // the volume.
        EXPECT_TRUE(numSlices < 54 || !creator.addSlice(slice.data()));
        EXPECT_EQ(creator.finish(), numSlices == 54);
        EXPECT_EQ(std::filesystem::exists(file), numSlices == 54);
    }
    EXPECT_TRUE(holdsVoxelsOf(*bxLoadVolume(file), loader));

    bxVolumeDataInterface handle;
    ASSERT_TRUE(handle.loadDataFromCacheFile(file));
    int size[4];
    handle.getVolumeSize(size[0], size[1], size[2], size[3]);
    // The fourth number is 4 although the slices hold three bytes for each voxel.
    EXPECT_EQ(std::vector(size, size + 4), (std::vector{19, 12, 9, 4}));
    EXPECT_EQ(std::pair(handle.getVolumeSizeT(), handle.getVolumeSizeU()), std::pair(2, 3));
    // A failed load also drops the volume loaded before, which the depth of -1 shows.
    EXPECT_FALSE(handle.loadDataFromCacheFile(scratchFile("none.brix")));
    EXPECT_EQ(handle.getMaxDepth(), -1);
}

TEST(BrixFacade, describesItsVolumeAndForgetsItAfterAFailedLoad)
{
    // The user's locale may write a decimal comma, yet the text below must have points.
    std::setlocale(LC_ALL, ""); // as Qt does
    bxVolumeRenderer renderer;
    EXPECT_FALSE(renderer.draw());
    FormulaLoader loader({20, 17, 9}, Voxels::Bytes);
    // One plane of voxels holds 1 and the rest 0, so the histogram has two bins and the second
    // counts 17 * 9 voxels.
    loader.formula = [](const bxInt3& at, int, int) { return at.x == 3; };
    loader.attributes.maxValue = 1;
    loader.attributes.originalMaxValue = 0.5;
    // Voxel x is 2 * world x - 5, so the inverse is 0.5 * voxel x + 2.5. The shift stands at index
    // 3, the end of the first row.
    loader.attributes.worldToVoxelMatrix[0] = 2;
    loader.attributes.worldToVoxelMatrix[3] = -5;
    renderer.loadData(renderer.Intensity, loader, {bxInt3(7)});
    EXPECT_EQ(renderer.getRequiredLutBits(), 8);
    ASSERT_EQ(renderer.getHistogramSize(), 2);
    EXPECT_EQ(renderer.getHistogram()[1], 17u * 9);
    float matrix[16];
    renderer.getVoxelToWorldMatrix(matrix);
    EXPECT_EQ(std::pair(matrix[0], matrix[3]), std::pair(0.5f, 2.5f));

    std::string text;
    renderer.getDataInfo(text);
    for (const char* line :
         {"\nVolume Size        = 20, 17, 9\n", "\nOriginalMaxValue   = 0.50000\n",
          "\n2.00000 0.00000 0.00000 -5.00000 \n"}) {
        EXPECT_NE(text.find(line), text.npos) << line;
    }
    renderer.getVolumePercentageInfo(text);
    EXPECT_NE(text.find("\nVolume 2 I: 100 G: 0 T: 0 Mem: 0\n\nVisible 0 "), text.npos) << text;

    // Returning false after a slice cancels loading. The volume shown before must then be gone as
    // well, not linger half replaced.
    loader.afterSlice = [] { return false; };
    renderer.loadData(renderer.Intensity, loader, {});
    EXPECT_FALSE(renderer.hasValidVolume());
    testing::internal::CaptureStderr();
    renderer.freeData(renderer.Secondary, 4);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "BRIX: unknown volume type\n");
}

TEST(BrixFacade, theLogFollowsTheSettings)
{
    FormulaLoader loader({9, 9, 9}, Voxels::Bytes);
    bxVolumeRenderer renderer;
    renderer.loadData(renderer.Intensity, loader, {});
    bxVolumeRenderer::RenderSettings settings;
    settings.writeLogFile = true;
    settings.logFile = scratchFile("renderer.log");
    renderer.applyRenderSettings(settings);
    bxLogLine("kept");
    // Applying the same settings again must not start the file anew, or the line written in
    // between would be lost.
    renderer.applyRenderSettings(settings);
    settings.writeLogFile = false;
    renderer.applyRenderSettings(settings);
    bxLogLine("lost");
    const std::string log = contentOf(settings.logFile);
    // Searching backwards from position 0 tests just the beginning of the text.
    EXPECT_EQ(log.rfind("time: ", 0), 0u);
    EXPECT_NE(log.find("\nSystem Info:       Linux"), log.npos);
    // Ending with this line shows two things at once: switching the log off adds nothing, and what
    // is logged afterwards does not arrive.
    EXPECT_EQ(log.substr(log.size() - 5), "kept\n");
}

TEST(BrixFacade, tablesArePaddedAndCorrectedForTheirSliceDistance)
{
    const bxColorTableProviderPointer provider = new bxRGBAColorTableTextureProvider;
    // 100 x 3 entries are padded to 256 x 4. Each given row goes on with its last entry, so column
    // 255 of row 1 repeats entry 199, while the added row is transparent.
    provider->setRGBALut(100, 3, 1, rampEntries(300, 0.75f).data());
    const bxRGBAColorTable& table = *provider->colorTable();
    EXPECT_EQ(table.getSize(), bxInt3(256, 4, 1));
    EXPECT_EQ(table.getRow<float>(1, 0)[4 * 255], 199.5f / 255);
    EXPECT_EQ(table.getRow<float>(3, 0)[3], 0);

    provider->setSliceDistance(0.5f);
    provider->setMaxDepth(2);
    // A node of height h is sampled at 0.5 * 2^h, and alpha becomes 1 - (1 - 0.75)^distance: 0.5
    // at height 0, 0.75 at 1 and 0.9375 at 2. Height 11 is beyond the maximum depth of 2 and is
    // treated like 2.
    for (const auto& [height, alpha] : {std::pair(0, 0.5f), {1, 0.75f}, {2, 0.9375f}, {11, 0.9375f}}) {
        EXPECT_FLOAT_EQ(provider->colorTableForNodeHeight(height)->getDataPtr()[3], alpha);
    }
    provider->setUseAlphaCorrection(false);
    // Without correction the very same table object comes back, not an equal copy.
    EXPECT_EQ(provider->colorTableForNodeHeight(2), &table);

    std::vector<float> entries = rampEntries(256 * 257, 1);
    provider->setRGBALut(256, 1, 1, entries.data());
    // The id stands for the content: setting equal entries or a table that is refused for its
    // height keeps it, while a single changed number gives a new one.
    const unsigned id = provider->getColorTableId();
    provider->setRGBALut(256, 1, 1, entries.data());
    testing::internal::CaptureStderr();
    provider->setRGBALut(256, 257, 1, entries.data());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "maximum lut height is 256: 257\n");
    EXPECT_EQ(provider->getColorTableId(), id);
    // Index 1023 is the alpha of the last of the 256 entries, so a comparison that stops early
    // would miss it.
    entries[1023] = 0;
    provider->setRGBALut(256, 1, 1, entries.data());
    EXPECT_NE(provider->getColorTableId(), id);
}

TEST(BrixFacade, aValueAboveTheDeclaredMaximumTakesTheLastEntry)
{
    const bxColorTablePointer table = new bxRGBAColorTable(256, 1, 1, rampEntries(256, 1).data());
    const bxImagePointer image = bxImage::create(1, bxImage::UInt16, {3, 1, 1}, 0, 4095);
    // With a maximum of 4095 an entry covers 16 values: 16 takes entry 1 and 4095 entry 255. 4096
    // would take entry 256, one past the end of the table, and must be held at the last.
    std::copy_n(std::array<uint16_t, 3>{16, 4095, 4096}.data(), 3, image->getRow<uint16_t>(0, 0));
    const bxImagePointer colors = bxApplyColorTable(*image, *table);
    // Red is the lowest byte and shows the index of the entry; blue and alpha are full throughout.
    EXPECT_EQ(countDifferences(*colors, [](const bxInt3& at) { return at.x == 0 ? 0xffff0001 : 0xffff00ff; }), 0u);
}

TEST(BrixFacade, statisticsAverageTheLastFrames)
{
    bxRenderStatistics statistics(4);
    for (int frame = 1; frame <= 6; ++frame) {
        statistics.currentFrame()._numTriangles = 10 * frame;
        statistics.currentFrame()._renderTime = frame;
        statistics.nextFrame();
    }
    // Averages take finished frames from the newest backwards: (50 + 60) / 2 = 55. The totals
    // still include frames that have left the ring: 10 * (1 + ... + 6) = 210.
    EXPECT_EQ(statistics.getAverage(2)._numTriangles, 55);
    EXPECT_EQ(statistics.getTotals()._numTriangles, 210);
    // Of the four places one belongs to the frame in progress, so asking for 99 frames gives the
    // three finished ones: (4 + 5 + 6) / 3 = 5.
    EXPECT_NE(statistics.getAverage(99).getText().find("\n_renderTime=                5.000000\n"), std::string::npos);
}
