#pragma once

#include "SoGlintSupport.h"
#include "SoSFKXImage.h"

#include <Inventor/SbBox3f.h>

#include <array>
#include <memory>
#include <optional>

class gnLookUpCore;
class gnMask;
class SoGlintMask;

/// The first time point of an image as a plain block of voxels, and what a ray meets in it.
///
/// Its node owns it and decides when it loads. It goes stale with the image, but keeps its buffer for the next load.
class SOGLINT_EXPORT SoGlintVolumeWrapper
{
public:
    enum VoxelDataTypes : int { NO_TYPE, UINT8, INT8, UINT16, INT16, UINT32, INT32, FLOAT, DOUBLE, LONG_DOUBLE, INT64 };
    /// What the image's range of values becomes.
    enum VoxelScaleTypes : int { RANGE_OF_TYPE, RANGE_OF_IMAGE, GIVEN_RANGE };
    /// Scene files store these names.
    enum SelectionModes : int {
        VOLUME_NO_SELECTIONS,
        VOLUME_LOWER_OPACITY_SELECTION, ///< the first voxel below or above a threshold
        VOLUME_HIGHER_OPACITY_SELECTION,
        VOLUME_LOWER_VALUE_SELECTION,
        VOLUME_HIGHER_VALUE_SELECTION,
        VOLUME_MIN_OPACITY_SELECTION, ///< the first of the extreme voxels
        VOLUME_MAX_OPACITY_SELECTION,
        VOLUME_MIN_VALUE_SELECTION,
        VOLUME_MAX_VALUE_SELECTION,
        VOLUME_ENTRANCE_SELECTION,
        VOLUME_EXIT_SELECTION,
        VOLUME_ENTRANCE_EXIT_SELECTION
    };
    /// What a pick left in p1; the exit of ENTRY_AND_EXIT is p2.
    enum PickResult : int { NOTHING, ENTRY, EXIT, ENTRY_AND_EXIT, VOXEL };

    /// Without an image field it never loads.
    SoGlintVolumeWrapper(SoNode* owner, SoSFKXImage* image, const char* fileName = nullptr);
    virtual ~SoGlintVolumeWrapper() = default;

    SoSFKXImage* getImageField() const { return _image; }
    /// x runs fastest, the channel slowest.
    void* getVolumeData() const { return _voxels.get(); }
    VoxelDataTypes getDataType() const { return _type; }
    int getSizeX() const { return _extents[0]; }
    int getSizeY() const { return _extents[1]; }
    int getSizeZ() const { return _extents[2]; }
    /// The image's channels, however many were read.
    int getSizeC() const { return _extents[3]; }
    int getSizeT() const { return _extents[4]; }
    int getSizeU() const { return _extents[5]; }
    void getSize(int* x, int* y, int* z, int* c, int* t, int* u) const;
    SbVec3f getExtent() const { return {float(getSizeX()), float(getSizeY()), float(getSizeZ())}; }
    float getVoxelSizeX() const { return _voxelSize[0]; }
    float getVoxelSizeY() const { return _voxelSize[1]; }
    float getVoxelSizeZ() const { return _voxelSize[2]; }
    double getSourceMin() const { return _source.min; }
    double getSourceMax() const { return _source.max; }
    double getTargetMin() const { return _target.min; }
    double getTargetMax() const { return _target.max; }
    static int getDataTypeSize(VoxelDataTypes type);
    static short isDataTypeSigned(VoxelDataTypes type);

    short isCurrent() const { return _image && _loadedSerial == _image->getSerialNumber(); }
    /// Every load frees the buffer first.
    void resizeAlways(short on) { _resizeAlways = on; }
    short resizeAlways() const { return _resizeAlways; }
    /// One beyond the last means the last.
    void setChannel(unsigned channel);
    void invalidateVolume();
    /// With `all` it also forgets what it knew of the image.
    void freeDataVolume(bool all);

