/*
 * Writes a volume into a cache file while it is being built. After open, startWriting gives each
 * node a fixed place in the record table and reserves room for header and table. writeNode then
 * appends images behind the table and notes their ranges in the records in memory, from where
 * finalize, called by close, writes them over the first table. Methods lock one mutex, which is
 * recursive because they call each other. After the first failed append, writeNode refuses all
 * further nodes.
 */
#include "bxSimpleVolumeDataCacheWriter.h"

#include "bxNodeVisitors.h"

#include <cerrno>
#include <cstring>

namespace {

/// After so many bytes the disk is told to begin, so that it works while the next nodes are computed.
constexpr uint64_t bytesBetweenSyncStarts = 8 << 20;

} // namespace

bool bxSimpleVolumeDataCacheWriter::open(const std::string& fileName)
{
    const std::lock_guard lock(_mutex);
    _volume = nullptr;
    _nodes.clear();
    _hasFailed = false;
    _fault.clear();
    _isCancelled = false;
    return _file.open(fileName, bxLargeFile::Create);
}

bool bxSimpleVolumeDataCacheWriter::startWriting(const bxVolumeDataPointer& volume, uint32_t kinds)
{
    const std::lock_guard lock(_mutex);
    // The header has a single number for the node size, so only cubic nodes can be described.
    if (!_file.isOpen() || !volume || !volume->getOctree(0, 0) ||
        volume->getNodeSize() != bxInt3(volume->getNodeSize().x)) {
        _file.close();
        return false;
    }
    _volume = volume;
    _kinds = kinds;
    _isComplete = false;
    assignRecordOffsets();
    _syncStartedUpTo = _dataEnd = _tableOffset + _nodes.size() * sizeof(bxCacheFileNodeRecord);
    // Header and table go out once now to take up their room. Both keep their size, so the final
    // versions fit in the same place.
    if (!rewriteHeader() || !writeNodeTable()) {
        _file.close();
        return false;
    }
    return true;
}

void bxSimpleVolumeDataCacheWriter::assignRecordOffsets()
{
    _tableOffset = bxCacheFileHeader::fileOffset + getBinaryHeaderSize(*_volume);
    _rootOffsets.clear();
    _nodes.clear();
    uint64_t offset = _tableOffset;
    for (int t = 0; t < _volume->getSize().t; ++t) {
        for (int u = 0; u < _volume->getSize().u; ++u) {
            _rootOffsets.push_back(offset);
            for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(_volume->getOctree(t, u)->getRoot()).nodes) {
                // All nodes get their offsets before any record is filled, since a parent names
                // children that come later in the table. With one tree and no histogram the first
                // record lies at 2048 + 232 + 8 = 2288, the next at 2488.
                node->getData().setCacheFileOffset(offset);
                offset += sizeof(bxCacheFileNodeRecord);
                _nodes.push_back(node);
            }
        }
    }
    _records.assign(_nodes.size(), {});
}

bxCacheFileNodeRecord* bxSimpleVolumeDataCacheWriter::getRecord(const bxRenderDataOctreeNode* node)
{
    // With the table at 2288, an offset of 2688 gives index 2. An offset before the table wraps
    // round to a huge index and fails the range test. Comparing the pointers turns away nodes of
    // another volume.
    const uint64_t index = (node->getData().getCacheFileOffset() - _tableOffset) / sizeof(bxCacheFileNodeRecord);
    return index < _nodes.size() && _nodes[index] == node ? &_records[index] : nullptr;
}

bool bxSimpleVolumeDataCacheWriter::fillRecord(const bxRenderDataOctreeNode* node, bxCacheFileNodeRecord& record)
{
    if (!node->isInValidRgn()) {
        return false;
    }
    for (int i = 0; i < node->numChildren; ++i) {
        const bxRenderDataOctreeNode* const child = node->getChild(i);
        // Children outside the volume have no record, and 0 tells the reader so.
        record.childOffsets[i] = child && child->isInValidRgn() ? child->getData().getCacheFileOffset() : 0;
    }
    const bxRenderData& data = node->getData();
    record.box = node->getBox();
    record.validBox = node->getValidBox();
    record.nodeFlags = data.getFlags() & bxCacheFileNodeRecord::nodeFlagMask;
    record.minValue = data.getMinValue();
    record.maxValue = data.getMaxValue();
    record.errorChildren = data.getErrorChildren();
    record.errorOriginal = data.getErrorOriginal();
    record.imageHistogram = data.getImageHistogram();
    return true;
}

bool bxSimpleVolumeDataCacheWriter::rewriteHeader()
{
    return _volume && _file.seek(0) && writeHeader(_file, *_volume, _rootOffsets, _isComplete);
}

