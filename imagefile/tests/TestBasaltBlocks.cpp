#include "MemoryFormat.h"

#include <gtest/gtest.h>

#include <random>

namespace {

std::mt19937 generator(4711);

int pick(int lowest, int highest)
{
    return std::uniform_int_distribution<int>(lowest, highest)(generator);
}

/// Where samples lie: dimensions in any order, forwards or backwards, with gaps between them.
struct Layout
{
    std::vector<int> strides;
    int64_t size = 0;
    int64_t origin = 0;

    static Layout any(const std::vector<int>& extents, int bits)
    {
        Layout layout;
        layout.strides.resize(extents.size());
        std::vector<size_t> order(extents.size());
        for (size_t d = 0; d < order.size(); ++d) {
            order[d] = d;
        }
        // Bits of a row are neighbours, always.
        std::shuffle(order.begin() + (bits == 1), order.end(), generator);
        int64_t stride = sampleBytes(bits);
        for (const size_t d : order) {
            const int extent = d == 0 && bits == 1 ? (extents[0] + 7) / 8 : extents[d];
            const bool isBackwards = !(d == 0 && bits == 1) && pick(0, 4) == 0;
            layout.strides[d] = int(isBackwards ? -stride : stride);
            layout.origin += isBackwards ? stride * (extent - 1) : 0;
            stride = stride * extent + (pick(0, 3) == 0 && !(d == 0 && bits == 1) ? sampleBytes(bits) * pick(0, 3) : 0);
        }
        layout.size = stride;
        return layout;
    }
    int64_t at(const std::vector<int>& index) const
    {
        int64_t position = origin;
        for (size_t d = 0; d < index.size(); ++d) {
            position += int64_t(index[d]) * strides[d];
        }
        return position;
    }
};

/// A module's image and a caller's buffer, and what the one has to look like after a transfer from the other.
class Case
{
public:
    explicit Case(bool isWriting) : _isWriting(isWriting)
    {
        static const int depths[] = {1, 8, 8, 12, 16, 32, 64};
        image.bits = depths[pick(0, 6)];
        const int dimensions = pick(1, 4);
        for (int d = 0; d < dimensions; ++d) {
            image.extents.push_back(pick(1, dimensions > 2 ? 7 : dimensions > 1 ? 30 : 150));
        }
        image.extents.push_back(image.bits == 1 ? 1 : pick(1, 4));
        image.colorSpace = pick(0, 1);
        image.isInverted = isWriting && image.bits <= 32 && pick(0, 5) == 0;

        const Layout own = Layout::any(image.extents, image.bits);
        image.strides.assign(own.strides.begin(), own.strides.end());
        image.origin = own.origin;
        image.data.resize(size_t(own.size));
        buffer = Layout::any(image.extents, image.bits);
        data.resize(size_t(buffer.size));
        for (std::vector<unsigned char>* const bytes : {&image.data, &data}) {
            for (unsigned char& byte : *bytes) {
                byte = static_cast<unsigned char>(generator());
            }
        }
        chooseBlocks();
        copyNaively(own);
    }

    void check() const { ASSERT_TRUE(_isWriting ? image.data == expected : data == expected); }

    MemoryImage image;
    Layout buffer;
    std::vector<unsigned char> data, expected;

private:
    void chooseBlocks()
    {
        const int count = int(image.extents.size());
        for (int d = 0; d < count; ++d) {
            const int extent = image.extents[size_t(d)];
            int size = pick(0, 2) == 0 ? 0 : pick(0, 1) ? extent : pick(1, extent);
            if (d == 0 && image.bits == 1 && size < extent) {
                size = size / 8 * 8;
            }
            image.unit.push_back(size);
        }
        if (pick(0, 1)) {
            image.unitStrides = Layout::any(image.extents, image.bits).strides;
        }
        if (pick(0, 2) == 0) {
            for (int d = 0; d < count; ++d) {
                image.order.push_back(d);
            }
            std::shuffle(image.order.begin(), image.order.end(), generator);
        }
    }

    void copyNaively(const Layout& own)
    {
        expected = _isWriting ? image.data : data;
        std::vector<int> sizes = image.extents;
        if (image.bits == 1) {
            sizes[0] = (sizes[0] + 7) / 8;
        }
        const int bytes = sampleBytes(image.bits);
        forEachIndex(sizes, [&](const std::vector<int>& index) {
            const unsigned char* const from =
                _isWriting ? &data[size_t(buffer.at(index))] : &image.data[size_t(own.at(index))];
            unsigned char* const to = &expected[size_t(_isWriting ? own.at(index) : buffer.at(index))];
            std::copy_n(from, bytes, to);
            if (image.isInverted && index.back() == 0) {
                invert(to);
            }
        });
    }

