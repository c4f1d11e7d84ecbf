/*
 * Finds the settings of one secondary volume and overwrites them from the node's fields. The
 * search is virtual: this class goes by name, while SoBrixSecondaryVolume goes by its loader and
 * reuses the rest.
 */
#include "SoBrixSecondaryVolumeSettings.h"

#include "brixEnums.h"
#include "brixSharedSettings.h"

SO_NODE_SOURCE(SoBrixSecondaryVolumeSettings)

void SoBrixSecondaryVolumeSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixSecondaryVolumeSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixSecondaryVolumeSettings::SoBrixSecondaryVolumeSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixSecondaryVolumeSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(enableRendering, (TRUE));
    SO_NODE_ADD_FIELD(volumeName, ("secondaryVolume"));
    // Equals the default lutName of SoBrixSecondaryLUT, so the two nodes match without being set.
    SO_NODE_ADD_FIELD(associatedLutName, ("secondaryLut"));
    SO_NODE_ADD_FIELD(filterData, (TRUE));
    SO_NODE_ADD_FIELD(visibility, (VolumeVisibleWithSecondaryLUT));
    SO_NODE_ADD_FIELD(combineMode, (CombineBlend));
    brixDefineEnum(*fieldData, visibility, brixEnums::visibility);
    brixDefineEnum(*fieldData, combineMode, brixEnums::combineMode);
}

SoBrixSecondaryVolumeSettings::~SoBrixSecondaryVolumeSettings() = default;

void SoBrixSecondaryVolumeSettings::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume)
{
    if (!enabled.getValue()) {
        return;
    }
    // No match is no error: the settings stay as they are.
    if (bxSecondaryVolumeSettings* found = findSecondaryVolumeSettings(settings, volume)) {
        brixCopySecondarySettings(*this, *found);
    }
}

bxSecondaryVolumeSettings*
SoBrixSecondaryVolumeSettings::findSecondaryVolumeSettings(RenderSettings& settings, const SoBrixVolRenBase&) const
{
    // By reference, since the address of the match is returned and written through. If two volumes
    // share a name, the first one gets the settings.
    for (bxSecondaryVolumeSettings& candidate : settings.secondaryVolumeSettings) {
        if (candidate.volumeName == volumeName.getValue().getString()) {
            return &candidate;
        }
    }
    return nullptr;
}
