#pragma once

#include "bxRenderView.h"
#include "TBox3D.h"

/// The sections of a box with the view's draw planes, split where they cross, as convex polygons from back to front.
std::vector<std::vector<SMLVec3f>> bxGetPlaneSections(const bxFloatBox& box, const bxRenderView& view);
