#pragma once

#include "kxMath.h"

#include <array>
#include <cmath>
#include <vector>

namespace Numkit {

using FloatPoint = std::array<float, 3>;

/// The points in single precision, without those that are not finite there.
inline std::vector<FloatPoint> toFloatPoints(const std::vector<kx::Tvec3>& points)
{
    std::vector<FloatPoint> result;
    result.reserve(points.size());
    for (const kx::Tvec3& point : points) {
        const FloatPoint p{float(point[0]), float(point[1]), float(point[2])};
        if (std::isfinite(p[0]) && std::isfinite(p[1]) && std::isfinite(p[2])) {
            result.push_back(p);
        }
    }
    return result;
}

inline kx::Tvec3 toVector(const float* point)
{
    return {point[0], point[1], point[2]};
}
} // namespace Numkit