    void invert(unsigned char* sample) const
    {
        uint64_t value = 0;
        std::copy_n(sample, sampleBytes(image.bits), reinterpret_cast<unsigned char*>(&value));
        value = ~value & (image.bits == 1 ? 0xff : (uint64_t(1) << image.bits) - 1);
        std::copy_n(reinterpret_cast<unsigned char*>(&value), sampleBytes(image.bits), sample);
    }

    const bool _isWriting;
};

void describe(const MemoryImage& image, Basalthandle set)
{
    BasaltsetImageSizeN(set, int(image.extents.size()) - 1, image.extents.data());
    BasaltsetImagePlanes(set, image.extents.back());
    BasaltsetImageColorSpace(set, image.colorSpace);
    BasaltsetImageDataType(set, image.dataType);
    BasaltsetImageBitDepth(set, image.bits);
}

/// Moves the image in blocks of the caller's own size. False when they don't fit those of the module.
bool transferInBlocks(Case& one, Basalthandle image, bool isWriting)
{
    const std::vector<int>& extents = one.image.extents;
    const bool isRandom = one.image.order.empty() && pick(0, 1);
    std::vector<int> block;
    for (size_t d = 0; d < extents.size(); ++d) {
        const int unit = one.image.unit[d];
        block.push_back(pick(0, 1) ? extents[d] : std::min(extents[d], unit ? unit * pick(1, 3) : pick(1, extents[d])));
    }
    const int error = BasaltsetBufferLayout(image, isRandom, block.data(), one.buffer.strides.data());
    if (error == kBasalterrBadBlockSize) {
        return false;
    }
    EXPECT_EQ(error, 0);

    std::vector<std::vector<int>> positions;
    std::vector<int> counts;
    for (size_t d = 0; d < extents.size(); ++d) {
        counts.push_back((extents[d] - 1) / block[d] + 1);
    }
    if (isRandom) {
        forEachIndex(counts, [&](std::vector<int> index) {
            for (size_t d = 0; d < index.size(); ++d) {
                index[d] *= block[d];
            }
            positions.push_back(index);
        });
        std::shuffle(positions.begin(), positions.end(), generator);
    }
    std::vector<int> position(extents.size());
    for (size_t i = 0; isRandom ? i < positions.size() : BasaltgetNextBlockPos(image, position.data()) == 0; ++i) {
        if (isRandom) {
            position = positions[i];
        }
        std::vector<int> index = position;
        if (one.image.bits == 1) {
            index[0] /= 8;
        }
        unsigned char* const data = &one.data[size_t(one.buffer.at(index))];
        const int result = isWriting ? BasaltwriteImageBlock(image, data, position.data(), block.data())
                                     : BasaltreadImageBlock(image, data, position.data(), block.data());
        EXPECT_EQ(result, 0);
        if (result) {
            break;
        }
    }
    return true;
}

class BasaltBlocks : public testing::Test
{
protected:
    static void SetUpTestSuite() { Basaltinit(kBasaltverLibrary); }
    MemoryFormat format;
};

} // namespace

/// Further runs of the same process (--gtest_repeat) try other cases.
TEST_F(BasaltBlocks, AnyLayoutAgreesWithANaiveCopy)
{
    int inBlocks = 0;
    for (int i = 0, compared = 0; compared < 100000 && !HasFailure(); ++i) {
        SCOPED_TRACE(i);
        const bool isWriting = i % 2;
        Case one(isWriting);
        format.image = &one.image;
        MemoryFile file(isWriting ? kBasaltaccessWrite : kBasaltaccessRead);
        if (isWriting) {
            describe(one.image, file.set);
        }
        unsigned char* const data = &one.data[size_t(one.buffer.origin)];
        if (isWriting && i % 4 == 1) {
            ASSERT_EQ(BasaltwriteImage(file.file, data, one.buffer.strides.data(), file.set, file.format), 0);
            one.check();
            ++compared;
            continue;
        }
        Basalthandle image = nullptr;
        ASSERT_EQ(
            isWriting ? BasaltnewImageWrite(&image, file.file, file.set, file.format)
                      : BasaltnewImageRead(&image, file.file, file.set, file.format),
            0);
        if (isWriting) {
            ASSERT_EQ(BasaltwriteImageHeader(image), 0);
        }
        bool isComplete = true;
        if (i % 4 == 0) {
            ASSERT_EQ(BasaltreadImage(image, data, one.image.extents.data(), one.buffer.strides.data()), 0);
        } else {
            inBlocks += isComplete = transferInBlocks(one, image, isWriting);
        }
        ASSERT_EQ(
            isWriting ? BasaltendImageWrite(image) : BasaltendImageRead(image),
            isWriting && !isComplete ? int(kBasalterrImageIncomplete) : 0);
        if (isComplete) {
            one.check();
        }
        compared += isComplete;
    }
    EXPECT_GT(inBlocks, 10000);
}

