#pragma once

#include "gnGradRen.h"
#include "gnMaskUndo.h"

#include <memory>

class gnMulti;

/// A scene of objects (gnMulti) in one labelled 16-bit volume: what they share, and a picture of the whole volume in
/// which each label has the mean colours of the objects that claim it.
///
/// The volumes stay the caller's. The scene outlives its objects.
class GLINT_EXPORT gnMultiRen
{
public:
    gnMultiRen() = default;
    gnMultiRen(
        const uint16_t* volume, const uint16_t* labels, uint16_t* maskWords, unsigned sizeX, unsigned sizeY,
        unsigned sizeZ);
    gnMultiRen(const gnMultiRen&) = delete;
    gnMultiRen& operator=(const gnMultiRen&) = delete;
    virtual ~gnMultiRen() = default;

    /// Labels and mask may be null. Objects find their surfaces and contours anew.
    virtual void setData(
        const uint16_t* volume, const uint16_t* labels, uint16_t* maskWords, unsigned sizeX, unsigned sizeY,
        unsigned sizeZ);
    virtual void getData(
        const uint16_t** volume, const uint16_t** labels, uint16_t** maskWords, unsigned* sizeX, unsigned* sizeY,
        unsigned* sizeZ) const;
    const uint16_t* getVolPtr() const { return _volume; }
    const uint16_t* getSegVolPtr() const { return _labels; }
    uint16_t* getMaskVolPtr() const { return _maskWords; }
    unsigned getSizeX() const { return _size[0]; }
    unsigned getSizeY() const { return _size[1]; }
    unsigned getSizeZ() const { return _size[2]; }
    /// Edits the mask's words; null without them.
    gnMaskUndo* getMaskUndo() const { return _mask.get(); }

    /// These only print a warning: the objects hold the tables.
    virtual void setLuts(gnLookUpTable9** tables, unsigned count);
    virtual void getLuts(gnLookUpTable9*** tables, unsigned* count) const;

    /// The window that gnBreakChecker is asked about.
    virtual void setDisplayPtr(void* window) { _display = window; }
    virtual void* getDisplayPtr() const { return _display; }
    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }
    virtual void active(short on) { _active = on; }
    virtual short active() const { return _active; }
    virtual void shading(short on) { _renderer.dataIs9Of16On(!on); }
    virtual short shading() const { return !_renderer.isDataIs9Of16On(); }
    virtual void masking(short on) { _masking = on; }
    virtual short masking() const { return _masking; }
    virtual void enableSubSet(short on) { _subSetOn = on; }
    virtual short isSubSetOn() const { return _subSetOn; }
    /// The maxima are exclusive. Drawing widens an empty range to one voxel.
    virtual void setSubVolume(unsigned x1, unsigned x2, unsigned y1, unsigned y2, unsigned z1, unsigned z2);
    virtual void getSubVolume(unsigned* x1, unsigned* x2, unsigned* y1, unsigned* y2, unsigned* z1, unsigned* z2) const;
    virtual void setVoxelSize(float x, float y, float z) { _renderer.setVoxelSize(x, y, z); }
    virtual void getVoxelSize(float* x, float* y, float* z) const { _renderer.getVoxelSize(x, y, z); }
    /// From 0, every 32nd voxel, to 1, every voxel. Small volumes are drawn finer.
    virtual void setQuality(float quality);
    virtual float getQuality() const { return _quality; }

    /// Mixes the colours of all labels anew, or of an object's, or of one.
    virtual void updateSuperLut();
    virtual void updateSuperLut(gnMulti* object);
    virtual void updateSuperLut(unsigned label);
    /// The numbers of the objects that claim a label, in the order of their registration. The caller frees the array
    /// with delete[]; it is null when there are none.
    virtual void findSegsForIndex(unsigned label, unsigned** objects, unsigned* count) const;
    /// An array like that with a 1 for each claimed label, up to the largest.
    virtual void findAllSegIndices(unsigned** flags, unsigned* count) const;

    /// Draws the whole volume; the objects draw themselves. Gives 1 after a break.
    virtual short draw(int, short);

protected:
    friend class gnMulti;

    void _registerMulti(gnMulti* object);
    void _unregisterMulti(gnMulti* object);

private:
    /// The mask, if it counts.
    gnMask* activeMask() const { return _masking ? _mask.get() : nullptr; }
    /// Gives a renderer the volumes, the mask and the break check.
    void equip(gnGradRen& renderer);
    std::vector<unsigned> claimantsOf(unsigned label) const;
    std::vector<unsigned> claimedFlags() const;
    int step() const;

    std::vector<gnMulti*> _objects;
    const uint16_t* _volume = nullptr;
    const uint16_t* _labels = nullptr;
    uint16_t* _maskWords = nullptr;
    std::array<int, 3> _size{};
    /// Counts the calls of setData.
    unsigned _dataStamp = 0;
    std::unique_ptr<gnMaskUndo> _mask;
    gnGradRen _renderer;
    gnLookUpArray16 _superLut;
    /// Row 0 can't own a table; writing to it would colour all labels that nobody claims.
    std::unique_ptr<gnLookUpTable16> _backgroundTable;
    bool _isSuperLutStale = false;
    std::array<unsigned, 6> _subVolume{};
    float _quality = 0.5f;
    void* _display = nullptr;
    short _dirty = 1;
    short _active = 1;
    short _masking = 1;
    short _subSetOn = 0;
};
