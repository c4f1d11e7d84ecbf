#include "bxVolumeDataFactory.h"

#include "bxBits.h"
#include "bxCacheFileLoaders.h"
#include "bxException.h"
#include "bxImageConversions.h"
#include "bxLog.h"
#include "bxOctreeBuilder.h"
#include "bxSimpleVolumeDataCacheWriter.h"
#include "bxTimer.h"
#include "bxUnfinishedFile.h"
#include "kxSystemInfo.h"

#include <cerrno>
#include <cmath>
#include <cstring>
#include <iostream>

namespace {

using Attributes = bxImageLoader::ImageAttributes;

bxInt3 getSpatialSize(const Attributes& attributes)
{
    return {attributes.size[Attributes::X], attributes.size[Attributes::Y], attributes.size[Attributes::Z]};
}

const char* findSetupFault(const Attributes& attributes, const bxOctreeCreationSettings& settings, bool hasFile)
{
    const int width = attributes.numBytesPerChannel;
    if (width != bxImage::getDataTypeWidth(attributes.dataType) || (width != 1 && width != 2)) {
        return "the voxels are not of one or two bytes";
    }
    if (attributes.size[Attributes::C] > 1 && width != 1) {
        return "colours have more than one byte a channel";
    }
    if (attributes.size[Attributes::T] < 1 || attributes.size[Attributes::U] < 1) {
        return "there is no time point";
    }
    if (hasFile && settings.nodeSize != bxInt3(settings.nodeSize.x)) {
        return "the nodes of a cache file must be cubes";
    }
    return bxVolumeData::findLayoutFault(getSpatialSize(attributes), settings.nodeSize, settings.padSize);
}

/// Of the bricks that are in memory at the same time, if none of them is uniform. With a file these are two rows of
/// leaves.
uint64_t countBytesOfNodes(const Attributes& attributes, const bxOctreeCreationSettings& settings, bool hasFile)
{
    const bxInt3 width = settings.nodeSize + settings.padSize;
    const uint64_t nodeBytes = uint64_t(width.x) * width.y * width.z *
                               (attributes.size[Attributes::C] > 1 ? 4 : attributes.numBytesPerChannel);
    if (hasFile) {
        const bxInt3 numLeaves = (getSpatialSize(attributes) - 1) / settings.nodeSize + 1;
        return nodeBytes * numLeaves.x * numLeaves.y * std::min(numLeaves.z, 2);
    }
    return nodeBytes * bxVolumeData::countValidNodes(getSpatialSize(attributes), settings.nodeSize) *
           attributes.size[Attributes::T] * attributes.size[Attributes::U];
}

} // namespace

/// What the build thread runs.
struct bxVolumeFactoryFunc
{
    void operator()() const { factory->buildFromSlabs(); }

    bxVolumeDataFactory* factory;
};

bxVolumeDataFactory::bxVolumeDataFactory() = default;

bxVolumeDataFactory::~bxVolumeDataFactory()
{
    discard();
}

// Failures

bool bxVolumeDataFactory::fail(const char* reason)
{
    const std::lock_guard lock(_mutex);
    if (!std::exchange(_hasFailed, true) && reason) {
        _fault = reason;
        std::cerr << "BRIX: could not build the volume: " << reason << std::endl;
    }
    _slabReady.notify_one();
    _roomFree.notify_one();
    return false;
}

bool bxVolumeDataFactory::hasFailed() const
{
    const std::lock_guard lock(_mutex);
    return _hasFailed;
}

std::string bxVolumeDataFactory::getFault() const
{
    const std::lock_guard lock(_mutex);
    return _fault;
}

template <class Step> bool bxVolumeDataFactory::attempt(Step step)
{
    try {
        return step();
    } catch (const std::exception& exception) {
        return fail(exception.what());
    } catch (...) {
        return fail("unknown exception");
    }
}

