#pragma once

#include "brixImageLoaderWrapper.h"
#include "SoBrixTransformedVolumeSettings.h"

/// A further volume in one texture, which can be moved within the main one without being loaded again.
class SoBrixTransformedVolume : public SoBrixTransformedVolumeSettings
{
    using inherited = SoBrixTransformedVolumeSettings;
    SO_NODE_HEADER(SoBrixTransformedVolume);

public:
    static void initClass();
    SoBrixTransformedVolume();

    bool loadVolumeDataIntoBrix(SoBrixVolRenBase& volume) override;
    void collectTransformedVolumes(std::vector<bxTransformedVolumePointer>& volumes) override;

protected:
    ~SoBrixTransformedVolume() override;

private:
    brixImageLoaderWrapper _loader{&image, nullptr, bxVolumeRenderer::Secondary};
    /// All volume nodes share it.
    const bxTransformedVolumePointer _volume = bxTransformedVolume::alloc();
    brixSource _source;
};
