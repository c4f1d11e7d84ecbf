#pragma once

#include "bxVolumeDataCacheWriter.h"

/// Appends node images as they are, and keeps the records in memory until the end. Any thread may call; they take
/// turns. Deleting it without close leaves the file incomplete.
class BRIXLIB_EXPORT bxSimpleVolumeDataCacheWriter : public bxVolumeDataCacheWriter
{
public:
    bool open(const std::string& fileName) override;
    bool startWriting(const bxVolumeDataPointer& volume, uint32_t kinds) override;
    bool writeNode(bxRenderDataOctreeNode* node) override;
    /// The node and all below it, level by level.
    virtual bool writeSubtree(bxRenderDataOctreeNode* node);
    bool finalize() override;
    bool close() override;

    std::string getFileName() const override { return _file.getName(); }
    /// The system's reason for the first write that failed, in brackets after a space.
    std::string getFault() const;
    virtual bxLargeFile& getFile() { return _file; }
    bxCacheFileNodeRecord* getRecord(const bxRenderDataOctreeNode* node) override;
    bool loadNodeData(bxRenderDataOctreeNode* node, uint32_t kinds) override;

protected:
    /// All but where the node's data are.
    virtual bool fillRecord(const bxRenderDataOctreeNode* node, bxCacheFileNodeRecord& record);
    virtual bool rewriteHeader();
    virtual void assignRecordOffsets();
    virtual bool writeNodeTable();

private:
    /// Empty on failure.
    bxFileRange append(const bxImage& image);
    void rememberFault();

    bxVolumeDataPointer _volume;
    bxLargeFile _file;
    bxFileOffsetArray _rootOffsets;
    uint32_t _kinds = 0;
    uint64_t _tableOffset = 0;
    uint64_t _dataEnd = 0;
    uint64_t _syncStartedUpTo = 0;
    bool _isComplete = false;
    bool _hasFailed = false;
    std::string _fault;
    std::vector<const bxRenderDataOctreeNode*> _nodes; ///< in the order of their records
    std::vector<bxCacheFileNodeRecord> _records;
    mutable std::recursive_mutex _mutex;
};
