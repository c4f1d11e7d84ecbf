#include "bxVolumeDataInterface.h"

#include "bxCacheFileLoaders.h"
#include "bxException.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeRenderer.h"
#include "kxFastLoop.h"

#include <cmath>
#include <iostream>

namespace {

/// Of a box at a level; 0 when the volume has no such level or time point.
bxInt3 getSizeAtLevel(const bxVolumeData* volume, int level, const bxInt3& size, int t, int u)
{
    const bool exists = volume && level >= 0 && level <= volume->getMaxDepth() && volume->getOctree(t, u);
    return exists ? size >> (volume->getMaxDepth() - level) : bxInt3();
}

bxImagePointer createImageOn(void* buffer, const bxImageFormat& format, const bxInt3& size)
{
    const bxImagePointer image = bxImage::alloc();
    return image->setup(buffer, format.numChannels, format.dataType, size.x, size.y, size.z) ? image : nullptr;
}

bool readLevel(bxVolumeData& volume, int level, const bxIntBox& box, bxImage& image, int t, int u, bool gradients)
{
    if (box.intersection(volume.getValidRegion()).isEmpty()) {
        image.fillImage(0);
        return true;
    }
    const bool isRead = volume.readSubImage(level, box, image, t, u, gradients);
    bxVolumeDataCacheManager::self()->flush();
    return isRead;
}

bool isStoredAsItWas(const bxVolumeData& volume)
{
    double minValue = 0, maxValue = 0;
    volume.getOriginalMinMaxValues(minValue, maxValue);
    return minValue == volume.getMinValue() && maxValue == volume.getMaxValue();
}

/// Whole numbers are scaled only when they don't fit, and then to all of one or two bytes.
bool hasFractions(const bxVolumeData& volume)
{
    double minValue = 0, maxValue = 0;
    volume.getOriginalMinMaxValues(minValue, maxValue);
    const double range = maxValue - minValue, storedRange = double(volume.getMaxValue()) - volume.getMinValue();
    const bool isCompressed = range > storedRange && (storedRange == 255 || storedRange == 65535);
    return (range != storedRange && !isCompressed) || std::trunc(minValue) != minValue ||
           std::trunc(maxValue) != maxValue;
}

/// The range's ends come back exactly. What lay beyond it, such as infinity, may be stored above the largest value.
template <class Stored> void restoreFractions(const Stored* from, float* to, size_t count, const bxVolumeData& volume)
{
    double minValue = 0, maxValue = 0;
    volume.getOriginalMinMaxValues(minValue, maxValue);
    const int last = std::max(volume.getMaxValue() - volume.getMinValue(), 1);
    const double step = (maxValue - minValue) / last;
    std::transform(from, from + count, to, [=](int value) { return float(minValue + step * std::min(value, last)); });
}

/// From stored values back to those of the source: offset + factor * value, kept between lowest and highest.
struct ValueMapping
{
    ValueMapping(const bxVolumeData& volume, int dataType)
    {
        const int numValues = 1 << 8 * bxImage::getDataTypeWidth(dataType);
        lowest = dataType == bxImage::Int8 || dataType == bxImage::Int16 ? -numValues / 2 : 0;
        highest = lowest + numValues - 1;

        double minValue = 0, maxValue = 0;
        volume.getOriginalMinMaxValues(minValue, maxValue);
        const double range = std::trunc(maxValue - minValue);
        const double storedRange = double(volume.getMaxValue()) - volume.getMinValue();
        // A source or a file may declare any range, also one that is no number.
        offset = int(std::fmin(std::fmax(minValue, -farOutside), farOutside));
        isScaled = range != storedRange && storedRange != 0;
        factor = float(std::fmin(std::fmax((range + 0.99) / storedRange, 0), farOutside));
    }

    static constexpr float farOutside = 1 << 29;

    int lowest;
    int highest;
    int offset;
    bool isScaled;
    float factor;
};

/// Result is unsigned, and gets the bits of negative values. Where the types are the same, so may the places be.
template <class Stored, class Result>
KX_FAST_LOOP void restoreValues(const Stored* from, Result* to, size_t count, const ValueMapping mapping)
{
    const auto restore = [mapping](int value) {
        return Result(std::min(std::max(mapping.offset + value, mapping.lowest), mapping.highest));
    };
    if (!mapping.isScaled) {
        std::transform(from, from + count, to, restore);
        return;
    }
    std::transform(from, from + count, to, [=](Stored value) {
        return restore(int(std::min(mapping.factor * value, 2 * ValueMapping::farOutside)));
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

int bxVolumeDataInterface::getSubImageDataType() const
{
    if (_volume && hasFractions(*_volume)) {
        return bxImage::Float;
    }
    double minValue = 0, maxValue = 0;
    getOriginalMinMaxValue(minValue, maxValue);
    const bool isSigned = minValue < 0;
    const bool fitsByte = minValue >= -128 && maxValue <= (isSigned ? 127 : 255);
    if (getNumBytesPerChannel() == 2 || (!fitsByte && !isStoredAsItWas(*_volume))) {
        return isSigned ? bxImage::Int16 : bxImage::UInt16;
    }
    return isSigned ? bxImage::Int8 : bxImage::UInt8;
}

int bxVolumeDataInterface::getNumBytesPerSubImageChannel() const
{
    return _volume ? bxImage::getDataTypeWidth(getSubImageDataType()) : 0;
}

bool bxVolumeDataInterface::getSubImage(
    void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const
{
    const bxInt3 start(x, y, z), size(sizeX, sizeY, sizeZ);
    const bxInt3 imageSize = getSizeAtLevel(_volume.get(), level, size, t, u);
    if (imageSize.smallest() < 1) {
        return false;
    }
    const bool isWidened = getNumBytesPerSubImageChannel() != getNumBytesPerChannel();
    const bxImagePointer image =
        isWidened ? _volume->createImage(imageSize) : createImageOn(buffer, _volume->getImageFormat(), imageSize);
    if (!image || !readLevel(*_volume, level, {start, start + size}, *image, t, u, false)) {
        return false;
    }
    if (isStoredAsItWas(*_volume)) {
        return true;
    }

    const ValueMapping mapping(*_volume, getSubImageDataType());
    const size_t count = image->getNumPixels() * image->getNumChannels();
    if (hasFractions(*_volume)) {
        float* const values = static_cast<float*>(buffer);
        getNumBytesPerChannel() == 2 ? restoreFractions(image->getRow<uint16_t>(0, 0), values, count, *_volume)
                                     : restoreFractions(image->getRow<uint8_t>(0, 0), values, count, *_volume);
    } else if (getNumBytesPerChannel() == 2) {
        restoreValues(image->getRow<uint16_t>(0, 0), static_cast<uint16_t*>(buffer), count, mapping);
    } else if (isWidened) {
        restoreValues(image->getRow<uint8_t>(0, 0), static_cast<uint16_t*>(buffer), count, mapping);
    } else {
        restoreValues(image->getRow<uint8_t>(0, 0), static_cast<uint8_t*>(buffer), count, mapping);
    }
    return true;
}

bool bxVolumeDataInterface::getSubGradientImage(
    void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const
{
    const bxInt3 start(x, y, z), size(sizeX, sizeY, sizeZ);
    const bxInt3 imageSize = getSizeAtLevel(_volume.get(), level, size, t, u);
    if (imageSize.smallest() < 1) {
        return false;
    }
    const bxImagePointer image = createImageOn(buffer, _volume->getGradientImageFormat(), imageSize);
    return image && readLevel(*_volume, level, {start, start + size}, *image, t, u, true);
}
