#pragma once

#include "brixImageLoaderWrapper.h"
#include "SoBrixExtension.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>

/// Gives each voxel a tag from 0 to 255, which chooses a row of the table.
class SoBrixTagVolume : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixTagVolume);

public:
    static void initClass();
    SoBrixTagVolume();

    SoSFBool enabled;
    SoSFKXImage image;
    SoSFKXBase inVolume;
    SoSFBool filterTagData;
    SoSFBool scaleTagDataToLutHeight;

    void updateVolumes(SoBrixVolRenBase& volume) override;
    bool loadVolumeDataIntoBrix(SoBrixVolRenBase& volume) override;
    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixTagVolume() override;

private:
    brixImageLoaderWrapper _loader{&image, &inVolume, bxVolumeRenderer::Tag};
};
