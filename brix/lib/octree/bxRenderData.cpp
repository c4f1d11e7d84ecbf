/*
 * Guards a node's image pointers with the cache manager's mutex, so that one thread can copy a
 * pointer while another replaces it. A reader gets a reference of its own, which keeps the image
 * alive after the lock is gone.
 */
#include "bxRenderData.h"

#include "bxVolumeDataCacheManager.h"

bxImagePointer bxRenderData::load(const bxImagePointer& member)
{
    const std::lock_guard lock(bxVolumeDataCacheManager::self()->getMutex());
    return member;
}

void bxRenderData::store(bxImagePointer& member, const bxImagePointer& image)
{
    const std::lock_guard lock(bxVolumeDataCacheManager::self()->getMutex());
    member = image;
}

void bxRenderData::releaseAllImages()
{
    releaseImage();
    releaseGradientImage();
    releaseTagImage();
    for (int index = 0; index < numSecondaryVolumes; ++index) {
        releaseSecondaryImage(index);
    }
}

void bxRenderData::setSecondaryFlags(int index, uint16_t mask, bool on)
{
    // Each secondary volume has four bits. For index 2 the mask 4 becomes 0x400, and clearing it
    // leaves the bits of the other volumes alone.
    const int bits = mask << 4 * index;
    _secondaryFlags = uint16_t(on ? _secondaryFlags | bits : _secondaryFlags & ~bits);
}

void bxRenderData::setTagImageHistogram(const bxValueSet& values)
{
    _tagImageHistogram = values;
    setFlags(bxNodeFlag::tagHistogramSet);
}

void bxRenderData::setSecondaryHistogram(int index, const bxValueSet& values)
{
    _secondaryHistograms[index] = values;
    setSecondaryFlags(index, bxSecondaryFlag::histogramSet);
}

void bxRenderData::setMinMaxValue(uint16_t minValue, uint16_t maxValue)
{
    _minValue = minValue;
    _maxValue = maxValue;
}
