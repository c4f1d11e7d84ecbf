#pragma once

#include "gnBBox.h"
#include "SoGlintSupport.h"
#include "SoGlintVolumeWrapper.h"

#include <Inventor/fields/SoSFInt32.h>

/// The fields with which volume and surface show a part of their image.
class SOGLINT_EXPORT SoGlintSubVolume
{
public:
    SoSFInt32 subVolOriginX;
    SoSFInt32 subVolOriginY;
    SoSFInt32 subVolOriginZ;
    SoSFInt32 subVolSizeX;
    SoSFInt32 subVolSizeY;
    SoSFInt32 subVolSizeZ;
    // Outputs. They are saved all the same: they tell which image the part was chosen for.
    SoSFInt32 sizeOutputX;
    SoSFInt32 sizeOutputY;
    SoSFInt32 sizeOutputZ;

protected:
    /// What is chosen from now on is for the image as it is then, also when that has not been loaded yet.
    void watchChoices(SoGlintFieldWatcher& watcher, const SoSFKXImage& image);
    /// A volume of other extents than the outputs' is shown whole.
    void followExtents(int x, int y, int z);
    /// At least one voxel, and within the volume. The maxima lie beyond it.
    gnBBox getSubVolume(const SoGlintVolumeWrapper& volume) const;
};