bool bxSimpleVolumeDataCacheWriter::writeNodeTable()
{
    // Filled anew each time, since a node's values may have changed since the start. fillRecord
    // leaves alone the kinds and ranges that writeNode has entered.
    for (size_t i = 0; i < _nodes.size(); ++i) {
        fillRecord(_nodes[i], _records[i]);
    }
    const size_t size = _records.size() * sizeof(bxCacheFileNodeRecord);
    return _file.seek(_tableOffset) && _file.write(_records.data(), size) == size;
}

void bxSimpleVolumeDataCacheWriter::rememberFault()
{
    _hasFailed = true;
    // Only the first reason is kept, as later failures often just follow from it.
    if (_fault.empty() && errno) {
        _fault = std::string(" (") + std::strerror(errno) + ")";
    }
}

std::string bxSimpleVolumeDataCacheWriter::getFault() const
{
    const std::lock_guard lock(_mutex);
    return _fault;
}

bxFileRange bxSimpleVolumeDataCacheWriter::append(const bxImage& image)
{
    const bxFileRange range{_dataEnd, image.getNumBytes()};
    if (!_file.seek(range.offset) || _file.write(image.getDataPtr(), range.size) != range.size) {
        rememberFault();
        return {};
    }
    // Moves only after a complete write, so a failed one leaves no gap in the count.
    _dataEnd += range.size;
    // Starts once 16 MiB are waiting and sends the older 8, so at least 8 MiB stay behind the end.
    if (_dataEnd - _syncStartedUpTo >= 2 * bytesBetweenSyncStarts) {
        // Well short of the end, whose page the next node will write to.
        _file.startSync(_syncStartedUpTo, bytesBetweenSyncStarts);
        _syncStartedUpTo += bytesBetweenSyncStarts;
    }
    return range;
}

bool bxSimpleVolumeDataCacheWriter::writeNode(bxRenderDataOctreeNode* node)
{
    const std::lock_guard lock(_mutex);
    bxCacheFileNodeRecord* const record = getRecord(node);
    if (!record || _hasFailed) {
        return false;
    }
    const bool isSingleValue = node->hasFlag(bxNodeFlag::singleValue);
    if (const bxImagePointer image = node->getImage(); (_kinds & bxNodeDataKind::image) && (image || isSingleValue)) {
        // A single value takes no bytes in the file: the range is empty, imageSize is 0, and the
        // reader makes the image from minValue. The kind is marked as stored all the same.
        const bxFileRange range = isSingleValue ? bxFileRange() : append(*image);
        record->storedKinds |= bxNodeDataKind::image;
        record->imageOffset = range.offset;
        record->imageSize = uint32_t(range.size);
        node->getData().setStoredImage(range);
        // From here on bxReadNodeData can bring the image back, so the flag must not be set after
        // a failed append.
        node->setFlags(bxNodeFlag::imageCached, !_hasFailed);
    }
    if (const bxImagePointer gradients = node->getGradientImage(); (_kinds & bxNodeDataKind::gradient) && gradients) {
        const bxFileRange range = append(*gradients);
        record->storedKinds |= bxNodeDataKind::gradient;
        record->gradientOffset = range.offset;
        record->gradientSize = uint32_t(range.size);
        node->getData().setStoredGradient(range);
    }
    return !_hasFailed;
}

bool bxSimpleVolumeDataCacheWriter::writeSubtree(bxRenderDataOctreeNode* node)
{
    const std::lock_guard lock(_mutex);
    const bxValidNodesVisitor subtree(node);
    return node->isInValidRgn() &&
           std::all_of(subtree.nodes.begin(), subtree.nodes.end(), [this](bxRenderDataOctreeNode* each) {
               // Stops at the first node that can't be written.
               return writeNode(each);
           });
}

bool bxSimpleVolumeDataCacheWriter::finalize()
{
    const std::lock_guard lock(_mutex);
    // The header may call the file complete only when all else is on the disk.
    _isComplete = _volume && !_hasFailed && writeNodeTable() && _file.sync();
    // The header gets a sync of its own, after that of images and table.
    if (!_isComplete || !rewriteHeader() || !_file.sync()) {
        rememberFault();
    }
    return !_hasFailed;
}

bool bxSimpleVolumeDataCacheWriter::close()
{
    const std::lock_guard lock(_mutex);
    if (!_file.isOpen()) {
        return false;
    }
    // A cancelled build skips finalize, so its header still calls the file incomplete. The file is
    // closed in either case, even when finalize failed.
    const bool isWritten = _isCancelled || finalize();
    return _file.close() && isWritten;
}

bool bxSimpleVolumeDataCacheWriter::loadNodeData(bxRenderDataOctreeNode* node, uint32_t kinds)
{
    const std::lock_guard lock(_mutex);
    // Works before the file is finished, because writeNode puts the ranges into the nodes too. The
    // lock keeps writers from using the file meanwhile.
    return _volume && bxReadNodeData(_file, *_volume, *node, kinds);
}
