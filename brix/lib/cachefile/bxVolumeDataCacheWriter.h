#pragma once

#include "bxCacheFileFormat.h"

/// Writes a volume into a cache file: open, startWriting, writeNode for the nodes in any order, close.
/// Until close has succeeded the file says that it is incomplete, and no reader takes it.
class BRIXLIB_EXPORT bxVolumeDataCacheWriter
{
public:
    virtual ~bxVolumeDataCacheWriter() = default;

    /// Empties the file.
    virtual bool open(const std::string& fileName) = 0;
    /// With the bits of bxNodeDataKind to be stored. False for nodes that are no cubes.
    virtual bool startWriting(const bxVolumeDataPointer& volume, uint32_t kinds) = 0;
    /// From then on the node counts as imageCached. False for a node outside the volume.
    virtual bool writeNode(bxRenderDataOctreeNode* node) = 0;
    /// Completes the file on the disk. False when any write has failed since open.
    virtual bool finalize() = 0;
    /// Finalizes unless cancelled. False when that or closing fails, or the file was not open.
    virtual bool close() = 0;
    virtual void cancel() { _isCancelled = true; }
    virtual std::string getFileName() const = 0;
    /// The file does not depend on it.
    virtual void setTimePoint(int t, int u);

    /// Null when the node has none.
    virtual bxCacheFileNodeRecord* getRecord(const bxRenderDataOctreeNode* node) = 0;
    /// Reads back what was written.
    virtual bool loadNodeData(bxRenderDataOctreeNode* node, uint32_t kinds) = 0;

protected:
    /// All that precedes the node records, at the file's position.
    virtual bool
    writeHeader(bxLargeFile& file, const bxVolumeData& volume, const bxFileOffsetArray& rootOffsets, bool isComplete);
    static uint64_t getBinaryHeaderSize(const bxVolumeData& volume);

    int _timePoint = 0;
    int _uPoint = 0;
    std::atomic<bool> _isCancelled{false};
};
