#pragma once

#include "bxVolumeRenderSettings.h"

/// How far the picture of one volume in one viewer has got, and what its next frame may cost.
///
/// A frame that the updater has not asked for is coarse. Static frames follow until the renderer meets its target,
/// and with highQualityStaticUpdate a last one goes down to the finest level.
struct SoBrixIncrementalUpdaterSettings
{
    /// A further pass of a frame changes nothing once the frame has been judged.
    void beginFrame(unsigned generation, bool isSamePass, bool isAskedFor, bool isLowComplexity);
    /// True when another frame is wanted.
    bool endFrame(const bxRenderQualityFeedback& newFeedback, int maxDepth, bool isSamePass);
    /// The mode, the least level and the time.
    void chooseQuality(bxRenderQuality& quality, int maxDepth) const;

    // The volume node's wishes
    bool staticRenderingAfterInteractionOnly = false;
    bool incrementalUpdate = true;
    bool highQualityStaticUpdate = false;

    bool staticAllowed = true;
    bool refinementPending = false;
    bool interactive = false;
    bool previousInteractive = false;
    bool refineToFullDepth = false;
    /// Of those that came just before this one.
    int staticFrameCount = 0;
    unsigned volumeGeneration = 0;
    bool feedbackValid = false;
    bxRenderQualityFeedback feedback;
    /// The frame has not been judged yet.
    bool frameOpen = true;
    /// The volume was drawn in the viewer's last frame.
    bool participating = false;
};
