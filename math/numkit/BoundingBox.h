#pragma once

#include "FloatPoints.h"

#include <algorithm>
#include <limits>

namespace Numkit {

/// A box along the coordinate axes. It starts empty.
struct BoundingBox
{
    static constexpr float Infinity = std::numeric_limits<float>::infinity();

    void extend(const float* point)
    {
        for (int axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], point[axis]);
            max[axis] = std::max(max[axis], point[axis]);
        }
    }

    FloatPoint min{Infinity, Infinity, Infinity};
    FloatPoint max{-Infinity, -Infinity, -Infinity};
};
} // namespace Numkit
