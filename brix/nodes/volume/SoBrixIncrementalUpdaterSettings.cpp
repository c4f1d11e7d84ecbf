/*
 * Decides how fine a volume's frame may be and whether another should follow. beginFrame classes
 * the frame as interactive or static, chooseQuality turns that into a mode and limits, and
 * endFrame weighs the feedback to see if a further frame is wanted.
 */
#include "SoBrixIncrementalUpdaterSettings.h"

#include <algorithm>
#include <utility>

void SoBrixIncrementalUpdaterSettings::beginFrame(
    unsigned generation, bool isSamePass, bool isAskedFor, bool isLowComplexity)
{
    // Comes before the early return because GLRender clears the flag on every traversal, repeated
    // passes included.
    participating = true;
    if (isSamePass && !frameOpen) {
        return;
    }
    frameOpen = true;
    // A new generation withdraws the permission, so with the option on, static frames wait for a
    // low-complexity one.
    if (std::exchange(volumeGeneration, generation) != generation) {
        staticAllowed = !staticRenderingAfterInteractionOnly;
    }
    staticAllowed = staticAllowed || isLowComplexity || !staticRenderingAfterInteractionOnly;
    refinementPending = incrementalUpdate && !isAskedFor;
    interactive = isLowComplexity || refinementPending || !staticAllowed;
    staticFrameCount = interactive || previousInteractive ? 0 : staticFrameCount + 1;
    feedbackValid = false;
}

bool SoBrixIncrementalUpdaterSettings::endFrame(
    const bxRenderQualityFeedback& newFeedback, int maxDepth, bool isSamePass)
{
    if (isSamePass && !frameOpen) {
        return false;
    }
    feedback = newFeedback;
    feedbackValid = true;
    previousInteractive = interactive;
    if (!incrementalUpdate) {
        refinementPending = refineToFullDepth = false;
        return false;
    }
    const bool wasStatic = feedback.frameQualityMode == 1;
    refinementPending = refinementPending || (wasStatic && feedback.targetMissed);
    // Full depth comes last, once a static frame has met its target but stopped short, say at
    // level 7 of 9.
    refineToFullDepth = wasStatic && !refinementPending && highQualityStaticUpdate && feedback.reachedLevel != maxDepth;
    refinementPending = refinementPending || refineToFullDepth;
    frameOpen = false;
    return refinementPending;
}

void SoBrixIncrementalUpdaterSettings::chooseQuality(bxRenderQuality& quality, int maxDepth) const
{
    quality.minimumLevel = 2;
    if (interactive) {
        quality.qualityMode = 0;
        quality.timeBudget = 0.2;
    } else if (refineToFullDepth) {
        quality.qualityMode = 2;
        quality.minimumLevel = maxDepth;
    } else {
        static constexpr double seconds[] = {1, 5, 60};
        quality.qualityMode = 1;
        // Static frames after an interactive one count 0, 1, 2, 3 and so get 1, 5, 60 and 60
        // seconds.
        quality.timeBudget = seconds[std::min(staticFrameCount, 2)];
        if (feedbackValid && feedback.targetMissed) {
            quality.minimumLevel = std::min(feedback.reachedLevel + 1, feedback.levelLimit);
        }
    }
}
