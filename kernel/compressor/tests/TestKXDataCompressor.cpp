#include "kxCAPI.h"
#include "kxDataCompressorFactory.h"

#include <gtest/gtest.h>

#include <memory>
#include <numeric>

using namespace kx;
using Factory = DataCompressorFactory;
using Names = std::vector<std::string>;

TEST(DataCompressor, ofAnotherLibraryIsCreatedByNameUntilItIsUnregistered)
{
    ASSERT_EQ(KXLoadLibrary("KXTestCompressors"), 0);
    const RuntimeType* const type = Runtime::fromName("RunLengths");
    const std::pair<const char*, int> refused[] = {
        {"RunLengths", 56}, {"DataCompressor", 57}, {"DataCompressorFactory", 58}, {"Unknown", 41}, {"Broken", 1}};
    for (const auto& [name, code] : refused) {
        EXPECT_EQ(Factory::registerCompressor(Runtime::fromName(name)), code) << name;
    }
    EXPECT_EQ(type->getInstanceCounter(), 0);
    ASSERT_EQ(Factory::getRegisteredDataCompressorNames(), Names({"RLE", "None"}));
    EXPECT_EQ(Factory::findCompressorTypeConst(*type)->info, "Counts equal bytes");
    EXPECT_EQ(Factory::findCompressorTypeConst("RLE")->suffix, "rle");

    int code = 77;
    const std::unique_ptr<DataCompressor> compressor(Factory::createCompressor("RLE", &code));
    ASSERT_TRUE(compressor);
    EXPECT_EQ(code, 77);
    EXPECT_EQ(compressor->setHint("longest run", "100"), 0);
    EXPECT_EQ(compressor->setHint("unused", "1"), 19);
    EXPECT_EQ(compressor->setHint("Level", "1"), 19);
    EXPECT_EQ(compressor->setHint(9, "1"), 0);
    EXPECT_EQ(compressor->setHint(10, "1"), 26);
    DataCompressor::HintType hintType;
    std::string value, name;
    double first = -1, second = -1;
    compressor->getHint(1, hintType, value, name, first, second);
    compressor->getHint(10, hintType, value, name, first, second);
    EXPECT_EQ(std::tie(name, value, first, second), std::make_tuple("longest run", "100", 0.0, 255.0));

    EXPECT_EQ(Factory::unregisterCompressor(*type), 0);
    EXPECT_EQ(Factory::unregisterCompressor(*type), 39);
    EXPECT_EQ(Factory::getRegisteredDataCompressorNames(), Names({"None"}));
    EXPECT_FALSE(Factory::createCompressor("RLE", &code));
    EXPECT_EQ(code, 39);
    EXPECT_FALSE(Factory::createCompressor("", &code));
    EXPECT_EQ(code, 19);
    EXPECT_FALSE(Factory::createCompressor("", nullptr));
}

TEST(DataCompressor, bytePlanesAreATranspositionAndComeBack)
{
    struct Planes : DataCompressor
    {
        using DataCompressor::reorderBytePlanes;
        using DataCompressor::unReorderBytePlanes;
    };
    const uint32_t size = 250; // leaves a rest with most voxel sizes
    std::vector<unsigned char> original(size);
    std::iota(original.begin(), original.end(), 0);
    for (uint32_t voxelSize = 1; voxelSize <= 8; ++voxelSize) {
        const uint32_t count = size / voxelSize;
        std::vector<unsigned char> expected = original, buffer = original;
        for (uint32_t i = 0; i < count * voxelSize; ++i) {
            expected[i % voxelSize * count + i / voxelSize] = original[i];
        }
        EXPECT_EQ(Planes::reorderBytePlanes(buffer.data(), size, voxelSize), 0);
        EXPECT_EQ(buffer, expected) << voxelSize;
        EXPECT_EQ(Planes::unReorderBytePlanes(buffer.data(), size, voxelSize), 0);
        EXPECT_EQ(buffer, original) << voxelSize;
    }
    EXPECT_EQ(Planes::reorderBytePlanes(original.data(), 0, 2), 0);
    EXPECT_EQ(Planes::reorderBytePlanes(original.data(), size, 0), -1);
    EXPECT_EQ(Planes::unReorderBytePlanes(nullptr, size, 2), -1);
}
