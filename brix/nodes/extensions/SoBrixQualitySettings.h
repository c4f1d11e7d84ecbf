/*
 * Declares separate quality and sampling fields for interactive and static frames, and two
 * switches beside them.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>

/// Replaces what the frames of the volumes after it may cost.
class SoBrixQualitySettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixQualitySettings);

public:
    static void initClass();
    SoBrixQualitySettings();

    SoSFBool enabled;
    SoSFFloat interactiveQuality;
    SoSFFloat staticQuality;
    SoSFFloat interactiveSamplingRate;
    SoSFFloat staticSamplingRate;
    // The only field that setupUpdater passes on; setupRenderSettings does not read it.
    SoSFBool incrementalUpdate;
    // Wins over the quality mode and minimum level that setQuality derives from the fields above.
    SoSFBool forceHighQualityRendering;
    SoSFEnum filterVolumeData;

    void setupUpdater(SoBrixIncrementalUpdaterSettings& updater) override;
    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixQualitySettings() override;
};
