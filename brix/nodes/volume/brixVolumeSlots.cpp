#include "brixVolumeSlots.h"

#include "brixMessages.h"
#include "kxBrixVolume.h"
#include "YTStatus.h"

#include <algorithm>
#include <iostream>
#include <utility>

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
            _renderer.loadDataFromVolumeDataInterface(slot.type, loader.getBrixVolume()->getVolume(), slot.index);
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
