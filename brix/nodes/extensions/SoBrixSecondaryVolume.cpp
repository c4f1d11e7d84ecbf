/*
 * Brings in the voxels of a secondary volume and applies the inherited settings to it. The one
 * loader both delivers the data and identifies the volume afterwards.
 */
#include "SoBrixSecondaryVolume.h"

#include "SoBrixVolRenBase.h"

SO_NODE_SOURCE(SoBrixSecondaryVolume)

void SoBrixSecondaryVolume::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixSecondaryVolume, SoBrixSecondaryVolumeSettings, "SoBrixSecondaryVolumeSettings");
}

SoBrixSecondaryVolume::SoBrixSecondaryVolume()
{
    SO_NODE_CONSTRUCTOR(SoBrixSecondaryVolume);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inVolume, (nullptr));
}

SoBrixSecondaryVolume::~SoBrixSecondaryVolume() = default;

void SoBrixSecondaryVolume::updateVolumes(SoBrixVolRenBase& volume)
{
    if (enabled.getValue()) {
        volume.updateVolume(_loader);
    }
}

bool SoBrixSecondaryVolume::loadVolumeDataIntoBrix(SoBrixVolRenBase& volume)
{
    return volume.loadVolumeDataIntoBrix(_loader);
}

bxSecondaryVolumeSettings*
SoBrixSecondaryVolume::findSecondaryVolumeSettings(RenderSettings& settings, const SoBrixVolRenBase& volume) const
{
    // Looks the slot up by loader, not by name as the base does, so the settings reach this node's
    // own volume. A negative index gives null, and the base then copies nothing.
    const int index = volume.getSecondaryIndex(_loader);
    return index < 0 ? nullptr : &settings.secondaryVolumeSettings[index];
}
