#pragma once

#include "bxVolumeRenderer.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <algorithm>
#include <tuple>

namespace kx {
class BrixVolume;
}

/// Says where voxels come from. Equal sources have the same voxels.
struct brixSource
{
    enum Kind { None, Image, KernelVolume, CacheFile };

    bool operator==(const brixSource& other) const
    {
        return std::tie(kind, loaderId, serial, fileName) ==
               std::tie(other.kind, other.loaderId, other.serial, other.fileName);
    }
    bool operator!=(const brixSource& other) const { return !(*this == other); }

    Kind kind = None;
    unsigned loaderId = 0;
    uint32_t serial = 0;
    std::string fileName;
};

/// The input fields of a node as a source of voxels for the renderer: the image less its minimum, in 8 or 16 bits, and
/// colours as they are.
///
/// It does not know who has its voxels, since one node can feed several renderers: each remembers a brixSource.
class brixImageLoaderWrapper : public bxImageLoader
{
public:
    /// The fields are its node's; the second may be null.
    brixImageLoaderWrapper(const SoSFKXImage* image, const SoSFKXBase* volume, bxVolumeRenderer::VolumeType type);

    /// Labels are stored by their number, less the lowest if that is negative; those above 255 become 255. Otherwise 8
    /// bits hold the whole range. A change makes it another loader, with voxels of its own.
    void setHoldsLabels(bool on);
    bool holdsLabels() const { return _holdsLabels; }
    static double lowestLabel(double minValue) { return std::min(minValue, 0.0); }
    /// Says which labels of that range don't fit into a byte.
    static void checkLabels(double lowest, double highest);

    /// Unique in the process, never 0.
    unsigned getId() const { return _id; }
    bxVolumeRenderer::VolumeType getType() const { return _type; }
    std::string getKindName() const;
    kx::BrixVolume* getBrixVolume() const;
    /// A kernel volume wins over a cache file, and that over the image. Null for no cache file.
    brixSource getSource(const char* cacheFile = nullptr) const;

    /// How the image will be stored: from 0 to just below the next whole number after its largest value.
    void calculateTargetDataTypeAndMaxValue(bool force8bit, double& maximum, int& dataType) const;
    /// Before each reading of the image, which the user's input may end.
    void prepare(bool force8bit, bool isInterruptible = false);
    bool wasInterrupted() const { return _wasInterrupted; }
    /// The image has changed since, so that reading it was given up.
    bool isOutdated() const { return !_image->isValid() || _image->getSerialNumber() != _serial; }
    bool didReadFail() const { return _didReadFail; }

    bool getImageAttributes(ImageAttributes& attributes) override;
    bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override;

private:
    /// What becomes 0, and what becomes the largest stored value.
    std::pair<double, double> getValueRange() const;

    const SoSFKXImage* const _image;
    const SoSFKXBase* const _volume;
    const bxVolumeRenderer::VolumeType _type;
    unsigned _id;
    bool _holdsLabels = false;
    uint32_t _serial = 0;
    int _dataType = 1;
    double _maximum = 0;
    bool _didReadFail = false;
    bool _isInterruptible = false;
    bool _wasInterrupted = false;
};
