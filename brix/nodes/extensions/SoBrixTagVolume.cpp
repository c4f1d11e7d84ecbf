#include "SoBrixTagVolume.h"

#include "SoBrixVolRenBase.h"

SO_NODE_SOURCE(SoBrixTagVolume)

void SoBrixTagVolume::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixTagVolume, SoBrixExtension, "SoBrixExtension");
}

SoBrixTagVolume::SoBrixTagVolume()
{
    SO_NODE_CONSTRUCTOR(SoBrixTagVolume);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inVolume, (nullptr));
    SO_NODE_ADD_FIELD(filterTagData, (FALSE));
    SO_NODE_ADD_FIELD(scaleTagDataToLutHeight, (FALSE));
}

SoBrixTagVolume::~SoBrixTagVolume() = default;

void SoBrixTagVolume::updateVolumes(SoBrixVolRenBase& volume)
{
    if (enabled.getValue()) {
        _loader.setHoldsLabels(!scaleTagDataToLutHeight.getValue());
        volume.updateVolume(_loader);
    }
}

bool SoBrixTagVolume::loadVolumeDataIntoBrix(SoBrixVolRenBase& volume)
{
    return volume.loadVolumeDataIntoBrix(_loader);
}

void SoBrixTagVolume::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    settings.scaleTagDataToLutHeight = scaleTagDataToLutHeight.getValue();
    settings.filterTagData = filterTagData.getValue();
}
