#pragma once

#include "bxValueSet.h"
#include "TBox3D.h"

#include <memory>

class bxProxyGeometry;

/// The bits of a node's flags. Cache files hold the lowest five.
struct bxNodeFlag
{
    enum : uint32_t {
        inValidRgn = 0x8,   ///< it meets the volume; only such nodes have images
        singleValue = 0x10, ///< it shares its image with all nodes of that value
        inVOI = 0x100,      ///< it or a node below it has something to draw
        inCache = 0x200,    ///< bxVolumeDataCacheManager may drop its images
        culled = 0x400,
        subtreeVisible = 0x800,
        dataValid = 0x1000,      ///< its record was read from a file
        dataCached = 0x2000,     ///< its tree was read from a file
        imageCached = 0x4000,    ///< the volume's loader can bring its image back
        gradientCached = 0x8000, ///< and its gradients
        transparent = 0x80000,   ///< under the current tables
        tagHistogramSet = 0x100000,
        tagImageEmpty = 0x200000,
        tagSingleValue = 0x400000,
        occluded = 0x1000000
    };
};

/// What a node knows about one secondary volume.
struct bxSecondaryFlag
{
    enum : uint16_t { histogramSet = 1, empty = 2, singleValue = 4 };
};

/// Bytes in the cache file; none when either number is 0.
struct bxFileRange
{
    bool isEmpty() const { return offset == 0 || size == 0; }

    uint64_t offset = 0;
    uint64_t size = 0;
};

/// What a node of the octree carries.
///
/// Any thread may make the cache drop images at any time. So flags and image pointers are safe to use from all
/// threads, and whoever works on an image keeps the pointer that it got. The rest belongs to the thread that builds
/// or draws the volume.
class BRIXLIB_EXPORT bxRenderData
{
public:
    static constexpr int numSecondaryVolumes = 4;

    uint32_t getFlags() const { return _flags; }
    /// Whether any of these bits is set.
    bool hasFlag(uint32_t mask) const { return _flags & mask; }
    void setFlags(uint32_t mask, bool on = true) { on ? _flags |= mask : _flags &= ~mask; }
    bool isInValidRgn() const { return hasFlag(bxNodeFlag::inValidRgn); }
    bool hasSecondaryFlag(int index, uint16_t mask) const { return _secondaryFlags & mask << 4 * index; }
    void setSecondaryFlags(int index, uint16_t mask, bool on = true);

    // The cache learns of an image or of gradients only through the node's own setImage and setGradientImage.
    bxImagePointer getImage() const { return load(_image); }
    bxImagePointer getGradientImage() const { return load(_gradientImage); }
    bxImagePointer getTagImage() const { return load(_tagImage); }
    bxImagePointer getSecondaryImage(int index) const { return load(_secondaryImages[index]); }
    void setImage(const bxImagePointer& image) { store(_image, image); }
    void setGradientImage(const bxImagePointer& image) { store(_gradientImage, image); }
    void setTagImage(const bxImagePointer& image) { store(_tagImage, image); }
    void setSecondaryImage(int index, const bxImagePointer& image) { store(_secondaryImages[index], image); }
    void releaseImage() { setImage({}); }
    void releaseGradientImage() { setGradientImage({}); }
    void releaseTagImage() { setTagImage({}); }
    void releaseSecondaryImage(int index) { setSecondaryImage(index, {}); }
    void releaseAllImages();

    bxProxyGeometry* getProxyGeometry() const { return _proxyGeometry.get(); }
    /// Takes a unique_ptr. The type is shared_ptr so that the octree need not know the renderer's classes.
    void setProxyGeometry(std::shared_ptr<bxProxyGeometry> geometry) { _proxyGeometry = std::move(geometry); }
    void freeProxyGeometry() { _proxyGeometry.reset(); }

    /// Of a leaf's image with its padding; an inner node adds its children's to its own. So too the extreme values.
    const bxValueSet& getImageHistogram() const { return _imageHistogram; }
    const bxValueSet& getTagImageHistogram() const { return _tagImageHistogram; }
    const bxValueSet& getSecondaryHistogram(int index) const { return _secondaryHistograms[index]; }
    void setImageHistogram(const bxValueSet& values) { _imageHistogram = values; }
    /// Both also set the flag that says so.
    void setTagImageHistogram(const bxValueSet& values);
    void setSecondaryHistogram(int index, const bxValueSet& values);

    uint16_t getMinValue() const { return _minValue; }
    uint16_t getMaxValue() const { return _maxValue; }
    void setMinMaxValue(uint16_t minValue, uint16_t maxValue);
    float getErrorChildren() const { return _errorChildren; }
    float getErrorOriginal() const { return _errorOriginal; }
    void setErrorChildren(float error) { _errorChildren = error; }
    void setErrorOriginal(float error) { _errorOriginal = error; }

    /// What the node draws: its box, moved by half its padding and cut to the volume of interest. All zero when
    /// nothing is left, which can be so for a node that is inVOI for the sake of its children.
    const bxFloatBox& getVOIBox() const { return _voiBox; }
    void setVOIBox(const bxFloatBox& box) { _voiBox = box; }

    /// Of the node's record.
    uint64_t getCacheFileOffset() const { return _cacheFileOffset; }
    void setCacheFileOffset(uint64_t offset) { _cacheFileOffset = offset; }
    const bxFileRange& getStoredImage() const { return _storedImage; }
    const bxFileRange& getStoredGradient() const { return _storedGradient; }
    void setStoredImage(const bxFileRange& range) { _storedImage = range; }
    void setStoredGradient(const bxFileRange& range) { _storedGradient = range; }

private:
    static bxImagePointer load(const bxImagePointer& member);
    static void store(bxImagePointer& member, const bxImagePointer& image);

    std::atomic<uint32_t> _flags{bxNodeFlag::inValidRgn | bxNodeFlag::inVOI};
    float _errorChildren = 0;
    float _errorOriginal = 0;
    bxImagePointer _image;
    bxImagePointer _gradientImage;
    bxImagePointer _tagImage;
    std::shared_ptr<bxProxyGeometry> _proxyGeometry;
    bxValueSet _imageHistogram;
    bxValueSet _tagImageHistogram;
    bxImagePointer _secondaryImages[numSecondaryVolumes];
    bxValueSet _secondaryHistograms[numSecondaryVolumes];
    uint16_t _secondaryFlags = 0;
    uint16_t _minValue = 0;
    uint16_t _maxValue = 65535;
    bxFloatBox _voiBox;
    uint64_t _cacheFileOffset = 0;
    bxFileRange _storedImage;
    bxFileRange _storedGradient;
};