void bxVolumeDataFactory::discard()
{
    fail(nullptr);
    joinBuildThread();
    releaseWriter();
    _builder.reset();
    _volume = nullptr;
}

void bxVolumeDataFactory::releaseWriter()
{
    if (_writer && _volume) {
        _volume->setLoader(nullptr);
    }
    _writer.reset();
    _file.reset();
}

// The whole build

bxVolumeDataPointer bxVolumeDataFactory::createVolume(
    bxImageLoader& loader, const bxOctreeCreationSettings& settings, const std::string& fileName)
{
    const bxTimer timer;
    restart();
    const bool isBuilt = attempt([&] {
        Attributes attributes;
        if (!loader.getImageAttributes(attributes) ||
            !setup(attributes, settings.nodeSize, settings.padSize, settings.parentMethod, settings.rank, fileName)) {
            return false;
        }
        for (int t = 0; t < _volume->getSize().t; ++t) {
            for (int u = 0; u < _volume->getSize().u; ++u) {
                if (!loadTimePoint(loader, t, u)) {
                    return false;
                }
            }
        }
        return closeCacheWriter();
    });
    const bxVolumeDataPointer volume = isBuilt ? _volume : nullptr;
    discard();
    bxLogLine("\n\nLoading volume took ", timer.getValue(), " seconds");
    return volume;
}

bool bxVolumeDataFactory::loadTimePoint(bxImageLoader& loader, int t, int u)
{
    setTimePoint(t, u);
    const bxInt3 size = _volume->getSize();
    for (int z = 0; z < size.z; ++z) {
        const bxImagePointer slice = createSlabImage(1);
        if (!slice) {
            return fail("there is no memory for a slice");
        }
        if (!loader.loadBox(0, 0, z, size.x, size.y, 1, t, u, slice->getDataPtr())) {
            return fail("a slice could not be loaded");
        }
        if (!queueSlab({0, 0, z, slice})) {
            return false;
        }
    }
    return bool(finish());
}

// Its beginning and end

void bxVolumeDataFactory::restart()
{
    discard();
    _hasFailed = false;
    _fault.clear();
}

bool bxVolumeDataFactory::setup(
    const Attributes& attributes, const bxInt3& nodeSize, int padSize, int parentMethod, int rank,
    const std::string& fileName)
{
    restart();
    _attributes = attributes;
    _settings = {nodeSize, padSize, parentMethod, rank};

    const int numColors = attributes.size[Attributes::C];
    if (numColors < 1 || numColors == 2 || numColors > 4) {
        std::cerr << "BRIX does not support datasets of c==" << numColors << " color dimension" << std::endl;
        fail(nullptr);
        _fault = "an image of " + std::to_string(numColors) + " channels can't become a volume";
        return false;
    }
    const bool hasFile = !fileName.empty();
    if (const char* fault = findSetupFault(attributes, _settings, hasFile)) {
        return fail(fault);
    }
    const uint64_t needed = countBytesOfNodes(attributes, _settings, hasFile);
    // The rows of a file don't stay, so the swap space will do.
    if (!(hasFile ? kx::SystemInfo::hasFreeMemoryOrSwap(needed) : kx::SystemInfo::hasFreeMemory(needed))) {
        const auto megabytes = [](uint64_t bytes) { return std::to_string(bytes >> 20) + " MB"; };
        const std::string free = megabytes(kx::SystemInfo::getFreeMemory());
        return fail(("it needs " + megabytes(needed) + " of memory and some to spare; " + free + " are free").c_str());
    }
    try {
        createEmptyVolume();
        errno = 0;
        if (fileName.empty() || startFile(fileName)) {
            return true;
        }
    } catch (const std::exception& exception) {
        fail(exception.what());
        discard();
        throw bxOutOfMemoryException();
    }
    const std::string cause = errno ? std::string(" (") + std::strerror(errno) + ")" : "";
    fail(("the cache file could not be created: " + fileName + cause).c_str());
    discard();
    return false;
}