    /// 0 when it was current; isCurrent() tells of success. What failed is tried again only after the image has changed
    /// or the volume was invalidated. Reading may run the event loop.
    short updateVolume(VoxelDataTypes type, VoxelScaleTypes scale, double min, double max, bool allChannels);
    /// The same without voxels, for getImageBlock.
    short setupVolume(VoxelDataTypes type, VoxelScaleTypes scale, double min, double max, bool allChannels);
    /// 0 when the block was read.
    short getImageBlock(
        unsigned long x, unsigned long y, unsigned long z, unsigned long sizeX, unsigned long sizeY,
        unsigned long sizeZ, void* buffer) const;
    unsigned long getImageBlockSize(unsigned long sizeX, unsigned long sizeY, unsigned long sizeZ) const;

    SbVec3f toVoxel(const SbVec3f& world) const;
    SbVec3f toWorld(const SbVec3f& voxel) const;
    /// A voxel reaches from its number to the next.
    static SbVec3f middleOf(const SbVec3f& voxel) { return voxel + SbVec3f(0.5f, 0.5f, 0.5f); }
    /// Whether the owner draws the volume's centre at the origin. Picks report voxel coordinates all the same.
    void setCentered(bool isCentered) { _isCentered = isCentered; }
    /// Whether the scene's clip planes cut what the owner draws, and so what can be picked.
    void setClipped(bool isClipped) { _isClipped = isClipped; }
    /// Where the owner draws voxel (0, 0, 0).
    SbVec3f getOrigin() const { return getExtent() * (_isCentered ? -0.5f : 0); }
    void getBoundingBox(SbBox3f& box, SbVec3f& center) const;

    /// Null when the current mask has other extents than the volume.
    SoGlintMask* getMaskNode(SoAction* action) const;
    gnMask* getMaskVolume(SoAction* action) const;

    /// Picks within a box, or in the whole volume when that is empty. With `addToAction` the ray's hits on the box
    /// become picked points.
    int rayPick(
        SoRayPickAction* action, const gnLookUpCore* lut, SelectionModes mode, double value, SbVec3f& p1, SbVec3f& p2,
        SoGlintMask* mask, unsigned short maskMask, int x0, int y0, int z0, int x1, int y1, int z1,
        bool addToAction) const;

protected:
    /// No point lies beyond the number of the last voxel.
    SbVec3f nearestVoxel(SbVec3f point) const;
    int getBoxIntersection(
        SoRayPickAction* action, const SbBox3f& box, SbVec3f& entry, SbVec3f& exit, bool addToAction) const;
    short selectVolumeVoxel(
        const SbVec3f& entry, const SbVec3f& exit, double value, SelectionModes mode, int& x, int& y, int& z,
        const gnLookUpCore* lut, SoGlintMask* mask, unsigned short maskMask) const;

private:
    struct Range
    {
        double min = 0;
        double max = 0;
    };

    short load(VoxelDataTypes type, VoxelScaleTypes scale, Range given, bool allChannels, bool withVoxels);
    bool describe(VoxelDataTypes type, VoxelScaleTypes scale, Range given, bool withVoxels);
    bool readVoxels();
    bool fits(const SoGlintMask* mask) const;

    SoSFKXImage* _image;
    std::unique_ptr<void, void (*)(void*)> _voxels{nullptr, std::free};
    size_t _capacity = 0;
    VoxelDataTypes _type = NO_TYPE;
    std::array<int, 6> _extents{};
    SbVec3f _voxelSize{1, 1, 1};
    Range _source;
    Range _target;
    unsigned _channel = 0;
    short _resizeAlways = 0;
    bool _hasAllChannels = false;
    bool _isCentered = false;
    bool _isClipped = true;
    // Serial numbers of the image field, which never has 0. A sensor might tell of a change only after the next load.
    uint32_t _loadedSerial = 0;
    uint32_t _triedSerial = 0;
};