TEST_F(BasaltBlocks, SequencesAreKept)
{
    MemoryImage memory;
    memory.extents = {8, 4, 1};
    memory.strides = {1, 8, 32};
    memory.data.resize(32);
    memory.unit = {8, 1, 1};
    memory.order = {0, 1};
    format.image = &memory;
    MemoryFile file(kBasaltaccessRead);
    Basalthandle image = nullptr;
    ASSERT_EQ(BasaltnewImageRead(&image, file.file, file.set, file.format), 0);
    const int strides[] = {1, 8, 1};
    const int rows[] = {8, 1, 1};
    const int columns[] = {4, 4, 1};
    char data[32];
    int position[3] = {0, 1, 0};
    EXPECT_EQ(BasaltgetNextBlockPos(image, position), kBasalterrNotInitialized);
    EXPECT_EQ(BasaltsetBufferLayout(image, 1, rows, strides), kBasalterrNoRandomAccess);
    EXPECT_EQ(BasaltsetBufferLayout(image, 0, columns, strides), kBasalterrBadBlockSize);
    ASSERT_EQ(BasaltsetBufferLayout(image, 0, rows, strides), 0);
    EXPECT_EQ(BasaltreadImageBlock(image, data, position, rows), kBasalterrBadBlockPosition);
    for (int y = 0; y < 4; ++y) {
        ASSERT_EQ(BasaltgetNextBlockPos(image, position), 0);
        EXPECT_EQ(position[1], y);
        EXPECT_EQ(BasaltreadImageBlock(image, data, position, rows), 0);
    }
    EXPECT_EQ(BasaltgetNextBlockPos(image, position), kBasalterrBadBlockPosition);
    position[1] = 0;
    EXPECT_EQ(BasaltreadImageBlock(image, data, position, rows), 0);
    BasaltendImageRead(image);
}

/// What the library chooses where a format leaves it the choice: about 4 KiB, in whole parts of the caller's block.
TEST_F(BasaltBlocks, OpenSizesDivideTheCallersBlock)
{
    struct Row
    {
        int callerRows;
        int unitRows;
    };
    for (const Row row : {Row{256, 16}, Row{100, 10}, Row{1, 1}}) {
        struct Counting : MemoryModule
        {
            using MemoryModule::MemoryModule;
            int readBlock(void*, const int*, const int* size, const int*) override
            {
                rows = size[1];
                return 0;
            }
            int& rows = lastRows();
            static int& lastRows()
            {
                static int rows = 0;
                return rows;
            }
        };
        struct CountingFormat : MemoryFormat
        {
            BasaltmoduleBase* createModule() override { return new Counting(image); }
        } counting;
        MemoryImage memory;
        memory.extents = {256, 256, 1};
        memory.unit = {256, 0, 0};
        memory.unitStrides = {1, 512, 0};
        counting.image = &memory;
        MemoryFile file(kBasaltaccessRead);
        Basalthandle image = nullptr;
        ASSERT_EQ(BasaltnewImageRead(&image, file.file, file.set, file.format), 0);
        const int strides[] = {1, 256, 0}, block[] = {256, row.callerRows, 1}, start[] = {0, 0, 0};
        std::vector<char> data(65536);
        ASSERT_EQ(BasaltsetBufferLayout(image, 0, block, strides), 0);
        ASSERT_EQ(BasaltreadImageBlock(image, data.data(), start, block), 0);
        EXPECT_EQ(Counting::lastRows(), row.unitRows);
        BasaltendImageRead(image);
    }
}
