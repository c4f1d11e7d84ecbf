#pragma once

#include "SMLVec3f.h"

/// The stretch from start to end.
struct SMLRay
{
    SMLRay() = default;
    SMLRay(const SMLVec3f& from, const SMLVec3f& to)
        : start(from), end(to), direction((to - from).Normalized()), length((to - from).Length())
    {
    }
    SMLRay(const SMLVec3f& from, const SMLVec3f& towards, float distance)
        : start(from), end(from + towards.Normalized() * distance), direction(towards.Normalized()), length(distance)
    {
    }

    SMLVec3f start;
    SMLVec3f end;
    SMLVec3f direction; ///< of length 1
    float length = 0;
};