bxVolumeDataPointer bxVolumeDataFactory::createVolumeData(const bxInt3& size, const bxInt3& nodeSize, int padSize)
{
    return new bxVolumeData(size, nodeSize, padSize);
}

void bxVolumeDataFactory::createEmptyVolume()
{
    const Attributes& source = _attributes;
    _volume = createVolumeData(getSpatialSize(source), _settings.nodeSize, _settings.padSize);
    _volume->setImageFormat(source.size[Attributes::C] > 1 ? 4 : 1, source.numBytesPerChannel, source.dataType);
    _volume->setMinMaxValue(source.minValue, source.maxValue);
    _volume->setOriginalMinMaxValues(
        std::isnan(source.originalMinValue) ? source.minValue : source.originalMinValue,
        std::isnan(source.originalMaxValue) ? source.maxValue : source.originalMaxValue);
    _volume->setVoxelSize({source.voxelSize[0], source.voxelSize[1], source.voxelSize[2]});
    _volume->setMatrix(SMLMatrix4f(source.worldToVoxelMatrix));
    _volume->setNumTimePoints(source.size[Attributes::T]);
    _volume->setNumUPoints(source.size[Attributes::U]);
    _volume->setLoader(new bxCacheWriterVolumeDataLoader(nullptr));
    _volume->buildOctrees();
    _volume->createHistogram();
    _volume->countLeafNodes();
    _isTimePointBuilt.assign(size_t(_volume->getSize().t) * _volume->getSize().u, false);
}

bool bxVolumeDataFactory::startFile(const std::string& fileName)
{
    _file = std::make_unique<bxUnfinishedFile>();
    _writer = std::make_unique<bxSimpleVolumeDataCacheWriter>();
    _volume->setLoader(new bxCacheWriterVolumeDataLoader(_writer.get()));
    return _file->create(fileName) && _writer->open(_file->getName()) &&
           _writer->startWriting(_volume, bxNodeDataKind::image);
}

bool bxVolumeDataFactory::closeCacheWriter()
{
    if (!_volume) {
        return false;
    }
    if (std::count(_isTimePointBuilt.begin(), _isTimePointBuilt.end(), false) > 0) {
        fail("slices are missing");
    }
    if (hasFailed() || (_writer && !attempt([this] { return finishFile(); }))) {
        discard();
        return false;
    }
    _volume->setCurrentTimePoint(0);
    _volume->setCurrentUPoint(0);
    return true;
}

bool bxVolumeDataFactory::finishFile()
{
    // All that can fail comes before the renaming, which puts an end to the older file.
    const bxPointer<bxVolumeDataCacheReader> reader = new bxVolumeDataCacheReader;
    const bxPointer<bxVolumeDataLoader> loader = new bxCachedVolumeDataLoader(reader);
    if (!_writer->close() || !reader->open(_volume.get(), _file->getName()) || !_file->commit()) {
        return fail(("the cache file could not be completed" + _writer->getFault()).c_str());
    }
    _builder.reset();
    releaseWriter();
    _volume->setLoader(loader);
    return true;
}

// One time point

void bxVolumeDataFactory::setTimePoint(int t, int u)
{
    if (_buildThread.joinable()) {
        finish();
    }
    _builder.reset();
    const auto octree = _volume && t >= 0 && u >= 0 ? _volume->getOctree(t, u) : nullptr;
    if (!octree || _isTimePointBuilt[t + size_t(u) * _volume->getSize().t]) {
        return;
    }
    _volume->setCurrentTimePoint(t);
    _volume->setCurrentUPoint(u);
    _timePointIndex = t + size_t(u) * _volume->getSize().t;
    _nextZ = 0;
    if (_writer) {
        _writer->setTimePoint(t, u);
    }
    attempt([&] {
        _builder = std::make_unique<bxOctreeBuilder>(*_volume, octree->getRoot(), _settings, _writer.get());
        return true;
    });
}

