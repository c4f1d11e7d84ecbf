#include "bxVolumeDataInterface.h"

#include "bxCacheFileLoaders.h"
#include "bxException.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeRenderer.h"

#include <cstring>
#include <iostream>

namespace {

/// Null on failure.
bxImagePointer
readLevel(bxVolumeData* volume, int level, const bxInt3& start, const bxInt3& size, int t, int u, bool gradients)
{
    if (!volume || level < 0 || level > volume->getMaxDepth() || !volume->getOctree(t, u)) {
        return {};
    }
    const bxInt3 imageSize = size >> (volume->getMaxDepth() - level);
    bxImagePointer image = gradients ? volume->createGradientImage(imageSize) : volume->createImage(imageSize);
    const bxIntBox box(start, start + size);
    if (image && box.intersection(volume->getValidRegion()).isEmpty()) {
        image->fillImage(0);
    } else if (image && !volume->readSubImage(level, box, *image, t, u, gradients)) {
        image = {};
    }
    bxVolumeDataCacheManager::self()->flush();
    return image;
}

bool isStoredAsItWas(const bxVolumeData& volume)
{
    double minValue = 0, maxValue = 0;
    volume.getOriginalMinMaxValues(minValue, maxValue);
    return minValue == volume.getMinValue() && maxValue == volume.getMaxValue();
}

template <class Stored, class Original>
void restoreValues(const bxVolumeData& volume, const bxImage& image, void* buffer)
{
    double minValue = 0, maxValue = 0;
    volume.getOriginalMinMaxValues(minValue, maxValue);
    const int64_t offset = int64_t(minValue), range = int64_t(maxValue - minValue);
    const int storedRange = volume.getMaxValue() - volume.getMinValue();
    const Stored* first = image.getRow<Stored>(0, 0);
    const Stored* end = first + image.getNumPixels() * image.getNumChannels();
    if (range == storedRange || storedRange == 0) {
        std::transform(
            first, end, static_cast<Original*>(buffer), [=](Stored value) { return Original(offset + value); });
        return;
    }
    const float factor = (range + 0.99f) / storedRange;
    std::transform(first, end, static_cast<Original*>(buffer), [=](Stored value) {
        return Original(offset + int64_t(factor * value));
    });
}

} // namespace

bxVolumeDataInterface::bxVolumeDataInterface()
{
    bxVolumeRenderer::globalInit();
}

bxVolumeDataInterface::bxVolumeDataInterface(bxVolumeData* volume) : _volume(volume) {}
bxVolumeDataInterface::bxVolumeDataInterface(const bxVolumeDataInterface& other) = default;
bxVolumeDataInterface& bxVolumeDataInterface::operator=(const bxVolumeDataInterface& other) = default;
bxVolumeDataInterface::~bxVolumeDataInterface() = default;

void bxVolumeDataInterface::freeVolume()
{
    _volume = {};
}

bool bxVolumeDataInterface::loadDataFromCacheFile(const std::string& fileName)
{
    freeVolume();
    try {
        _volume = bxLoadVolume(fileName);
    } catch (const bxOutOfMemoryException&) {
        std::cerr << "BRIX: not enough memory for the volume in " << fileName << std::endl;
    }
    return hasData();
}

void bxVolumeDataInterface::getInfo(std::string& text) const
{
    if (_volume) {
        bxVolumeRenderer::appendVolumeInfo(text, *_volume);
    }
}

void bxVolumeDataInterface::getVolumeSize(int& x, int& y, int& z, int& numChannels) const
{
    const bxInt3 size = _volume ? bxInt3(_volume->getSize()) : bxInt3();
    x = size.x;
    y = size.y;
    z = size.z;
    numChannels = _volume ? _volume->getNumChannels() : 0;
}

int bxVolumeDataInterface::getVolumeSizeT() const
{
    return _volume ? _volume->getSize().t : 0;
}

int bxVolumeDataInterface::getVolumeSizeU() const
{
    return _volume ? _volume->getSize().u : 0;
}

int bxVolumeDataInterface::getMaxDepth() const
{
    return _volume ? _volume->getMaxDepth() : -1;
}

int bxVolumeDataInterface::getNumBytesPerChannel() const
{
    return _volume ? _volume->getNumBytesPerChannel() : 0;
}

void bxVolumeDataInterface::getMinMaxValue(int& minValue, int& maxValue) const
{
    minValue = _volume ? _volume->getMinValue() : 0;
    maxValue = _volume ? _volume->getMaxValue() : 0;
}

void bxVolumeDataInterface::getOriginalMinMaxValue(double& minValue, double& maxValue) const
{
    minValue = maxValue = 0;
    if (_volume) {
        _volume->getOriginalMinMaxValues(minValue, maxValue);
    }
}

int bxVolumeDataInterface::getHistogramSize() const
{
    return getHistogram() ? _volume->getHistogram()->getNumBins() : 0;
}

const unsigned* bxVolumeDataInterface::getHistogram() const
{
    return _volume && _volume->getHistogram() ? _volume->getHistogram()->getBins() : nullptr;
}

void bxVolumeDataInterface::getWorldToVoxelMatrix(float matrix[16]) const
{
    for (int i = 0; i < 16; ++i) {
        matrix[i] = _volume ? _volume->getMatrix().m[i] : 0;
    }
}

void bxVolumeDataInterface::getVoxelToWorldMatrix(float matrix[16]) const
{
    SMLMatrix4f inverse;
    inverse.Invert(_volume ? _volume->getMatrix() : SMLMatrix4f::IDENTITY);
    std::copy_n(inverse.m, 16, matrix);
}

int bxVolumeDataInterface::getNumBytesPerSubImageChannel() const
{
    if (!_volume || isStoredAsItWas(*_volume)) {
        return getNumBytesPerChannel();
    }
    double minValue = 0, maxValue = 0;
    getOriginalMinMaxValue(minValue, maxValue);
    return maxValue > 255 || maxValue - minValue >= 256 || minValue < -128 ? 2 : getNumBytesPerChannel();
}

bool bxVolumeDataInterface::getSubImage(
    void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const
{
    const bxImagePointer image = readLevel(_volume.get(), level, {x, y, z}, {sizeX, sizeY, sizeZ}, t, u, false);
    if (!image) {
        return false;
    }
    if (isStoredAsItWas(*_volume)) {
        std::memcpy(buffer, image->getDataPtr(), image->getNumBytes());
    } else if (getNumBytesPerChannel() == 2) {
        restoreValues<uint16_t, uint16_t>(*_volume, *image, buffer);
    } else if (getNumBytesPerSubImageChannel() == 2) {
        restoreValues<uint8_t, uint16_t>(*_volume, *image, buffer);
    } else {
        restoreValues<uint8_t, uint8_t>(*_volume, *image, buffer);
    }
    return true;
}

bool bxVolumeDataInterface::getSubGradientImage(
    void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const
{
    const bxImagePointer image = readLevel(_volume.get(), level, {x, y, z}, {sizeX, sizeY, sizeZ}, t, u, true);
    if (image) {
        std::memcpy(buffer, image->getDataPtr(), image->getNumBytes());
    }
    return bool(image);
}
