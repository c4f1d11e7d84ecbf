/*
 * Sends quality choices along two paths: incrementalUpdate goes to the updater, the rest to the
 * render settings. Both paths test enabled for themselves, so a disabled node changes neither.
 */
#include "SoBrixQualitySettings.h"

#include "brixEnums.h"
#include "SoBrixVolRenBase.h"

SO_NODE_SOURCE(SoBrixQualitySettings)

void SoBrixQualitySettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixQualitySettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixQualitySettings::SoBrixQualitySettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixQualitySettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(interactiveQuality, (0.1f));
    SO_NODE_ADD_FIELD(staticQuality, (1));
    SO_NODE_ADD_FIELD(interactiveSamplingRate, (1));
    SO_NODE_ADD_FIELD(staticSamplingRate, (1));
    SO_NODE_ADD_FIELD(incrementalUpdate, (TRUE));
    SO_NODE_ADD_FIELD(forceHighQualityRendering, (FALSE));
    SO_NODE_ADD_FIELD(filterVolumeData, (FilterLinear));
    brixDefineEnum(*fieldData, filterVolumeData, brixEnums::filter);
}

SoBrixQualitySettings::~SoBrixQualitySettings() = default;

void SoBrixQualitySettings::setupUpdater(SoBrixIncrementalUpdaterSettings& updater)
{
    if (enabled.getValue()) {
        updater.incrementalUpdate = incrementalUpdate.getValue();
    }
}

void SoBrixQualitySettings::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume)
{
    if (!enabled.getValue()) {
        return;
    }
    // The volume node works out renderQuality from the four numbers, so this must come before the
    // forced values below.
    volume.setQuality(
        settings.renderQuality, interactiveQuality.getValue(), staticQuality.getValue(),
        interactiveSamplingRate.getValue(), staticSamplingRate.getValue());
    // Overrides two results of setQuality. The minimum level becomes the greatest depth of the
    // renderer's volume, so it is read from the renderer at each call.
    if (forceHighQualityRendering.getValue()) {
        settings.renderQuality.qualityMode = 2;
        settings.renderQuality.minimumLevel = volume.getRenderer().getVolumeMaxDepth();
    }
    settings.filterVolumeData = bxFilterMode(filterVolumeData.getValue());
}
