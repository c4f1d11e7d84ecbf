// The file format by its offsets alone, and what the reader refuses.

#include "BrixFixtures.h"
#include "bxNodeDataCreator.h"
#include "bxNodeVisitors.h"
#include "bxSimpleVolumeDataCacheWriter.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

namespace {

constexpr size_t header = 2048;

// A file's contents in memory, read and changed as numbers at byte offsets. It knows nothing of
// the library's own structures, so a field that moves there shows in the tests.
struct Bytes
{
    template <class T = int32_t> T get(size_t offset) const
    {
        T value{};
        std::memcpy(&value, data.substr(offset, sizeof value).data(), sizeof value);
        return value;
    }

    template <class T = int32_t> std::vector<T> getAll(size_t offset, size_t count) const
    {
        std::vector<T> values;
        while (values.size() < count) {
            values.push_back(get<T>(offset + values.size() * sizeof(T)));
        }
        return values;
    }

    template <class T = int32_t> void put(size_t offset, const std::vector<T>& values)
    {
        data.resize(std::max(data.size(), offset + values.size() * sizeof(T)));
        std::memcpy(&data[offset], values.data(), values.size() * sizeof(T));
    }

    std::string save() const
    {
        const std::string name = scratchFile("made.brix");
        // Removed first, as writing into the same file would change it under a volume that still
        // has it open.
        std::filesystem::remove(name);
        std::ofstream(name, std::ios::binary) << data;
        return name;
    }

    std::string data;
};

using Ints = std::vector<int32_t>;

/// 7 x 3 x 2 voxels in nodes of 4: a root and two leaves for each of 2 x 3 time points.
struct CacheFile : testing::Test
{
    // 1024 bins of four bytes. With the 2048 and 232 bytes before them, the six root offsets begin
    // at 6376 and the node records at 6424.
    static constexpr size_t histogramSize = 4 << 10;
    static constexpr size_t roots = header + 232 + histogramSize;
    static constexpr size_t table = roots + 6 * 8;

    // Writes the file through the factory and keeps its bytes. The first leaf has voxels from 1 +
    // 100 t + 200 u to 23 more, the second has 9 throughout, so one leaf needs an image and the
    // other is uniform.
    CacheFile()
    {
        loader.formula = [](const bxInt3& at, int t, int u) {
            return at.x < 4 ? 1 + at.x + 10 * at.y + 100 * t + 200 * u : 9;
        };
        loader.attributes.minValue = 1;
        loader.attributes.maxValue = 1000;
        loader.attributes.originalMinValue = -1024.5;
        loader.attributes.originalMaxValue = 1234567;
        loader.attributes.voxelSize[2] = 2.5f;
        loader.attributes.worldToVoxelMatrix[7] = -8;
        buildVolume(loader, 4, 1, name);
        file.data = contentOf(name);
    }

    // Expects no volume, a message that begins with BRIX, and all counted resources given back.
    // The only line break must be the last character, so a message of several lines needs a check
    // of its own.
    static void expectRefused(const Bytes& bytes)
    {
        const auto before = countResources();
        testing::internal::CaptureStderr();
        EXPECT_FALSE(bxLoadVolume(bytes.save()));
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(message.rfind("BRIX: ", 0) == 0 && message.find('\n') == message.size() - 1) << message;
        EXPECT_EQ(countResources(), before);
    }

    FormulaLoader loader{{7, 3, 2}, Voxels::Words, 2, 3};
    std::string name = scratchFile("written.brix");
    Bytes file;
};

} // namespace

