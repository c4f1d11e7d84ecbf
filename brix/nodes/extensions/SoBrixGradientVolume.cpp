/*
 * Passes one loader, bound to this node's image and inVolume fields, to the volume node that calls
 * in, first for updates and also for loading voxels.
 */
#include "SoBrixGradientVolume.h"

#include "SoBrixVolRenBase.h"

SO_NODE_SOURCE(SoBrixGradientVolume)

void SoBrixGradientVolume::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixGradientVolume, SoBrixExtension, "SoBrixExtension");
}

SoBrixGradientVolume::SoBrixGradientVolume()
{
    SO_NODE_CONSTRUCTOR(SoBrixGradientVolume);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inVolume, (nullptr));
}

SoBrixGradientVolume::~SoBrixGradientVolume() = default;

void SoBrixGradientVolume::updateVolumes(SoBrixVolRenBase& volume)
{
    if (enabled.getValue()) {
        volume.updateVolume(_loader);
    }
}

bool SoBrixGradientVolume::loadVolumeDataIntoBrix(SoBrixVolRenBase& volume)
{
    // The volume's own answer goes back to the caller unchanged.
    return volume.loadVolumeDataIntoBrix(_loader);
}
