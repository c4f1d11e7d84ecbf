/*
 * Manages one block of voxels, owned or borrowed, and keeps its format and its byte accounting in
 * step. Both setup overloads free the old voxels and check the type first, and both end in the
 * allocData that stores pointer and format. The owning one gets there through the allocData that
 * multiplies out the size, allocates, and charges the bytes to the cache manager. The clones go
 * through create, so they own their voxels even when the source borrows its own.
 */
#include "bxImage.h"

#include "bxCountedMemory.h"
#include "bxException.h"
#include "bxLog.h"
#include "bxVolumeDataCacheManager.h"

#include <cstring>
#include <iostream>

std::atomic<int> bxImage::s_numInstances{0};

bxImage::bxImage()
{
    ++s_numInstances;
}

bxImage::~bxImage()
{
    // Qualified, since overrides of derived classes are out of reach in a destructor anyway.
    bxImage::freeData();
    --s_numInstances;
}

bxImage* bxImage::alloc()
{
    try {
        return new bxImage;
    } catch (const std::bad_alloc&) {
        throw bxOutOfMemoryException();
    }
}

bxImagePointer bxImage::create(int numChannels, int dataType, const bxInt3& size, int minValue, int maxValue)
{
    const bxImagePointer image = alloc();
    image->setMinMaxValue(minValue, maxValue);
    return image->setup(numChannels, dataType, size.x, size.y, size.z) ? image : nullptr;
}

int bxImage::getDataTypeWidth(int dataType)
{
    // Indexed by DataType, so the order has to follow the enum.
    static const int widths[] = {1, 1, 2, 2, 4, 4, 4};
    return dataType >= Int8 && dataType <= Float ? widths[dataType] : 0;
}

bool bxImage::setup(int numChannels, int dataType, int width, int height, int depth)
{
    return takeDataType(dataType) && allocData(numChannels, getDataTypeWidth(dataType), width, height, depth);
}

bool bxImage::setup(void* data, int numChannels, int dataType, int width, int height, int depth)
{
    if (!takeDataType(dataType)) {
        return false;
    }
    // Has to wait until takeDataType has freed the old voxels: freeData reads this flag to tell
    // whether they are the image's own.
    _ownsData = false;
    return allocData(data, numChannels, getDataTypeWidth(dataType), width, height, depth);
}

bool bxImage::takeDataType(int dataType)
{
    freeData();
    _dataType = dataType;
    if (getDataTypeWidth(dataType) == 0) {
        std::cerr << "BRIX unsupported datatype: " << dataType << std::endl;
        return false;
    }
    return true;
}

bool bxImage::allocData(int numChannels, int numBytesPerChannel, int width, int height, int depth)
{
    freeData();
    size_t size = 1;
    bool isTooLarge = false;
    for (const int factor : {numChannels, numBytesPerChannel, width, height, depth}) {
        if (factor < 1) {
            return false;
        }
        // The flag collects over all factors, because a product that has wrapped may look small
        // again at the next one.
        isTooLarge |= __builtin_mul_overflow(size, size_t(factor), &size);
    }
    void* const data = isTooLarge ? nullptr : bxCountedMalloc(size);
    if (!data) {
        bxLogLine(
            "bxImage::allocData failed (", numChannels, ", ", numBytesPerChannel, ", ", width, ", ", height, ", ",
            depth, ")");
        return false;
    }
    _ownsData = true;
    bxVolumeDataCacheManager::self()->addBytes(size);
    return allocData(data, numChannels, numBytesPerChannel, width, height, depth);
}

bool bxImage::allocData(void* data, int numChannels, int numBytesPerChannel, int width, int height, int depth)
{
    _data = data;
    _numChannels = numChannels;
    _numBytesPerChannel = numBytesPerChannel;
    _size = {width, height, depth};
    return true;
}

// A second call finds no owned voxels and an empty size, so setup can free in takeDataType and
// again in allocData.
void bxImage::freeData()
{
    if (_ownsData && _data) {
        // The number of bytes is computed from format and size, so it must be read before they are
        // reset below. It equals what allocData charged, the product of the same five factors.
        bxVolumeDataCacheManager::self()->removeBytes(getNumBytes());
        bxCountedFree(std::exchange(_data, nullptr));
    }
    _numChannels = 0;
    _numBytesPerChannel = 0;
    _size = {};
}