TEST_F(CacheFile, HasEveryFieldAtItsOffset)
{
    // The text shows the original maximum rounded to six digits, while the binary header has all
    // of 1234567 as a double.
    std::string text =
        "#BRIX cache file\n#V0.51\n#BINARY DATA! DO NOT CHANGE!\n#textHeaderSize= 2048\n#size= 7 3 2 2 3\n"
        "#voxelSize= 1 1 2.5\n#nodeSize= 4 4 4\n#padSize= 1\n#histogramSize= 1024\n#imageNumChannels= 1\n"
        "#imageNumBytesPerChannel= 2\n#imageMinMaxValues= 1 1000\n"
        "#imageOriginalMinMaxValues= -1024.5 1.23457e+06\n";
    text.resize(header);
    EXPECT_EQ(file.data.substr(0, header), text);
    EXPECT_EQ(file.getAll(header, 13), (Ints{0, 51, 2048, table - header, 7, 3, 2, 0, 0, 0, 7, 3, 2}));
    EXPECT_EQ(file.getAll<float>(header + 52, 3), (std::vector<float>{1, 1, 2.5f}));
    EXPECT_EQ(file.getAll(header + 64, 4), (Ints{4, 1, 8, 2}));
    EXPECT_EQ(file.get<float>(header + 80 + 7 * 4), -8);
    EXPECT_EQ(file.getAll(header + 144, 6), (Ints{3, 1, 2, 1, 1000, 0}));
    EXPECT_EQ(file.getAll<double>(header + 168, 2), (std::vector<double>{-1024.5, 1234567}));
    EXPECT_EQ(file.getAll(header + 184, 12), (Ints{1, 4, 1, 0, 255, 0, histogramSize, 10, 0, 0, 2, 3}));
    // Bin 9 counts the uniform part: 3 x 3 x 2 voxels at each of six time points, 108 in all. The
    // first leaf's values end in 1 to 4, so none of them adds to it.
    EXPECT_EQ(file.get(header + 232 + 9 * 4), 3 * 3 * 2 * 6);
    // Each tree has three records of 200 bytes but only two images of 5 x 5 x 5 x 2 = 250, since
    // the uniform leaf stores none: 6424 + 6 x 1100 = 13024.
    EXPECT_EQ(file.data.size(), table + 6 * (3 * 200 + 2 * 250));

    for (int tree = 0; tree < 6; ++tree) {
        const int64_t root = table + tree * 600;
        const int64_t leaf = root + 200;
        const int64_t uniform = root + 400;
        const int first = 1 + 100 * (tree / 3) + 200 * (tree % 3);
        EXPECT_EQ(file.get<int64_t>(roots + 8 * tree), root);
        EXPECT_EQ(file.getAll<int64_t>(root, 9), (std::vector<int64_t>{2, leaf, uniform, 0, 0, 0, 0, 0, 0}));
        EXPECT_EQ(file.getAll(root + 72, 13), (Ints{0, 0, 0, 8, 8, 8, 0, 0, 0, 7, 3, 2, 0x8}));

        // Least and greatest value. The leaf's image reaches one voxel further, to x = 4, where
        // the value is 9, so its minimum is 9 except in the first tree, which has a 1.
        EXPECT_EQ(
            file.getAll<uint16_t>(leaf + 124, 2),
            (std::vector<uint16_t>{uint16_t(std::min(first, 9)), uint16_t(first + 23)}));
        EXPECT_GT(file.get<float>(leaf + 136), 1e-5);
        EXPECT_NEAR(file.get<float>(root + 140), file.get<float>(leaf + 140) / 8, 1e-8);
        EXPECT_EQ(file.getAll(leaf + 176, 2), (Ints{250, 0}));
        // The voxel at 3, 2, 1 has index 3 + 10 + 25 = 38 in the padded image, so it lies 76 bytes
        // in. It is the largest of the leaf.
        EXPECT_EQ(file.get<uint16_t>(file.get<int64_t>(leaf + 184) + 2 * (3 + 5 * 2 + 25 * 1)), first + 23);

        EXPECT_EQ(file.getAll(uniform + 72, 14), (Ints{4, 0, 0, 8, 4, 4, 4, 0, 0, 7, 3, 2, 0x18, 9 << 16 | 9}));
        // 9 / 4 is 2, so bit 2 makes the first number 4. The image's size and place, at 176 and
        // 184, are zero here.
        EXPECT_EQ(file.getAll(uniform + 144, 14), (Ints{1 << 9 / 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    }
}

TEST_F(CacheFile, GivesBackTheVolume)
{
    const bxVolumeDataPointer volume = bxLoadVolume(name);
    ASSERT_TRUE(volume);
    EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
    double original[2];
    volume->getOriginalMinMaxValues(original[0], original[1]);
    EXPECT_TRUE(original[0] == -1024.5 && original[1] == 1234567);
    EXPECT_EQ(volume->getVoxelSize(), bxFloat3(1, 1, 2.5f));
    EXPECT_EQ(volume->getMatrix(), SMLMatrix4f(loader.attributes.worldToVoxelMatrix));
    EXPECT_EQ(volume->getValueMask(), 1023);
    EXPECT_EQ(volume->getNumValidLeafNodes(), 2);
    EXPECT_EQ(volume->getHistogram()->getBins()[9], 108u);
    EXPECT_EQ(volume->getOctree(1, 2)->getRoot()->getData().getMaxValue(), 524);
}

TEST_F(CacheFile, CanBeReadNodeByNodeAndRemovedOnClose)
{
    const bxPointer<bxVolumeDataCacheReader> reader = new bxVolumeDataCacheReader;
    reader->setRemoveFileOnClose(true);
    ASSERT_TRUE(reader->open(name));
    // With false the leaf's data aren't valid yet and its image can't be loaded; readNodeAtOffset
    // must come first.
    const bxVolumeDataPointer volume = reader->readVolume(false);
    bxRenderDataOctreeNode* const leaf = volume->getOctree(1, 0)->getRoot()->getChild(0);
    EXPECT_FALSE(leaf->hasFlag(bxNodeFlag::dataValid) || reader->loadNodeData(leaf, bxNodeDataKind::image));
    ASSERT_TRUE(reader->readNodeAtOffset(leaf) && reader->loadNodeData(leaf, bxNodeDataKind::image));
    EXPECT_EQ(voxelOf(*leaf->getImage(), {}), 101u);
    EXPECT_TRUE(reader->close());
    EXPECT_FALSE(std::filesystem::exists(name));
}

TEST_F(CacheFile, OfAConstantImageHasAHistogramOfOneBin)
{
    loader.formula = [](const bxInt3&, int, int) { return 5; };
    // Equal bounds leave a single bin, so all 252 voxels are counted in bin 0, not in bin 5.
    loader.attributes.minValue = loader.attributes.maxValue = 5;
    ASSERT_TRUE(buildVolume(loader, 4, 1, name));
    const bxVolumeDataPointer volume = bxLoadVolume(name);
    ASSERT_TRUE(volume);
    EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
    EXPECT_EQ(volume->getHistogram()->getBins()[0], 7u * 3 * 2 * 6);
}

TEST(WideCacheFile, IsReadAboutOnceForAllItsSlices)
{
    // One row of bricks is much larger than the cache.
    const std::string name = scratchFile("wide.brix");
    FormulaLoader loader({300, 300, 58}, Voxels::Words);
    buildVolume(loader, 29, 3, name);
    const bxVolumeDataPointer volume = bxLoadVolume(name);
    // A brick of 29 + 3 voxels a side takes 64 KiB, and 11 x 11 of them lie across one slice. That
    // is about 7.6 MiB against this limit of 1 MiB.
    const CacheLimit limit(1 << 20);
    const auto countReadBytes = [] {
        const std::string text = contentOf("/proc/self/io");
        return std::stoull(text.substr(text.find("rchar: ") + 7));
    };
    const bxImagePointer slice = volume->createImage({300, 300, 1});
    const uint64_t before = countReadBytes();
    for (int z = 0; z < 58; ++z) {
        ASSERT_TRUE(volume->readSubImage(volume->getMaxDepth(), {0, 0, z, 300, 300, z + 1}, *slice));
        bxVolumeDataCacheManager::self()->flush();
        ASSERT_EQ(
            0u, countDifferences(*slice, [&](const bxInt3& at) { return loader.getVoxel({at.x, at.y, z}, 0, 0); }));
    }
    // The voxels alone are 10,440,000 bytes, so up to 15,660,000 may be read. Loading a layer's
    // bricks anew for each of the 58 slices would take many times that.
    EXPECT_LT(countReadBytes() - before, 1.5 * 300 * 300 * 58 * 2);
}

TEST_F(CacheFile, CanHoldGradientsAndIsRefusedUntilClosed)
{
    // With a thickness of 2.5 the reader would not offer the gradients, as the changed file
    // further down shows.
    loader.attributes.voxelSize[2] = 1;
    const bxVolumeDataPointer source = buildVolume(loader, 4, 1);
    source->setHistogram(nullptr);
    bxRenderDataOctreeNode* const root = source->getOctree(0, 0)->getRoot();
    const bxImagePointer gradients = bxNodeDataCreator::updateNodeGradientImage(*source, root, GradientMethodSobel);
    bxSimpleVolumeDataCacheWriter writer;
    ASSERT_TRUE(writer.open(name) && writer.startWriting(source, bxNodeDataKind::image | bxNodeDataKind::gradient));
    forEachVoxel({2, 3, 1}, [&](const bxInt3& at) { writer.writeSubtree(source->getOctree(at.x, at.y)->getRoot()); });
    // Until close the text header carries this mark, so a file left behind by a crash is refused.
    EXPECT_NE(contentOf(name).find("#CORRUPTED, CRASHED WHILE WRITING FILE!\n"), std::string::npos);
    expectRefused({contentOf(name)});

    ASSERT_TRUE(writer.close());
    const bxVolumeDataPointer volume = bxLoadVolume(name);
    EXPECT_TRUE(!volume->getHistogram() && holdsVoxelsOf(*volume, loader));
    bxRenderDataOctreeNode* const loaded = volume->getOctree(0, 0)->getRoot();
    ASSERT_TRUE(loaded->hasFlag(bxNodeFlag::gradientCached) && volume->getLoader()->loadNodeData(loaded, false, true));
    EXPECT_EQ(
        0u, countDifferences(*loaded->getGradientImage(), [&](const bxInt3& at) { return voxelOf(*gradients, at); }));

    // Older files have the slopes of voxels, whatever their size.
    Bytes thick{contentOf(name)};
    thick.put<float>(header + 52, {1, 1, 2.5f});
    EXPECT_FALSE(bxLoadVolume(thick.save())->getOctree(0, 0)->getRoot()->hasFlag(bxNodeFlag::gradientCached));

    const bxVolumeDataPointer noCubes = bxVolumeDataFactory().createVolume(loader, {{4, 4, 6}, 1, 1, 4});
    EXPECT_FALSE(writer.open(name) && writer.startWriting(noCubes, bxNodeDataKind::image));
}

TEST_F(CacheFile, ReachesBeyond4GiB)
{
    // One leaf's record and image move far out into a sparse file.
    const int64_t far = int64_t(9) << 29;
    // A record of 200 bytes and its image of 250 go to 9 x 2^29, which is 4.5 GiB. Cut to 32 bits
    // this would be 0.5 GiB, in the empty gap of the file, and the leaf would not be found there.
    Bytes moved{file.data.substr(table + 200, 200) + file.data.substr(file.get<int64_t>(table + 200 + 184), 250)};
    moved.put<int64_t>(184, {far + 200});
    file.put<int64_t>(table + 8, {far});
    // The old image now starts with 80 zero bytes, so reading it by mistake would show as wrong
    // voxels.
    file.put(file.get<int64_t>(table + 200 + 184), Ints(20));
    const std::string sparse = file.save();
    std::fstream(sparse).seekp(far) << moved.data;

    const bxVolumeDataPointer volume = bxLoadVolume(sparse);
    ASSERT_TRUE(volume);
    EXPECT_TRUE(holdsVoxelsOf(*volume, loader));
}

TEST_F(CacheFile, IsRefusedWhenCut)
{
    // 37 shares no factor with the field sizes 4 and 8, so the cuts fall at every position within
    // a field.
    for (size_t size = 0; size < file.data.size(); size += size < header ? 512 : 37) {
        SCOPED_TRACE(size);
        expectRefused({file.data.substr(0, size)});
    }
    expectRefused({file.data.substr(0, file.data.size() - 1)});
}

TEST_F(CacheFile, IsRefusedWhenForged)
{
    // The leaf of the last tree, with t = 1 and u = 2, so its damage is noticed only if the check
    // reaches all trees.
    const size_t leaf = table + 5 * 600 + 200;
    // Some entries would pass a careless sum or product: -1 and 151 make -100 + 151 = 51, -2 times
    // -3 is the true 6, and 2^16 squared is 0 in 32 bits. An image placed 249 bytes before the end
    // lacks one of its 250.
    const std::pair<size_t, Ints> forgeries[] = {
        {header + 4, {0}},                   // unfinished
        {header + 4, {45}},                  // a version that never was
        {header, {-1, 151}},                 // one that adds up to 51
        {header + 8, {4096}},                // text header size
        {header + 12, {table - header + 8}}, // binary header size
        {header + 16, {0}},                  // extent
        {header + 16, {INT32_MAX}},          // too many levels
        {header + 16, {2000, 2000, 2000}},   // more records than the file has
        {header + 16, {6}},                  // other valid boxes
        {header + 64, {0}},                  // node size
        {header + 64, {INT32_MAX}},
        {header + 68, {0}}, // pad size
        {header + 68, {3}},
        {header + 68, {2}},  // another size of the images
        {header + 144, {1}}, // data type
        {header + 144, {6, 1, 4}},
        {header + 148, {4}},       // channels
        {header + 188, {1}},       // gradient channels
        {header + 208, {1 << 30}}, // histogram size
        {header + 212, {30}},      // histogram bits
        {header + 224, {-2, -3}},  // time points
        {header + 224, {1 << 16, 1 << 16}},
        {roots + 8, {0}}, // a root's record
        {roots + 8, {-100, -1}},
        {table + 8, {table}}, // a node that is its own child
        {leaf, {2 | 16}},     // compressed
        {leaf + 72, {1}},     // box
        {leaf + 176, {249}},  // image size
        {leaf + 176, {0}},
        {leaf + 180, {500}}, // gradients without a place
        {leaf + 184, {int(file.data.size()) - 249}},
        {leaf + 184, {-1, -1}}};
    for (const auto& [offset, values] : forgeries) {
        SCOPED_TRACE(testing::Message() << offset << ' ' << values[0]);
        Bytes forged = file;
        forged.put(offset, values);
        expectRefused(forged);
    }

    // All flags but 0x10, the one of a uniform node. Those that describe a node's state in memory
    // must not be taken from the file.
    file.put(table + 120, {-1 ^ 0x10});
    EXPECT_FALSE(
        bxLoadVolume(file.save())->getOctree(0, 0)->getRoot()->hasFlag(bxNodeFlag::inCache | bxNodeFlag::culled));

    file.put(header + 4, {52});
    testing::internal::CaptureStderr();
    EXPECT_FALSE(bxLoadVolume(file.save()));
    EXPECT_EQ(
        testing::internal::GetCapturedStderr(),
        "BRIX: Unsupported cache file version: 0.52\n (Supported version: 0.51\n)\n");

    // What lies in that place of another kind of file is no version.
    file.put(0, {0});
    const std::string foreign = file.save();
    testing::internal::CaptureStderr();
    EXPECT_FALSE(bxLoadVolume(foreign));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "BRIX: not a cache file: " + foreign + "\n");
}

TEST(OlderCacheFiles, AreRead)
{
    for (const int version : {50, 40}) {
        // 3 x 1 x 1 bytes in nodes of 2 + 1: a root and two leaves, whose voxels count up from 100, 127 and 154.
        const int headerSize = version == 50 ? 224 + 8 : 208;
        Bytes file;
        file.put(header, {0, version, 2048, headerSize, 3, 1, 1, 0, 0, 0, 3, 1, 1});
        file.put<float>(header + 52, {1, 2, 3});
        file.put(header + 64, {2, 1, 8, 2});
        file.put(header + 144, {1, 1, 1, 0, 255});
        file.put(header + 184, {1, 4, 1, 0, 255});
        if (version == 50) {
            file.put(header + 208, {8, 1, 0, 0, 11, 22});
        }
        // Version 50 has a histogram of two bins, 8 bytes, and version 40 none. Neither has root
        // offsets here, so the records follow the header directly.
        const int64_t table = header + headerSize;
        const Ints boxes[] = {
            {0, 0, 0, 4, 4, 4, 0, 0, 0, 3, 1, 1},
            {0, 0, 0, 2, 2, 2, 0, 0, 0, 2, 1, 1},
            {2, 0, 0, 4, 2, 2, 2, 0, 0, 3, 1, 1}};
        for (int i = 0; i < 3; ++i) {
            file.put(table + 200 * i, {2});
            file.put(table + 200 * i + 72, boxes[i]);
            file.put(table + 200 * i + 120, {0x8, 0x77777777});
            // 27 bytes for 3 x 3 x 3 voxels, no gradients, then the place as the low and high half
            // of a 64-bit number.
            file.put(table + 200 * i + 176, {27, 0, int(table) + 600 + 27 * i, 0, 0, 0});
        }
        file.put<int64_t>(table + 8, {table + 200, table + 400});
        for (int i = 0; i < 81; ++i) {
            // The last record ends at table + 600, so these bytes land just where the places above
            // point.
            file.data += char(100 + i);
        }

        const bxVolumeDataPointer volume = bxLoadVolume(file.save());
        ASSERT_TRUE(volume);
        EXPECT_EQ(volume->getSize().t * volume->getSize().u, 1);
        EXPECT_EQ(volume->getHistogram() ? volume->getHistogram()->getBins()[1] : 0, version == 50 ? 22u : 0u);
        // The 0x7777 stored in the record is not used for these versions: the full range of 16
        // bits is reported.
        EXPECT_EQ(volume->getCurrentOctree()->getRoot()->getData().getMaxValue(), 65535);
        const bxImagePointer row = volume->createImage({3, 1, 1});
        ASSERT_TRUE(volume->readSubImage(1, volume->getValidRegion(), *row));
        // Two voxels come from the first leaf, 127 and 128, and the third begins the second leaf
        // with 154.
        EXPECT_EQ(std::string(row->getRow<char>(0, 0), 3), "\x7f\x80\x9a");
    }
}
