/*
 * Adds the voxels of a mask to the settings inherited from SoBrixMaskSettings, handing its loader
 * to the volume node for update and load.
 */
#include "SoBrixMaskVolume.h"

#include "SoBrixVolRenBase.h"

SO_NODE_SOURCE(SoBrixMaskVolume)

void SoBrixMaskVolume::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixMaskVolume, SoBrixMaskSettings, "SoBrixMaskSettings");
}

SoBrixMaskVolume::SoBrixMaskVolume()
{
    SO_NODE_CONSTRUCTOR(SoBrixMaskVolume);
    SO_NODE_ADD_FIELD(packedBinary, (FALSE));
}

SoBrixMaskVolume::~SoBrixMaskVolume() = default;

void SoBrixMaskVolume::updateVolumes(SoBrixVolRenBase& volume)
{
    if (enabled.getValue()) {
        volume.updateVolume(_loader);
    }
}

bool SoBrixMaskVolume::loadVolumeDataIntoBrix(SoBrixVolRenBase& volume)
{
    return volume.loadVolumeDataIntoBrix(_loader);
}

void SoBrixMaskVolume::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume)
{
    // The base makes the same test, but its return would not stop the writes below.
    if (!enabled.getValue()) {
        return;
    }
    inherited::setupRenderSettings(settings, volume);
    settings.maskVolumeProperties.packedBinary = packedBinary.getValue();
    // The base skips placement for an invalid image and may leave mask TRUE, so it is cleared
    // here.
    if (!image.isValid()) {
        settings.maskVolumeProperties.mask = false;
    }
}
