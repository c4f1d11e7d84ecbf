#pragma once

#include "bxLargeFile.h"
#include "bxVolumeData.h"

// A cache file, little-endian:
//
//   2048 bytes   text for people, filled up with zeros
//    232 bytes   bxCacheFileHeader
//      H bytes   the histogram's counts
//    8 x T x U   the offset of each octree's root record, t outer and u inner
//      200 x N   a bxCacheFileNodeRecord for each node that meets the volume: tree by tree, level by level
//                the nodes' images, in the order in which they were finished
//
// Version 0.50 ends its header before numTimePoints, and has one tree and no root offsets. Version 0.40 ends it before
// histogramSize. The records of both lack the extreme values.

static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__, "the records are read and written as they lie in memory");

struct bxCacheFileHeader
{
    static constexpr int fileOffset = 2048;
    static constexpr int currentVersion = 51; ///< major x 100 + minor

    /// The images of one kind.
    struct Format
    {
        int32_t dataType = 0;
        int32_t numChannels = 0;
        int32_t numBytesPerChannel = 0;
        int32_t minValue = 0;
        int32_t maxValue = 0;
        int32_t reserved = 0;
    };

    int32_t majorVersion = 0; ///< both are 0 until the file is complete
    int32_t minorVersion = 0;
    int32_t textHeaderSize = 0;
    int32_t binaryHeaderSize = 0; ///< with histogram and root offsets
    bxInt3 size;
    bxIntBox validRegion;
    bxFloat3 voxelSize;
    int32_t nodeSize = 0;
    int32_t padSize = 0;
    int32_t numLeafNodes = 0;
    int32_t numValidLeafNodes = 0;
    float worldToVoxelMatrix[16] = {};
    Format image;
    double originalMinValue = 0;
    double originalMaxValue = 0;
    Format gradient;
    int32_t histogramSize = 0; ///< in bytes
    int32_t histogramBits = 0;
    int32_t reserved[2] = {};
    int32_t numTimePoints = 0;
    int32_t numUPoints = 0;
};
static_assert(sizeof(bxCacheFileHeader) == 232);

using bxFileOffsetArray = std::vector<uint64_t>;

/// What a record has stored, and what is asked to be written or loaded.
struct bxNodeDataKind
{
    enum : uint32_t { image = 2, gradient = 4, compressed = 16 };
};

struct bxCacheFileNodeRecord
{
    static constexpr uint32_t nodeFlagMask = 0x1e;

    uint32_t storedKinds = 0;
    uint32_t reserved = 0;
    uint64_t childOffsets[8] = {}; ///< 0 for a child without a record
    bxIntBox box;
    bxIntBox validBox;
    uint32_t nodeFlags = 0;
    uint16_t minValue = 0;
    uint16_t maxValue = 0;
    float reservedErrors[2] = {};
    float errorChildren = 0;
    float errorOriginal = 0;
    bxValueSet imageHistogram;
    uint32_t imageSize = 0; ///< 0 for a node of a single value, which is minValue
    uint32_t gradientSize = 0;
    uint64_t imageOffset = 0;
    uint64_t gradientOffset = 0;
};
static_assert(sizeof(bxCacheFileNodeRecord) == 200);

/// Gives a node of the volume those kinds of its data, as far as the file has them. False when the image is not there,
/// or reading fails. The caller sees to it that no other thread uses the file.
bool bxReadNodeData(bxLargeFile& file, bxVolumeData& volume, bxRenderDataOctreeNode& node, uint32_t kinds);
