/*
 * Opens a cache file, checks it and turns it into a volume. open reads and tests the header;
 * readVolume then builds the octrees from the header's sizes and fills their nodes from the
 * records, all of them or just the roots. Images stay in the file until loadNodeData or loadSlices
 * asks, which needs the volume that open was given or readVolume made. Sizes and offsets from the
 * file are tested before they are used to allocate or read. The methods share one file and one
 * mutex, which must be recursive because open calls close under the lock.
 */
#include "bxVolumeDataCacheReader.h"

#include "bxException.h"
#include "bxImageStatistics.h"
#include "bxNodeVisitors.h"

#include <iostream>
#include <utility>

namespace {

std::atomic<int> numReaders{0};

/// Of bxCacheFileHeader; 0 for a version that there never was.
size_t getFixedHeaderSize(int version)
{
    // Measured in the struct, 0.40 has 208 bytes, 0.50 has 224 and 0.51 has 232.
    switch (version) {
    case 40:
        return offsetof(bxCacheFileHeader, histogramSize);
    case 50:
        return offsetof(bxCacheFileHeader, numTimePoints);
    case bxCacheFileHeader::currentVersion:
        return sizeof(bxCacheFileHeader);
    default:
        return 0;
    }
}

std::string formatVersion(int major, int minor)
{
    char text[48];
    // Two digits for the minor number: 0 and 51 give 0.51, 0 and 7 give 0.07.
    std::snprintf(text, sizeof text, "%d.%d%d\n", major, minor / 10, minor % 10);
    return text;
}

bool beginsAsCacheFile(bxLargeFile& file)
{
    const std::string expected = "#BRIX cache file";
    std::string found(expected.size(), ' ');
    return file.readAt(0, found.data(), found.size()) && found == expected;
}

bxImage::Layout getStoredLayout(const bxCacheFileHeader::Format& format)
{
    // A width that doesn't belong to the data type counts as an unknown layout, which
    // findHeaderFault refuses.
    return format.numBytesPerChannel == bxImage::getDataTypeWidth(format.dataType)
               ? bxImage::getLayout(format.numChannels, format.numBytesPerChannel)
               : bxImage::Layout::Other;
}

} // namespace

int bxVolumeDataCacheReader::getNumInstances()
{
    return numReaders;
}

bxVolumeDataCacheReader::bxVolumeDataCacheReader()
{
    ++numReaders;
}

bxVolumeDataCacheReader::~bxVolumeDataCacheReader()
{
    // Named with its class, since a destructor can't reach the override of a derived class.
    bxVolumeDataCacheReader::close();
    --numReaders;
}

bool bxVolumeDataCacheReader::open(bxVolumeData* volume, const std::string& fileName)
{
    const std::lock_guard lock(_mutex);
    // A reader can be used for one file after another; the earlier one is closed first, and
    // deleted if that was asked for.
    close();
    _volume = volume;
    _hasToldOfFailedRead = false;
    if (!_file.open(fileName, bxLargeFile::Read)) {
        return false;
    }
    // Needed before readHeader, whose checks compare offsets with the file's size.
    _fileSize = _file.getSize();
    if (!readHeader()) {
        close();
        return false;
    }
    return true;
}

bool bxVolumeDataCacheReader::close()
{
    const std::lock_guard lock(_mutex);
    // False when nothing is open, so closing twice, as by hand and then in the destructor, does no
    // harm.
    if (!_file.isOpen()) {
        return false;
    }
    _file.close();
    if (_removeFileOnClose) {
        bxLargeFile::remove(_file.getName());
    }
    return true;
}

bool bxVolumeDataCacheReader::refuse(const char* fault) const
{
    std::cerr << "BRIX: damaged cache file, " << fault << ": " << _file.getName() << std::endl;
    // Returns false so that a caller can report and fail in one statement.
    return false;
}

// The header

bool bxVolumeDataCacheReader::readVersion()
{
    int32_t numbers[2] = {};
    if (!_file.readAt(bxCacheFileHeader::fileOffset, numbers, sizeof numbers)) {
        return refuse("it ends in its header");
    }
    const auto [major, minor] = numbers;
    // Computed in 64 bits, because a damaged major number times 100 could overflow 32.
    const int64_t version = int64_t(major) * 100 + minor;
    // The opening text is looked at only when the number is odd. It separates files of another
    // kind from cache files that are unfinished or too new.
    if ((version == 0 || version > bxCacheFileHeader::currentVersion) && !beginsAsCacheFile(_file)) {
        std::cerr << "BRIX: not a cache file: " << _file.getName() << std::endl;
        return false;
    }
    if (version == 0) {
        std::cerr << "BRIX: trying to open a corrupted cache file: " << _file.getName() << std::endl;
        return false;
    }
    if (version > bxCacheFileHeader::currentVersion) {
        std::cerr << "BRIX: Unsupported cache file version: " << formatVersion(major, minor)
                  << " (Supported version: " << formatVersion(0, bxCacheFileHeader::currentVersion) << ")" << std::endl;
        return false;
    }
    // Major 1 with minor -49 would also add up to 51. Any major but 0 therefore becomes version 0,
    // which has no header size and is refused.
    _version = major == 0 ? minor : 0;
    return getFixedHeaderSize(_version) > 0 || refuse("its version is unknown");
}

