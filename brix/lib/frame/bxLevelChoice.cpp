#include "bxLevelChoice.h"

#include "bxRenderMode.h"
#include "bxTextStream.h"
#include "bxVastcubeRenderer.h"

#include <cmath>

namespace {

double countBricksOf(const bxInt3& extent, const bxInt3& brickSize)
{
    const bxInt3 count = (extent + brickSize - 1) / brickSize;
    return double(count.x) * count.y * count.z;
}

} // namespace

bxLevelChoice::bxLevelChoice(const bxVastcubeRenderer& renderer, float visibleFraction)
{
    const bxVolumeData& volume = *renderer.getVolumeData();
    const bxRenderMode& mode = renderer.getRenderMode();
    const bxRenderQuality& quality = renderer.getRenderSettings().renderQuality;
    const bxInt3 brickSize = volume.getPaddedNodeSize();
    _maxDepth = volume.getMaxDepth();
    _voiShare = countBricksOf(volume.getVOI().getExtent(), brickSize) / countBricksOf(volume.getSize(), brickSize);
    _visibleFraction = visibleFraction;
    _totalKilobytes = volume.getNumValidLeafNodes() * int64_t(mode.estimateTextureMemory() / 1024);
    _visibleKilobytes =
        mode.drawsWholeVolume() ? _totalKilobytes : int64_t(_voiShare * visibleFraction * _totalKilobytes);
    _interactiveLevel = getLevelForBudget(quality.interactiveTextureBudget);
    _staticLevel = getLevelForBudget(quality.staticTextureBudget);

    const bool isInteractive = quality.qualityMode == 0;
    int level = isInteractive ? _interactiveLevel : _staticLevel;
    const float resolution = std::floor(quality.projectedScale * 10 + 0.9f) / 10;
    while (std::ldexp(1.f, level - _maxDepth) > resolution && level > 1) {
        --level;
    }
    parameters.mode = quality.qualityMode;
    parameters.maximumDepth = std::clamp(quality.maximumLevel, 0, _maxDepth);
    parameters.minimumDepth = std::clamp(quality.minimumLevel, 0, parameters.maximumDepth);
    parameters.intensityDepth = std::clamp(level, parameters.minimumDepth, parameters.maximumDepth);
    const int gradientLevel =
        std::max(level, std::min(quality.minimumLevel, _maxDepth)) - mode.getUseParentGradientImage();
    parameters.gradientDepth = std::clamp(gradientLevel, 0, parameters.intensityDepth);
    parameters.timeLimit = quality.timeBudget;
    const int64_t budget = isInteractive ? quality.interactiveTextureBudget : quality.staticTextureBudget;
    parameters.memoryLimit = uint64_t(std::clamp<int64_t>(budget, 0, INT64_MAX / 1024)) * 1024;
}

int bxLevelChoice::getLevelForBudget(int64_t kilobytes) const
{
    int level = _maxDepth;
    for (int64_t estimate = _visibleKilobytes; estimate > kilobytes && level > 0; estimate /= 8) {
        --level;
    }
    return level;
}

bxRenderQualityFeedback bxLevelChoice::getFeedback() const
{
    bxRenderQualityFeedback feedback;
    feedback.reachedLevel = parameters.intensityDepth;
    feedback.reachedGradientLevel = parameters.gradientDepth;
    feedback.levelLimit = parameters.chosenDepth;
    feedback.gradientLevelLimit = parameters.chosenGradientDepth;
    feedback.interactiveLevel = _interactiveLevel;
    feedback.staticLevel = _staticLevel;
    feedback.targetMissed =
        feedback.reachedLevel < feedback.levelLimit || feedback.reachedGradientLevel < feedback.gradientLevelLimit;
    feedback.frameQualityMode = parameters.mode;
    return feedback;
}

std::string bxLevelChoice::getLogText() const
{
    bxTextStream text;
    text << "voi percentage: " << _voiShare * 100 << "%\n";
    text << "visible part: " << _visibleFraction * 100 << "%\n";
    text << "visibleVolume in level " << parameters.intensityDepth << "/" << _maxDepth << " : "
         << (parameters.estimatedBytes >> 20) << " / " << (_totalKilobytes >> 10) << " MB\n";
    text << "gradient level: " << parameters.gradientDepth << '\n';
    if (parameters.chosenDepth > parameters.intensityDepth) {
        text << "desired level: " << parameters.chosenDepth << '\n';
    }
    if (parameters.chosenGradientDepth > parameters.gradientDepth) {
        text << "desired gradient level: " << parameters.chosenGradientDepth << '\n';
    }
    text << "timeLimit: " << parameters.timeLimit << '\n' << (parameters.mode == 2 ? "HQ\n" : "");
    return text.str();
}
