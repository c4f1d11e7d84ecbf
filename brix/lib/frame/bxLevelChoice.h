#pragma once

#include "bxQualifyParameters.h"
#include "bxVolumeRenderSettings.h"

class bxVastcubeRenderer;

/// The finest levels of a frame that the texture budget, the size on the screen and the limits of the settings allow.
///
/// It is an estimate from the shares of the volume that are of interest and in view; the traverser counts the nodes.
class bxLevelChoice
{
public:
    /// After the render mode has begun its frame.
    bxLevelChoice(const bxVastcubeRenderer& renderer, float visibleFraction);

    /// These two tell what the traverser has made of the parameters.
    bxRenderQualityFeedback getFeedback() const;
    std::string getLogText() const;

    bxQualifyParameters parameters;

private:
    int getLevelForBudget(int64_t kilobytes) const;

    int _maxDepth = 0;
    double _voiShare = 1;
    float _visibleFraction = 1;
    /// Of all leaves, and of those that are drawn.
    int64_t _totalKilobytes = 0;
    int64_t _visibleKilobytes = 0;
    int _interactiveLevel = 0;
    int _staticLevel = 0;
};
