/*
 * Reports on the renderer through string fields. Before a frame, setupRenderSettings passes on the
 * log file choice; after it, postRendering fetches the wanted texts from the renderer and the two
 * caches, stores each in its own field and joins them in completeInfo. Both do nothing while the
 * node is disabled, so the fields then keep the last report.
 */
#include "SoBrixDiagnosis.h"

#include "brixQuiet.h"
#include "bxTextureCache.h"
#include "bxVolumeDataCacheManager.h"

SO_NODE_SOURCE(SoBrixDiagnosis)

void SoBrixDiagnosis::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixDiagnosis, SoBrixExtension, "SoBrixExtension");
}

SoBrixDiagnosis::SoBrixDiagnosis()
{
    SO_NODE_CONSTRUCTOR(SoBrixDiagnosis);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(showRenderStatistics, (FALSE));
    SO_NODE_ADD_FIELD(showDataCache, (FALSE));
    SO_NODE_ADD_FIELD(showTextureCache, (FALSE));
    SO_NODE_ADD_FIELD(showRenderInfo, (FALSE));
    SO_NODE_ADD_FIELD(showDataInfo, (TRUE));
    SO_NODE_ADD_FIELD(showVolumePercentage, (FALSE));
    SO_NODE_ADD_FIELD(showHardwareInfo, (TRUE));
    SO_NODE_ADD_FIELD(showRenderModeInfo, (FALSE));
    SO_NODE_ADD_FIELD(renderStatisticsInfo, (""));
    SO_NODE_ADD_FIELD(dataCacheInfo, (""));
    SO_NODE_ADD_FIELD(textureCacheInfo, (""));
    SO_NODE_ADD_FIELD(renderInfo, (""));
    SO_NODE_ADD_FIELD(volumePercentageInfo, (""));
    SO_NODE_ADD_FIELD(dataInfo, (""));
    SO_NODE_ADD_FIELD(hardwareInfo, (""));
    SO_NODE_ADD_FIELD(renderModeInfo, (""));
    SO_NODE_ADD_FIELD(completeInfo, (""));
    SO_NODE_ADD_FIELD(writeLogFile, (FALSE));
    SO_NODE_ADD_FIELD(logFile, (""));
}

SoBrixDiagnosis::~SoBrixDiagnosis() = default;

void SoBrixDiagnosis::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    // Written even when false, so this node can also switch off a log that an earlier extension
    // asked for.
    settings.writeLogFile = writeLogFile.getValue();
    settings.logFile = logFile.getValue().getString();
}

void SoBrixDiagnosis::postRendering(bxVolumeRenderer& renderer)
{
    if (!enabled.getValue()) {
        return;
    }
    // Named so that it lives to the end of the function and spans the field writes below, which
    // would normally notify the scene and might bring on another frame.
    const brixQuiet quiet(*this);
    std::string complete;
    // Takes the getter as a member pointer, so one body serves the renderer and both caches. An
    // unwanted text is not fetched: its field keeps the old content, while completeInfo omits it.
    const auto fetch = [&](const SoSFBool& isWanted, SoSFString& output, const auto& source, auto getText) {
        if (isWanted.getValue()) {
            std::string text;
            (source.*getText)(text);
            output = text.c_str();
            complete += text;
        }
    };
    fetch(showRenderStatistics, renderStatisticsInfo, renderer, &bxVolumeRenderer::getRenderStatisticsInfo);
    fetch(showRenderInfo, renderInfo, renderer, &bxVolumeRenderer::getRenderInfo);
    fetch(showRenderModeInfo, renderModeInfo, renderer, &bxVolumeRenderer::getRenderModeInfo);
    fetch(showVolumePercentage, volumePercentageInfo, renderer, &bxVolumeRenderer::getVolumePercentageInfo);
    fetch(showDataCache, dataCacheInfo, *bxVolumeDataCacheManager::self(), &bxVolumeDataCacheManager::getInfoString);
    fetch(showTextureCache, textureCacheInfo, *bxTextureCache::instance(), &bxTextureCache::getInfoString);
    fetch(showDataInfo, dataInfo, renderer, &bxVolumeRenderer::getDataInfo);
    fetch(showHardwareInfo, hardwareInfo, renderer, &bxVolumeRenderer::getHardwareInfo);
    // Joined in the order of the calls without separators: with the default switches, the data
    // info followed by the hardware info.
    completeInfo = complete.c_str();
}
