/*
 * Declares an extension with three kinds of fields: switches that choose reports, strings that
 * receive them after a frame, and the log settings that go to the renderer before it.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFString.h>

/// After each frame it tells what the renderer has done, and it switches the log file.
class SoBrixDiagnosis : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixDiagnosis);

public:
    static void initClass();
    SoBrixDiagnosis();

    SoSFBool enabled;
    SoSFBool showRenderStatistics;
    SoSFBool showDataCache;
    SoSFBool showTextureCache;
    SoSFBool showRenderInfo;
    SoSFBool showDataInfo;
    SoSFBool showVolumePercentage;
    SoSFBool showHardwareInfo;
    SoSFBool showRenderModeInfo;
    // Outputs up to completeInfo: postRendering overwrites those whose switch is on.
    SoSFString renderStatisticsInfo;
    SoSFString dataCacheInfo;
    SoSFString textureCacheInfo;
    SoSFString renderInfo;
    SoSFString volumePercentageInfo;
    SoSFString dataInfo;
    SoSFString hardwareInfo;
    SoSFString renderModeInfo;
    // Rebuilt by each postRendering while enabled is on; empty when no report is wanted.
    SoSFString completeInfo;
    SoSFBool writeLogFile;
    SoSFString logFile;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;
    void postRendering(bxVolumeRenderer& renderer) override;

protected:
    ~SoBrixDiagnosis() override;
};
