#pragma once

#include "brixImageLoaderWrapper.h"
#include "SoBrixMaskSettings.h"

#include <Inventor/fields/SoSFBool.h>

/// Hides or recolours the volumes after it on the two sides of a mask image.
class SoBrixMaskVolume : public SoBrixMaskSettings
{
    using inherited = SoBrixMaskSettings;
    SO_NODE_HEADER(SoBrixMaskVolume);

public:
    static void initClass();
    SoBrixMaskVolume();

    SoSFBool packedBinary;

    void updateVolumes(SoBrixVolRenBase& volume) override;
    bool loadVolumeDataIntoBrix(SoBrixVolRenBase& volume) override;
    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixMaskVolume() override;

private:
    brixImageLoaderWrapper _loader{&image, nullptr, bxVolumeRenderer::Mask};
};
