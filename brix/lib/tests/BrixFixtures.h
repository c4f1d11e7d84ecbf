/*
 * Gives the cache tests volumes whose voxels can be computed again. A loader fills the requested
 * boxes from its formula, buildVolume makes nodes of them, and holdsVoxelsOf reads these back and
 * compares them with getVoxel, which must therefore agree with loadBox. countResources is compared
 * before and after a step to find what was not given back, and CacheLimit changes the shared cache
 * manager for a scope.
 */
#pragma once

#include "bxCacheFileLoaders.h"
#include "bxCountedMemory.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeDataFactory.h"

#include <cstring>
#include <filesystem>
#include <functional>

/// The same number for the same arguments, and an unrelated one for others.
inline uint32_t noiseAt(int x, int y, int z, int seed = 0)
{
    // The arithmetic is unsigned and wraps by definition, also for negative coordinates.
    uint32_t bits = uint32_t(x) * 0x9e3779b1 + uint32_t(y) * 0x85ebca77 + uint32_t(z) * 0xc2b2ae3d + seed * 0x27d4eb2fu;
    bits = (bits ^ bits >> 15) * 0x2c1b3c6d;
    return bits ^ bits >> 13;
}

// x runs fastest, then y, then z, and loadBox fills its buffer in this order. A size of zero in
// one direction calls nothing.
template <class Action> void forEachVoxel(const bxInt3& size, Action action)
{
    for (int z = 0; z < size.z; ++z) {
        for (int y = 0; y < size.y; ++y) {
            for (int x = 0; x < size.x; ++x) {
                action(bxInt3(x, y, z));
            }
        }
    }
}

enum class Voxels { Bytes, Words, RGB };

/// A volume whose voxels come from a formula: noise, unless it is replaced.
struct FormulaLoader : bxImageLoader
{
    FormulaLoader(const bxInt3& size, Voxels voxels, int numTimePoints = 1, int numUPoints = 1)
    {
        const int sizes[] = {size.x, size.y, size.z, voxels == Voxels::RGB ? 3 : 1, numTimePoints, numUPoints};
        std::copy_n(sizes, 6, attributes.size);
        if (voxels == Voxels::Words) {
            attributes.numBytesPerChannel = 2;
            attributes.dataType = bxImage::UInt16;
            attributes.maxValue = 65535;
        }
    }

    bool getImageAttributes(ImageAttributes& result) override
    {
        result = attributes;
        return true;
    }

    bool loadBox(int x0, int y0, int z0, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override
    {
        char* next = static_cast<char*>(buffer);
        for (int channel = 0; channel < attributes.size[ImageAttributes::C]; ++channel) {
            forEachVoxel({sizeX, sizeY, sizeZ}, [&](const bxInt3& at) {
                // Channels follow one another as whole boxes, not voxel by voxel. Channel 1 starts
                // at bit 8 of the formula's number, and the copy takes the low bytes of what was
                // shifted, which needs a little-endian machine.
                const uint32_t voxel = formula(at + bxInt3(x0, y0, z0), t, u) >> 8 * channel;
                std::memcpy(next, &voxel, attributes.numBytesPerChannel);
                next += attributes.numBytesPerChannel;
            });
        }
        // A replaced afterSlice can thus make loading fail after the buffer is filled.
        return afterSlice();
    }

    /// As the nodes should hold it.
    uint32_t getVoxel(const bxInt3& at, int t, int u) const
    {
        const uint32_t bits = formula(at, t, u);
        if (attributes.size[ImageAttributes::C] == 1) {
            return bits & (attributes.numBytesPerChannel == 1 ? 0xff : 0xffff);
        }
        // Colours are expected in four bytes, the last being the mean: 0x030201 has the mean 6 / 3
        // = 2 and becomes 0x02030201.
        return (bits & 0xffffff) | ((bits & 0xff) + (bits >> 8 & 0xff) + (bits >> 16 & 0xff)) / 3 << 24;
    }

    ImageAttributes attributes;
    std::function<uint32_t(const bxInt3&, int t, int u)> formula = [](const bxInt3& at, int t, int u) {
        // Each time point has its own seed as long as t stays below 16.
        return noiseAt(at.x, at.y, at.z, t + 16 * u);
    };
    /// Its result is that of loadBox.
    std::function<bool()> afterSlice = [] { return true; };
};

/// Whole slices of 16-bit voxels from an array of the caller's.
struct ArrayLoader : FormulaLoader
{
    ArrayLoader(const bxInt3& size, const void* array)
        : FormulaLoader(size, Voxels::Words), voxels(static_cast<const uint16_t*>(array))
    {
    }

