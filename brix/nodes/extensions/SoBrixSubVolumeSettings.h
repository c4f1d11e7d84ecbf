#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFVec3f.h>

/// Replaces the sub-volume of the volumes after it, by voxels or by two corners in the world.
class SoBrixSubVolumeSettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixSubVolumeSettings);

public:
    static void initClass();
    SoBrixSubVolumeSettings();

    SoSFBool enabled;
    SoSFInt32 subVolumeStartX;
    SoSFInt32 subVolumeStartY;
    SoSFInt32 subVolumeStartZ;
    SoSFInt32 subVolumeEndX;
    SoSFInt32 subVolumeEndY;
    SoSFInt32 subVolumeEndZ;
    SoSFBool useWorldPositions;
    SoSFVec3f worldStartPosition;
    SoSFVec3f worldEndPosition;

    void getSubVolume(SoBrixVolRenBase& volume, int start[3], int end[3]) override;

protected:
    ~SoBrixSubVolumeSettings() override;
};
