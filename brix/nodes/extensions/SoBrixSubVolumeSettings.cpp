/*
 * Answers with the first and last corner of a sub-volume in voxels. They come straight from six
 * integer fields, or from two world positions taken through the inverse of the volume's
 * voxel-to-world matrix.
 */
#include "SoBrixSubVolumeSettings.h"

#include "SoBrixVolRenBase.h"

#include <algorithm>

SO_NODE_SOURCE(SoBrixSubVolumeSettings)

void SoBrixSubVolumeSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixSubVolumeSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixSubVolumeSettings::SoBrixSubVolumeSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixSubVolumeSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(subVolumeStartX, (0));
    SO_NODE_ADD_FIELD(subVolumeStartY, (0));
    SO_NODE_ADD_FIELD(subVolumeStartZ, (0));
    SO_NODE_ADD_FIELD(subVolumeEndX, (99999));
    SO_NODE_ADD_FIELD(subVolumeEndY, (99999));
    SO_NODE_ADD_FIELD(subVolumeEndZ, (99999));
    SO_NODE_ADD_FIELD(useWorldPositions, (FALSE));
    SO_NODE_ADD_FIELD(worldStartPosition, (0, 0, 0));
    SO_NODE_ADD_FIELD(worldEndPosition, (0, 0, 0));
}

SoBrixSubVolumeSettings::~SoBrixSubVolumeSettings() = default;

void SoBrixSubVolumeSettings::getSubVolume(SoBrixVolRenBase& volume, int start[3], int end[3])
{
    // The caller's start and end stay as passed in, so they must be filled beforehand.
    if (!enabled.getValue()) {
        return;
    }
    if (!useWorldPositions.getValue()) {
        start[0] = subVolumeStartX.getValue();
        start[1] = subVolumeStartY.getValue();
        start[2] = subVolumeStartZ.getValue();
        end[0] = subVolumeEndX.getValue();
        end[1] = subVolumeEndY.getValue();
        end[2] = subVolumeEndZ.getValue();
        return;
    }
    const SbMatrix toVoxels = volume.getVoxelToWorldMatrix().inverse();
    // Pairs each world corner with the array it fills, so both take the same path.
    for (const auto& [field, target] : {std::pair(&worldStartPosition, start), std::pair(&worldEndPosition, end)}) {
        SbVec3f voxel;
        toVoxels.multVecMatrix(field->getValue(), voxel);
        for (int axis = 0; axis < 3; ++axis) {
            // Converting a float beyond the range of int is undefined, hence the limit first: 3e10
            // becomes 1000000000, which fits. The cast drops the fraction towards zero, so 12.7
            // gives 12 and -0.4 gives 0.
            target[axis] = int(std::clamp(voxel[axis], -1e9f, 1e9f));
        }
    }
}