bool bxVolumeDataCacheReader::readHeader()
{
    const std::lock_guard lock(_mutex);
    // Fields that an older version lacks keep these zeros: a 0.40 file then has no histogram and
    // no root offsets.
    _header = {};
    _histogram = nullptr;
    _rootOffsets.clear();
    if (!readVersion()) {
        return false;
    }
    const size_t fixedSize = getFixedHeaderSize(_version);
    if (!_file.readAt(bxCacheFileHeader::fileOffset, &_header, fixedSize)) {
        return refuse("it ends in its header");
    }
    // Has to come before the histogram and the offsets are allocated, since their sizes come from
    // the file.
    if (const char* fault = findHeaderFault(fixedSize)) {
        return refuse(fault);
    }
    if (_header.histogramSize > 0) {
        _histogram = new bxHistogram(_header.histogramBits);
    }
    _rootOffsets.resize(size_t(_header.numTimePoints) * _header.numUPoints);
    // Both reads go on where the fixed part ended, so the histogram must come first.
    return ((!_histogram || _file.read(_histogram->getBins(), _header.histogramSize)) &&
            _file.read(_rootOffsets.data(), _rootOffsets.size() * sizeof(uint64_t))) ||
           refuse("its header can't be read");
}

const char* bxVolumeDataCacheReader::findHeaderFault(size_t fixedSize) const
{
    const bxCacheFileHeader& header = _header;
    // The sizes are checked first because the count of nodes further down is computed from them.
    if (const char* fault = bxVolumeData::findLayoutFault(header.size, bxInt3(header.nodeSize), header.padSize)) {
        return fault;
    }
    if (getStoredLayout(header.image) == bxImage::Layout::Other ||
        getStoredLayout(header.gradient) != bxImage::Layout::RGBA) {
        return "its voxels have no known format";
    }
    // Four bytes for each bin: 12 bits need 4 << 12 = 16384 bytes, and a size of 0 means no
    // histogram. The bits are tested first, so that the shift stays within its range.
    if (header.histogramBits < 0 || header.histogramBits > bxHistogram::maxBits ||
        (header.histogramSize != 0 && header.histogramSize != 4 << header.histogramBits)) {
        return "the size of its histogram is wrong";
    }

    const int numTimePoints = header.numTimePoints;
    const int numUPoints = header.numUPoints;
    // Older files have 0 for both numbers and count as one tree. Five time points with 0 in u
    // would make five trees without any root offsets, and are refused. The limit of INT32_MAX
    // suits the int that counts trees in readTrees.
    const uint64_t numTrees = uint64_t(std::max(numTimePoints, 1)) * std::max(numUPoints, 1);
    if (numTimePoints < 0 || numUPoints < 0 || numTrees > INT32_MAX ||
        (numTrees > 1 && !(numTimePoints && numUPoints))) {
        return "its number of time points is wrong";
    }
    // For version 0.51 with 12 histogram bits and one tree: 232 + 16384 + 8 = 16624.
    const uint64_t headerSize = fixedSize + header.histogramSize + sizeof(uint64_t) * numTimePoints * numUPoints;
    if (header.textHeaderSize != bxCacheFileHeader::fileOffset || uint64_t(header.binaryHeaderSize) != headerSize) {
        return "the size of its header is wrong";
    }
    const uint64_t numRecords = numTrees * bxVolumeData::countValidNodes(header.size, bxInt3(header.nodeSize));
    // The division comes first, so the product in the next test can't overflow. Passing both means
    // that a short file can't make readVolume build a huge octree.
    if (numRecords > _fileSize / sizeof(bxCacheFileNodeRecord) ||
        !liesBehindHeader(bxCacheFileHeader::fileOffset + headerSize, numRecords * sizeof(bxCacheFileNodeRecord))) {
        return "it is too short for its nodes";
    }
    return nullptr;
}

uint64_t bxVolumeDataCacheReader::getHeaderEnd() const
{
    return bxCacheFileHeader::fileOffset + uint64_t(_header.binaryHeaderSize);
}

