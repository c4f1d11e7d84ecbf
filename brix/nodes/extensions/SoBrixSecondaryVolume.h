#pragma once

#include "brixImageLoaderWrapper.h"
#include "SoBrixSecondaryVolumeSettings.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

/// One of up to four further volumes, cut into bricks like the main one and drawn within it.
class SoBrixSecondaryVolume : public SoBrixSecondaryVolumeSettings
{
    using inherited = SoBrixSecondaryVolumeSettings;
    SO_NODE_HEADER(SoBrixSecondaryVolume);

public:
    static void initClass();
    SoBrixSecondaryVolume();

    SoSFKXImage image;
    SoSFKXBase inVolume;

    void updateVolumes(SoBrixVolRenBase& volume) override;
    bool loadVolumeDataIntoBrix(SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixSecondaryVolume() override;

    bxSecondaryVolumeSettings*
    findSecondaryVolumeSettings(RenderSettings& settings, const SoBrixVolRenBase& volume) const override;

private:
    brixImageLoaderWrapper _loader{&image, &inVolume, bxVolumeRenderer::Secondary};
};
