/*
 * Declares a node that supplies gradient voxels from an image or a volume object through a single
 * loader.
 */
#pragma once

#include "brixImageLoaderWrapper.h"
#include "SoBrixExtension.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>

/// Its voxels replace the magnitude of the gradients, which boundary enhancement reads.
class SoBrixGradientVolume : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixGradientVolume);

public:
    static void initClass();
    SoBrixGradientVolume();

    SoSFBool enabled;
    SoSFKXImage image;
    SoSFKXBase inVolume;

    void updateVolumes(SoBrixVolRenBase& volume) override;
    bool loadVolumeDataIntoBrix(SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixGradientVolume() override;

private:
    // Takes the addresses of this node's own fields, so it belongs to this one node and cannot
    // serve another.
    brixImageLoaderWrapper _loader{&image, &inVolume, bxVolumeRenderer::Gradient};
};