bool bxVolumeDataCacheReader::liesBehindHeader(uint64_t offset, uint64_t size) const
{
    // Subtracts instead of adding, since offset + size could wrap round. In a file of 5000 bytes,
    // 200 bytes at 4900 fail because only 100 are left.
    return offset >= getHeaderEnd() && offset <= _fileSize && size <= _fileSize - offset;
}

// The volume

bxVolumeDataPointer bxVolumeDataCacheReader::readVolume(bool wholeTree)
{
    const std::lock_guard lock(_mutex);
    if (!_file.isOpen()) {
        return {};
    }
    try {
        const bxVolumeDataPointer volume = createEmptyVolume();
        // With wholeTree false only the roots are read. Each of them passes offsets on to its
        // children, which readNodeAtOffset can follow later.
        if (!readTrees(*volume, wholeTree)) {
            return {};
        }
        // Set only when the trees have been read, so a failure leaves the former volume in place.
        _volume = volume.get();
        return volume;
    } catch (const std::bad_alloc&) {
        throw bxOutOfMemoryException();
    }
}

bxVolumeDataPointer bxVolumeDataCacheReader::createEmptyVolume() const
{
    const bxCacheFileHeader::Format& image = _header.image;
    const bxCacheFileHeader::Format& gradient = _header.gradient;
    const bxVolumeDataPointer volume = new bxVolumeData(_header.size, bxInt3(_header.nodeSize), _header.padSize);
    volume->setVoxelSize(_header.voxelSize);
    volume->setMatrix(SMLMatrix4f(_header.worldToVoxelMatrix));
    volume->setImageFormat(image.numChannels, image.numBytesPerChannel, image.dataType);
    volume->setMinMaxValue(image.minValue, image.maxValue);
    volume->setOriginalMinMaxValues(_header.originalMinValue, _header.originalMaxValue);
    volume->setGradientImageFormat(gradient.numChannels, gradient.numBytesPerChannel, gradient.dataType);
    volume->setGradientMinMaxValue(gradient.minValue, gradient.maxValue);
    volume->setNumTimePoints(std::max(_header.numTimePoints, 1));
    volume->setNumUPoints(std::max(_header.numUPoints, 1));
    // There is one octree for each pair of t and u, so both numbers have to be set before this.
    volume->buildOctrees();
    volume->setNumLeafNodes(_header.numLeafNodes);
    volume->setNumValidLeafNodes(_header.numValidLeafNodes);
    volume->setHistogram(_histogram);
    volume->setNodeFlags(bxNodeFlag::dataCached, true);
    return volume;
}

bool bxVolumeDataCacheReader::readTrees(const bxVolumeData& volume, bool wholeTree)
{
    const int numUPoints = volume.getSize().u;
    for (int tree = 0; tree < volume.getSize().t * numUPoints; ++tree) {
        // The same order as in the writer, u running fastest: with 3 points in u, tree 7 is t = 2,
        // u = 1.
        bxRenderDataOctreeNode* const root = volume.getOctree(tree / numUPoints, tree % numUPoints)->getRoot();
        // Without root offsets there is one tree, and its root's record follows the header
        // directly.
        root->getData().setCacheFileOffset(_rootOffsets.empty() ? getHeaderEnd() : _rootOffsets[tree]);
        // Parents come before their children, and readNode on a parent sets the offsets that its
        // children are then read from.
        for (bxRenderDataOctreeNode* node : wholeTree ? bxValidNodesVisitor(root).nodes : std::vector{root}) {
            if (!readNode(node, node->getData().getCacheFileOffset(), nullptr)) {
                return false;
            }
        }
    }
    return true;
}

// The nodes

const char*
bxVolumeDataCacheReader::findRecordFault(const bxRenderDataOctreeNode& node, const bxCacheFileNodeRecord& record) const
{
    // The boxes are never taken from the file; they only have to agree with the octree built from
    // the header.
    if (record.box != node.getBox() || record.validBox != node.getValidBox()) {
        return "a node is not in its place";
    }
    if (record.storedKinds & bxNodeDataKind::compressed) {
        return "a node is compressed";
    }
    const auto getNumBytes = [this](const bxCacheFileHeader::Format& format) {
        // The padded node in 64 bits: 29 + 3 = 32 voxels wide, with one channel of 2 bytes, makes
        // 65536 bytes.
        const uint64_t width = _header.nodeSize + _header.padSize;
        return width * width * width * format.numChannels * format.numBytesPerChannel;
    };
    // A node of a single value may come without bytes. Any other node that claims an image needs
    // one of full size, and a size that is given must be right in each case.
    const bool needsImage =
        (record.storedKinds & bxNodeDataKind::image) && !(record.nodeFlags & bxNodeFlag::singleValue);
    if (((needsImage || record.imageSize) && record.imageSize != getNumBytes(_header.image)) ||
        (record.gradientSize && record.gradientSize != getNumBytes(_header.gradient))) {
        return "a node's image has the wrong size";
    }
    if ((record.imageSize && !liesBehindHeader(record.imageOffset, record.imageSize)) ||
        (record.gradientSize && !liesBehindHeader(record.gradientOffset, record.gradientSize))) {
        return "a node's image lies outside it";
    }
    return nullptr;
}

