#include "brixVolumeSlots.h"

#include "brixMessages.h"
#include "kxBrixVolume.h"
#include "YTStatus.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <utility>

namespace {

/// The labels of a volume that holds them scaled or in two bytes, as brixImageLoaderWrapper gives those of an image.
class LabelReader : public bxImageLoader
{
public:
    explicit LabelReader(const bxVolumeDataInterface& volume) : _volume(volume)
    {
        double highest = 0;
        _volume.getOriginalMinMaxValue(_lowest, highest);
        _lowest = brixImageLoaderWrapper::lowestLabel(_lowest);
        brixImageLoaderWrapper::checkLabels(_lowest, highest);
    }

    static bool isNeeded(const bxVolumeDataInterface& volume)
    {
        double lowest = 0, highest = 0;
        int first = 0, last = 0;
        volume.getOriginalMinMaxValue(lowest, highest);
        volume.getMinMaxValue(first, last);
        return volume.getNumBytesPerChannel() == 2 || highest - lowest != last - first || lowest > 0;
    }

    bool getImageAttributes(ImageAttributes& attributes) override
    {
        int* const size = attributes.size;
        _volume.getVolumeSize(size[0], size[1], size[2], size[3]);
        size[4] = _volume.getVolumeSizeT();
        size[5] = _volume.getVolumeSizeU();
        float toWorld[16];
        _volume.getVoxelToWorldMatrix(toWorld);
        for (int axis = 0; axis < 3; ++axis) {
            attributes.voxelSize[axis] = std::hypot(toWorld[axis], toWorld[4 + axis], toWorld[8 + axis]);
        }
        _volume.getWorldToVoxelMatrix(attributes.worldToVoxelMatrix);
        attributes.originalMinValue = _lowest;
        attributes.originalMaxValue = _lowest + 255;
        return true;
    }

    bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override
    {
        std::vector<char> values(size_t(sizeX) * sizeY * sizeZ * _volume.getNumBytesPerSubImageChannel());
        if (!_volume.getSubImage(values.data(), _volume.getMaxDepth(), x, y, z, sizeX, sizeY, sizeZ, t, u)) {
            return false;
        }
        const int type = _volume.getSubImageDataType();
        (type == bxImage::Float   ? copyLabels<float>
         : type == bxImage::Int16 ? copyLabels<int16_t>
         : type == bxImage::UInt8 ? copyLabels<uint8_t>
                                  : copyLabels<uint16_t>)(values, _lowest, static_cast<uint8_t*>(buffer));
        return true;
    }

private:
    template <class Value> static void copyLabels(const std::vector<char>& values, double lowest, uint8_t* to)
    {
        const auto* const first = reinterpret_cast<const Value*>(values.data());
        std::transform(first, first + values.size() / sizeof(Value), to, [lowest](Value value) {
            return uint8_t(std::fmin(std::fmax(value - lowest + 0.5, 0), 255));
        });
    }

    const bxVolumeDataInterface& _volume;
    double _lowest = 0;
};

} // namespace

void brixVolumeSlots::beginClaims()
{
    _hadTooMany = std::exchange(_hasTooMany, false);
    _wasInterrupted = false;
    for (size_t i = 1; i < _slots.size(); ++i) {
        _slots[i].claimant = 0;
    }
}

bool brixVolumeSlots::claim(const brixImageLoaderWrapper& loader)
{
    for (Slot& slot : _slots) {
        if (slot.type == loader.getType() && (slot.type != bxVolumeRenderer::Secondary || !slot.claimant)) {
            slot.claimant = loader.getId();
            return true;
        }
    }
    if (!std::exchange(_hasTooMany, true) && !_hadTooMany) {
        brixReportError("SoBrixVolRen: too many secondary volumes: 4");
    }
    return false;
}

void brixVolumeSlots::endClaims()
{
    for (Slot& slot : _slots) {
        if (!slot.claimant) {
            free(slot);
        }
    }
}

int brixVolumeSlots::getSecondaryIndex(const brixImageLoaderWrapper& loader) const
{
    for (const Slot& slot : _slots) {
        if (slot.claimant == loader.getId()) {
            return slot.index;
        }
    }
    return -1;
}

void brixVolumeSlots::forgetFailures()
{
    for (Slot& slot : _slots) {
        if (slot.hasFailed) {
            free(slot);
        }
    }
}

void brixVolumeSlots::free(Slot& slot)
{
    slot.hasFailed = false;
    if (std::exchange(slot.source, {}).kind != brixSource::None) {
        _renderer.freeData(slot.type, slot.index);
    }
}

bool brixVolumeSlots::load(
    brixImageLoaderWrapper& loader, const brixSource& source, const bxOctreeCreationSettings& settings, bool force8bit)
{
    const auto slot =
        std::find_if(_slots.begin(), _slots.end(), [&](const Slot& s) { return s.claimant == loader.getId(); });
    if (slot == _slots.end() || slot->source == source) {
        return false;
    }
    free(*slot);
    slot->source = source;
    ++_generation;
    if (source.kind == brixSource::None) {
        return true;
    }

    const bool isImage = source.kind == brixSource::Image;
    if (isImage) {
        loader.prepare(force8bit, YTStatus::abortIsHandled());
    }
    const std::string reason = read(*slot, loader, settings);
    if (isImage && (loader.isOutdated() || loader.wasInterrupted())) {
        _wasInterrupted |= loader.wasInterrupted();
        free(*slot);
        return true;
    }
    // Modules and scripts that ran meanwhile may have used the error stream too.
    const bool hasComplained = reason.find("BRIX") != reason.npos || reason.find("bxVolumeRenderer") != reason.npos;
    slot->hasFailed = slot->type == bxVolumeRenderer::Intensity ? !_renderer.hasValidVolume()
                                                                : hasComplained || (isImage && loader.didReadFail());
    if (!slot->hasFailed && !reason.empty()) {
        std::cerr << reason << std::endl;
    }
    if (slot->hasFailed) {
        const std::string kind = slot->type == bxVolumeRenderer::Mask ? "mask" : loader.getKindName();
        const std::string what =
            source.kind == brixSource::CacheFile ? "cache file " + source.fileName : kind + " volume";
        brixReportError("SoBrixVolRen: could not load the " + what + ". " + reason);
    }
    return true;
}

/// Gives what the renderer had to complain of.
std::string
brixVolumeSlots::read(const Slot& slot, brixImageLoaderWrapper& loader, const bxOctreeCreationSettings& settings)
{
    brixErrorListener errors;
    try {
        if (slot.source.kind == brixSource::KernelVolume) {
            bxVolumeDataInterface* const volume = loader.getBrixVolume()->getVolume();
            if (loader.holdsLabels() && LabelReader::isNeeded(*volume)) {
                LabelReader labels(*volume);
                _renderer.loadData(slot.type, labels, settings, slot.index);
            } else {
                _renderer.loadDataFromVolumeDataInterface(slot.type, volume, slot.index);
            }
        } else if (slot.source.kind == brixSource::CacheFile) {
            _renderer.loadDataFromCacheFile(slot.type, slot.source.fileName, slot.index);
        } else {
            YTStatus::updateProgress("SoBrixVolRen", ("Loading volume " + loader.getKindName()).c_str());
            _renderer.loadData(slot.type, loader, settings, slot.index);
            YTStatus::updateProgress("SoBrixVolRen", "ready");
        }
    } catch (const std::exception& error) {
        return std::string("BRIX: ") + error.what();
    }
    return errors.finish();
}
