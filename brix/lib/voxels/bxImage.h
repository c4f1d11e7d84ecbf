#pragma once

#include "bxPointer.h"
#include "TTuple3.h"

#include <cstddef>
#include <cstdint>

class bxImage;
using bxImagePointer = bxPointer<bxImage>;

/// A block of voxels, x fastest, the channels of a voxel side by side. Its bytes are charged to
/// bxVolumeDataCacheManager. The voxels have no lock.
class BRIXLIB_EXPORT bxImage : public bxReferenceCounted
{
public:
    /// The kernel's codes. Only their width counts here: integers are read as unsigned.
    enum DataType { Int8, UInt8, Int16, UInt16, Int32, UInt32, Float };

    /// The formats that the voxel loops know.
    enum class Layout {
        OneByte,  ///< one channel
        TwoBytes, ///< one channel
        RGBA,     ///< four channels of one byte
        Other
    };

    /// A new image without voxels and without holders.
    static bxImage* alloc();
    static bxImage* alloc(const char*, const char*, int) { return alloc(); }
    /// A new image that is set up, its voxels unwritten. Null when that fails.
    static bxImagePointer create(int numChannels, int dataType, const bxInt3& size, int minValue, int maxValue);
    static int getNumInstances() { return s_numInstances; }
    /// 0 for a code that is none.
    static int getDataTypeWidth(int dataType);
    static Layout getLayout(int numChannels, int numBytesPerChannel)
    {
        if (numChannels == 1 && (numBytesPerChannel == 1 || numBytesPerChannel == 2)) {
            return numBytesPerChannel == 1 ? Layout::OneByte : Layout::TwoBytes;
        }
        return numChannels == 4 && numBytesPerChannel == 1 ? Layout::RGBA : Layout::Other;
    }

    /// The voxels are unwritten. False for an empty size, an unknown type or lack of memory.
    virtual bool setup(int numChannels, int dataType, int width, int height, int depth);
    /// On memory that stays the caller's.
    virtual bool setup(void* data, int numChannels, int dataType, int width, int height, int depth);
    virtual void freeData();

    /// Same format and range, voxels unwritten. All clones are null when they can't be set up.
    virtual bxImagePointer clone(int width, int height, int depth) const;
    virtual bxImagePointer clone() const;
    virtual bxImagePointer cloneAttributes() const;
    /// For Layout::TwoBytes; others stay unwritten. A value that would lose bits counts as the largest that doesn't.
    bxImagePointer cloneAndShiftImageLeft(int bits) const;
    bool cloneAttributesFromImage(const bxImage& other);
    bool cloneFromImage(const bxImage& other);

    /// Channels, type, size and range.
    virtual bool hasSameFormat(const bxImage& other) const;
    /// What the voxels are said to use; nothing enforces it.
    virtual void setMinMaxValue(int minValue, int maxValue);
    /// 0 clears every format. Other values fill one channel of any width, or RGBA as one word.
    void fillImage(uint32_t value);

    int getNumChannels() const { return _numChannels; }
    int getNumBytesPerChannel() const { return _numBytesPerChannel; }
    int getNumBytesPerVoxel() const { return _numChannels * _numBytesPerChannel; }
    void getFormat(int& numChannels, int& numBytesPerChannel) const;
    int getDataType() const { return _dataType; }
    Layout getLayout() const { return getLayout(_numChannels, _numBytesPerChannel); }

    const bxInt3& getSize() const { return _size; }
    void getSize(bxInt3& size) const { size = _size; }
    void getSize(int& width, int& height, int& depth) const;
    int getWidth() const { return _size.x; }
    int getHeight() const { return _size.y; }
    int getDepth() const { return _size.z; }
    /// In voxels.
    TTuple3<int64_t> getDataStride() const { return {1, _size.x, int64_t(_size.x) * _size.y}; }
    size_t getNumPixels() const { return size_t(_size.x) * _size.y * _size.z; }
    size_t getNumBytes() const { return getNumPixels() * getNumBytesPerVoxel(); }
    int getMinValue() const { return _minValue; }
    int getMaxValue() const { return _maxValue; }

    void* getDataPtr() { return _data; }
    const void* getDataPtr() const { return _data; }
    /// Unchecked.
    void* getPixel(int x, int y, int z) { return static_cast<char*>(_data) + getOffset(x, y, z); }
    const void* getPixel(int x, int y, int z) const { return static_cast<const char*>(_data) + getOffset(x, y, z); }
    template <class T> T* getRow(int y, int z) { return static_cast<T*>(getPixel(0, y, z)); }
    template <class T> const T* getRow(int y, int z) const { return static_cast<const T*>(getPixel(0, y, z)); }

protected:
    bxImage();
    /// Copies nothing: see clone.
    bxImage(const bxImage&) : bxImage() {}
    bxImage& operator=(const bxImage&) { return *this; }
    ~bxImage() override;

    void setDataType(int dataType) { _dataType = dataType; }
    virtual bool allocData(int numChannels, int numBytesPerChannel, int width, int height, int depth);
    virtual bool allocData(void* data, int numChannels, int numBytesPerChannel, int width, int height, int depth);

private:
    /// Frees the voxels; false, with a message, for a code that is none.
    bool takeDataType(int dataType);
    size_t getOffset(int x, int y, int z) const
    {
        return (x + (y + size_t(z) * _size.y) * _size.x) * getNumBytesPerVoxel();
    }

    static std::atomic<int> s_numInstances;

    int _numChannels = 0;
    int _numBytesPerChannel = 0;
    bxInt3 _size;
    int _minValue = 0;
    int _maxValue = 255;
    void* _data = nullptr;
    int _dataType = UInt8;
    bool _ownsData = true;
};
