#pragma once

#include <cstdint>

/// What a traversal is to draw, and afterwards what it drew. Depths count from 0 at the root.
struct bxQualifyParameters
{
    /// bxRenderQuality::qualityMode.
    int mode = 1;
    /// Tags and secondary volumes are drawn at this depth too.
    int intensityDepth = 0;
    int gradientDepth = 0;
    /// A progressive traversal stays between these.
    int minimumDepth = 0;
    int maximumDepth = 0;
    /// Seconds and bytes.
    double timeLimit = 100;
    uint64_t memoryLimit = 0;

    // Written by the traversal

    /// What it aimed at.
    int chosenDepth = 0;
    int chosenGradientDepth = 0;
    uint64_t estimatedBytes = 0;
};