bxImagePointer bxImage::clone(int width, int height, int depth) const
{
    return create(_numChannels, _dataType, {width, height, depth}, _minValue, _maxValue);
}

bxImagePointer bxImage::clone() const
{
    const bxImagePointer copy = cloneAttributes();
    if (copy) {
        std::memcpy(copy->_data, _data, getNumBytes());
    }
    return copy;
}

bxImagePointer bxImage::cloneAttributes() const
{
    return clone(_size.x, _size.y, _size.z);
}

bxImagePointer bxImage::cloneAndShiftImageLeft(int bits) const
{
    const bxImagePointer copy = cloneAttributes();
    if (!copy || getLayout() != Layout::TwoBytes) {
        return copy;
    }
    // With a shift of 16 or more only 0 keeps its bits, and nothing brighter may end as dark as that.
    const int shift = std::min(bits & 31, 15);
    // For 4 bits largest is 0x0fff and factor 16: 0x0012 becomes 0x0120, and 0x1234 is cut to
    // 0x0fff and becomes 0xfff0. For 16 bits largest is 1 and factor 0xffff, so 0 stays 0 and all
    // else becomes 0xffff.
    const uint16_t largest = 0xffff >> shift;
    const uint16_t factor = (bits & 31) > shift ? 0xffff : 1 << shift;
    const uint16_t* const from = getRow<uint16_t>(0, 0);
    std::transform(from, from + getNumPixels(), copy->getRow<uint16_t>(0, 0), [=](uint16_t value) {
        return uint16_t(std::min(value, largest) * factor);
    });
    return copy;
}

bool bxImage::cloneAttributesFromImage(const bxImage& other)
{
    // With equal formats the present block stays, also a borrowed one; cloneFromImage then writes
    // into the lender's memory.
    if (hasSameFormat(other)) {
        return true;
    }
    setMinMaxValue(other._minValue, other._maxValue);
    return setup(other._numChannels, other._dataType, other._size.x, other._size.y, other._size.z);
}

bool bxImage::cloneFromImage(const bxImage& other)
{
    if (!cloneAttributesFromImage(other)) {
        return false;
    }
    if (getNumBytes() > 0) {
        // Unlike memcpy this allows overlap, as when an image is copied onto itself or two images
        // borrow the same memory.
        std::memmove(_data, other._data, getNumBytes());
    }
    return true;
}

bool bxImage::hasSameFormat(const bxImage& other) const
{
    return _numChannels == other._numChannels && _dataType == other._dataType &&
           _numBytesPerChannel == other._numBytesPerChannel && _size == other._size && _minValue == other._minValue &&
           _maxValue == other._maxValue;
}

void bxImage::setMinMaxValue(int minValue, int maxValue)
{
    _minValue = minValue;
    _maxValue = maxValue;
}

void bxImage::fillImage(uint32_t value)
{
    if (!_data) {
        return;
    }
    // Width 0 stands for voxels that don't fit one word, such as three channels; a value other
    // than 0 then changes nothing. A Float image takes the value as a bit pattern: 0x3f800000
    // fills it with 1.0.
    const int width = _numChannels == 1 || getLayout() == Layout::RGBA ? getNumBytesPerVoxel() : 0;
    if (value == 0 || width == 1) {
        std::memset(_data, uint8_t(value), getNumBytes());
    } else if (width == 2) {
        std::fill_n(getRow<uint16_t>(0, 0), getNumPixels(), uint16_t(value));
    } else if (width == 4) {
        std::fill_n(getRow<uint32_t>(0, 0), getNumPixels(), value);
    }
}

void bxImage::getFormat(int& numChannels, int& numBytesPerChannel) const
{
    numChannels = _numChannels;
    numBytesPerChannel = _numBytesPerChannel;
}

void bxImage::getSize(int& width, int& height, int& depth) const
{
    width = _size.x;
    height = _size.y;
    depth = _size.z;
}