bool bxVolumeDataCacheReader::readNode(bxRenderDataOctreeNode* node, uint64_t offset, uint64_t childOffsets[8])
{
    const std::lock_guard lock(_mutex);
    // A node outside the volume has no record. That is no failure, but childOffsets is left as it
    // was.
    if (!node->isInValidRgn()) {
        return true;
    }
    bxCacheFileNodeRecord record;
    if (!liesBehindHeader(offset, sizeof record) || !_file.readAt(offset, &record, sizeof record)) {
        return refuse("a node's record lies outside it");
    }
    if (const char* fault = findRecordFault(*node, record)) {
        return refuse(fault);
    }

    for (int i = 0; i < node->numChildren; ++i) {
        if (childOffsets) {
            // Leaves report 0 whatever their record says. For other nodes, 0 marks a child without
            // a record.
            childOffsets[i] = node->hasChildren() ? record.childOffsets[i] : 0;
        }
        if (node->hasChildren()) {
            node->getChild(i)->getData().setCacheFileOffset(record.childOffsets[i]);
        }
    }
    bxRenderData& data = node->getData();
    data.setCacheFileOffset(offset);
    data.setStoredImage({record.imageOffset, record.imageSize});
    data.setStoredGradient({record.gradientOffset, record.gradientSize});
    data.setFlags((record.nodeFlags & bxCacheFileNodeRecord::nodeFlagMask) | bxNodeFlag::dataValid);
    // A single value needs no bytes to count as cached, because bxReadNodeData makes its image
    // from the minimum.
    data.setFlags(bxNodeFlag::imageCached, record.imageSize || (record.nodeFlags & bxNodeFlag::singleValue));
    // Stored gradients are slopes per voxel, which are only right for cubes. Others are computed anew.
    const bool hasCubes = bxImageStatistics::getSlopeScale(_header.voxelSize) == bxFloat3(1);
    data.setFlags(bxNodeFlag::gradientCached, record.gradientSize && hasCubes);
    data.setErrorChildren(record.errorChildren);
    data.setErrorOriginal(record.errorOriginal);
    data.setImageHistogram(record.imageHistogram);
    if (_version > 50) {
        data.setMinMaxValue(record.minValue, record.maxValue);
    }
    return true;
}

bool bxVolumeDataCacheReader::readNodeAtOffset(bxRenderDataOctreeNode* node)
{
    const uint64_t offset = node->getData().getCacheFileOffset();
    // An offset of 0 means that no parent has passed one on, or that there is no record.
    return offset != 0 && readNode(node, offset, nullptr);
}

bool bxVolumeDataCacheReader::loadNodeData(bxRenderDataOctreeNode* node, uint32_t kinds)
{
    const std::lock_guard lock(_mutex);
    if (!_volume || !node->hasFlag(bxNodeFlag::imageCached)) {
        return false;
    }
    const bool isRead = bxReadNodeData(_file, *_volume, *node, kinds);
    // Else a frame would just have a hole. Each frame asks again, and for many nodes.
    if (!isRead && !std::exchange(_hasToldOfFailedRead, true)) {
        // The flag is set by the first failure and cleared by open, so this appears once for each
        // opened file.
        std::cerr << "BRIX: parts of the volume are missing, they can't be read from " << _file.getName() << std::endl;
    }
    return isRead;
}

bxImagePointer bxVolumeDataCacheReader::loadSlices(const bxRenderDataOctreeNode& node, int first, int count)
{
    const std::lock_guard lock(_mutex);
    const bxFileRange& stored = node.getData().getStoredImage();
    // A node of a single value has no stored bytes, and so no slices to read.
    if (!_volume || !node.hasFlag(bxNodeFlag::imageCached) || stored.isEmpty()) {
        return {};
    }
    const bxInt3 size = _volume->getPaddedNodeSize();
    const bxImagePointer slices = _volume->createImage({size.x, size.y, count});
    // Slices lie one after another in z. In an image of 65536 bytes and 32 slices each takes 2048,
    // so slice 5 begins 10240 bytes into it.
    const uint64_t offset = stored.offset + stored.size / size.z * first;
    return slices && _file.readAt(offset, slices->getDataPtr(), slices->getNumBytes()) ? slices : nullptr;
}
