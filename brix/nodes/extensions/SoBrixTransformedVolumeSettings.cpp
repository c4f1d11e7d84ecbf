#include "SoBrixTransformedVolumeSettings.h"

#include "brixEnums.h"
#include "brixSharedSettings.h"

SO_NODE_SOURCE(SoBrixTransformedVolumeSettings)

void SoBrixTransformedVolumeSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixTransformedVolumeSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixTransformedVolumeSettings::SoBrixTransformedVolumeSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixTransformedVolumeSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(transformMode, (bxTransformedVolumeSettings::UseWorldCoordinates));
    SO_NODE_ADD_FIELD(modifyWorldCoordinates, (FALSE));
    SO_NODE_ADD_FIELD(worldCenter, (0, 0, 0));
    SO_NODE_ADD_FIELD(worldScale, (1, 1, 1));
    SO_NODE_ADD_FIELD(worldRotation, (0, 0, 1, 0));
    SO_NODE_ADD_FIELD(enableRendering, (TRUE));
    SO_NODE_ADD_FIELD(volumeName, ("transformedVolume"));
    SO_NODE_ADD_FIELD(associatedLutName, ("secondaryLut"));
    SO_NODE_ADD_FIELD(filterData, (TRUE));
    SO_NODE_ADD_FIELD(visibility, (VolumeVisibleWithSecondaryLUT));
    SO_NODE_ADD_FIELD(combineMode, (CombineBlend));
    brixDefineEnum(*fieldData, transformMode, brixEnums::volumeTransform);
    brixDefineEnum(*fieldData, visibility, brixEnums::visibility);
    brixDefineEnum(*fieldData, combineMode, brixEnums::combineMode);
}

SoBrixTransformedVolumeSettings::~SoBrixTransformedVolumeSettings() = default;

void SoBrixTransformedVolumeSettings::collectTransformedVolumes(std::vector<bxTransformedVolumePointer>& volumes)
{
    if (!enabled.getValue()) {
        return;
    }
    for (const bxTransformedVolumePointer& volume : volumes) {
        if (volume->volumeName() == volumeName.getValue().getString()) {
            applySettings(*volume);
            return;
        }
    }
}

void SoBrixTransformedVolumeSettings::applySettings(bxTransformedVolume& volume) const
{
    brixCopySecondarySettings(*this, volume.settings());
    if (image.isValid() && !brixCopyPlacement(*this, volume.settings())) {
        volume.settings().enableRendering = false;
    }
}
