#pragma once

#include "bxCacheFileFormat.h"

/// Opens a cache file, makes a volume from it and reads that volume's node images when they are asked for.
/// bxLoadVolume puts these steps together.
///
/// Nothing in the file is trusted. One that is unfinished, cut or inconsistent is refused with a line on the error
/// stream. Any thread may call; they take turns.
class BRIXLIB_EXPORT bxVolumeDataCacheReader : public bxReferenceCounted
{
public:
    static int getNumInstances();

    bxVolumeDataCacheReader();
    ~bxVolumeDataCacheReader() override;

    void setRemoveFileOnClose(bool remove) { _removeFileOnClose = remove; }

    /// For the volume that the file was written from.
    virtual bool open(bxVolumeData* volume, const std::string& fileName);
    virtual bool open(const std::string& fileName) { return open(nullptr, fileName); }
    /// False when it was not open.
    virtual bool close();

    /// A volume without images and without a loader, which the reader serves from now on. Without wholeTree only the
    /// roots' records are read. Null for a damaged file; throws bxOutOfMemoryException.
    virtual bxVolumeDataPointer readVolume(bool wholeTree);
    /// Gives the node its record, and its children the offsets of theirs; childOffsets, if not null, too.
    virtual bool readNode(bxRenderDataOctreeNode* node, uint64_t offset, uint64_t childOffsets[8]);
    /// Once its parent was read.
    virtual bool readNodeAtOffset(bxRenderDataOctreeNode* node);
    /// With bits of bxNodeDataKind. The first read that fails is told on the error stream.
    virtual bool loadNodeData(bxRenderDataOctreeNode* node, uint32_t kinds);
    /// See bxVolumeDataLoader. A failure is not told.
    bxImagePointer loadSlices(const bxRenderDataOctreeNode& node, int first, int count);

protected:
    virtual bool readHeader();

private:
    bool readVersion();
    const char* findHeaderFault(size_t fixedSize) const;
    const char* findRecordFault(const bxRenderDataOctreeNode& node, const bxCacheFileNodeRecord& record) const;
    uint64_t getHeaderEnd() const;
    /// And within the file.
    bool liesBehindHeader(uint64_t offset, uint64_t size) const;
    bxVolumeDataPointer createEmptyVolume() const;
    bool readTrees(const bxVolumeData& volume, bool wholeTree);
    /// Always false.
    bool refuse(const char* fault) const;

    bxVolumeData* _volume = nullptr; ///< not owned: it holds its loader, and that holds this reader
    bxLargeFile _file;
    uint64_t _fileSize = 0;
    bxCacheFileHeader _header;
    bxPointer<bxHistogram> _histogram;
    bxFileOffsetArray _rootOffsets;
    bool _removeFileOnClose = false;
    bool _hasToldOfFailedRead = false;
    int _version = 0;
    std::recursive_mutex _mutex;
};