    bool loadBox(int, int, int z, int sizeX, int sizeY, int, int, int, void* buffer) override
    {
        // The start in x and y and the time point are ignored, so the boxes asked for must be as
        // wide and high as the volume.
        std::memcpy(buffer, voxels + size_t(z) * sizeX * sizeY, sizeof *voxels * sizeX * sizeY);
        return true;
    }

    // Borrowed: the array must outlive the loader.
    const uint16_t* voxels;
};

/// All channels as one number.
inline uint32_t voxelOf(const bxImage& image, const bxInt3& at)
{
    uint32_t voxel = 0;
    // Voxels may have up to four bytes. Those they lack stay zero, so the result compares directly
    // with a number.
    std::memcpy(&voxel, image.getPixel(at.x, at.y, at.z), image.getNumBytesPerVoxel());
    return voxel;
}

/// How many voxels differ from expected(position).
template <class Expected> size_t countDifferences(const bxImage& image, Expected expected)
{
    size_t count = 0;
    forEachVoxel(image.getSize(), [&](const bxInt3& at) { count += voxelOf(image, at) != uint32_t(expected(at)); });
    return count;
}

inline bxVolumeDataPointer buildVolume(
    bxImageLoader& loader, int nodeSize, int padSize, const std::string& file = {}, int method = 1, int rank = 4)
{
    return bxVolumeDataFactory().createVolume(loader, {bxInt3(nodeSize), padSize, method, rank}, file);
}

/// Whether the leaves hold what the loader gives, at every time point.
inline bool holdsVoxelsOf(bxVolumeData& volume, const FormulaLoader& loader)
{
    const bxImagePointer image = volume.createImage(volume.getSize());
    for (int t = 0; t < volume.getSize().t; ++t) {
        for (int u = 0; u < volume.getSize().u; ++u) {
            if (!volume.readSubImage(volume.getMaxDepth(), volume.getValidRegion(), *image, t, u) ||
                countDifferences(*image, [&](const bxInt3& at) { return loader.getVoxel(at, t, u); }) > 0) {
                return false;
            }
        }
    }
    return true;
}

/// Everything that must be given back: objects, bytes and open files.
inline std::vector<uint64_t> countResources()
{
    // The descriptor of this very iteration is counted too, each time, so it cancels out when two
    // results are compared.
    const auto numFiles = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    return {
        uint64_t(bxImage::getNumInstances()),
        uint64_t(bxRenderDataOctreeNode::getNumInstances()),
        uint64_t(bxRenderDataOctree::getNumInstances()),
        uint64_t(bxVolumeData::getNumInstances()),
        uint64_t(bxVolumeDataCacheReader::getNumInstances()),
        bxGetNumBlocks(),
        bxVolumeDataCacheManager::self()->getUsedBytes(),
        uint64_t(numFiles)};
}

/// Sets the cache's limit while it lives.
class CacheLimit
{
public:
    explicit CacheLimit(uint64_t bytes) { bxVolumeDataCacheManager::self()->setCacheLimit(bytes); }
    ~CacheLimit() { bxVolumeDataCacheManager::self()->setCacheLimit(_before); }

private:
    // Initialised before the constructor's body sets the new limit, so it keeps the old one.
    // Nested limits must end in reverse order.
    uint64_t _before = bxVolumeDataCacheManager::self()->getCacheLimit();
};
