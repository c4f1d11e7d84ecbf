#pragma once

#include "Scene.h"

/// What differs between the renderer's paths by design.
struct ReferenceMethod
{
    /// Voxels get their colours before they are interpolated, from a table that is rounded down.
    bool classifiesFirst = false;
    /// Samples lie in the middles of the layers of voxels.
    bool axisParallel = false;
    /// Central differences at the sample, instead of interpolated Sobel gradients.
    bool onTheFlyGradients = false;
};

/// The scene at its finest level: one ray for each pixel through plain arrays, in doubles.
Picture castReferenceRays(const Scene& scene, const ReferenceMethod& method = {});