bxImagePointer bxVolumeDataFactory::createSlabImage(int depth) const
{
    const bxInt3 size(_attributes.size[Attributes::X], _attributes.size[Attributes::Y], depth);
    return bxImage::create(
        _attributes.size[Attributes::C], _attributes.dataType, size, _attributes.minValue,
        bxGetValueMask(_attributes.maxValue));
}

bool bxVolumeDataFactory::isNextSlab(const bxSlab& slab) const
{
    if (!_builder || !slab.image || bxInt3(slab.x, slab.y, slab.z) != bxInt3(0, 0, _nextZ)) {
        return false;
    }
    const bxImage& image = *slab.image;
    const bxInt3 size = _volume->getSize();
    return image.getWidth() == size.x && image.getHeight() == size.y && image.getDepth() <= size.z - _nextZ &&
           image.getNumChannels() == _attributes.size[Attributes::C] &&
           image.getNumBytesPerChannel() == _attributes.numBytesPerChannel;
}

bxImagePointer bxVolumeDataFactory::toNodeFormat(const bxImagePointer& slab) const
{
    if (slab->getNumChannels() == 1) {
        return slab;
    }
    const bxImagePointer rgba = _volume->createImage(slab->getSize());
    if (!rgba) {
        throw bxOutOfMemoryException();
    }
    (slab->getNumChannels() == 3 ? bxInterleaveRGBPlanes : bxInterleaveRGBAPlanes)(*rgba, *slab);
    return rgba;
}

bool bxVolumeDataFactory::queueSlab(const bxSlab& slab)
{
    if (hasFailed() || !isNextSlab(slab)) {
        return fail("a slab is out of order or of another format");
    }
    return attempt([&] {
        if (!_buildThread.joinable()) {
            _isInputOver = false;
            _buildThread = std::thread(bxVolumeFactoryFunc{this});
        }
        const bxImagePointer image = toNodeFormat(slab.image);
        _volume->getHistogram()->addImage(*image);
        _nextZ += image->getDepth();

        std::unique_lock lock(_mutex);
        _roomFree.wait(lock, [this] { return !_waitingSlab || _hasFailed; });
        _waitingSlab = {0, 0, slab.z, image};
        const bool isGoing = !_hasFailed;
        lock.unlock();
        _slabReady.notify_one();
        return isGoing;
    });
}

bxVolumeDataPointer bxVolumeDataFactory::finish()
{
    joinBuildThread();
    if (!_builder || _nextZ < _volume->getSize().z) {
        fail("slices are missing");
    }
    if (hasFailed()) {
        return {};
    }
    _isTimePointBuilt[_timePointIndex] = true;
    return _volume;
}

void bxVolumeDataFactory::dumpLevelNodes() const
{
    if (_builder) {
        _builder->dumpLevelNodes();
    }
}

// The build thread

void bxVolumeDataFactory::buildFromSlabs()
{
    attempt([this] {
        while (const std::optional<bxSlab> slab = takeSlab()) {
            if (const char* fault = _builder->addSlab(*slab->image, slab->z)) {
                return fail((fault + (_writer ? _writer->getFault() : std::string())).c_str());
            }
        }
        return true;
    });
}

std::optional<bxSlab> bxVolumeDataFactory::takeSlab()
{
    std::unique_lock lock(_mutex);
    _slabReady.wait(lock, [this] { return _waitingSlab || _isInputOver || _hasFailed; });
    const std::optional<bxSlab> slab = _hasFailed ? std::nullopt : std::exchange(_waitingSlab, std::nullopt);
    lock.unlock();
    _roomFree.notify_one();
    return slab;
}

void bxVolumeDataFactory::joinBuildThread()
{
    if (!_buildThread.joinable()) {
        return;
    }
    {
        const std::lock_guard lock(_mutex);
        _isInputOver = true;
        _slabReady.notify_one();
    }
    _buildThread.join();
    _waitingSlab.reset();
}
